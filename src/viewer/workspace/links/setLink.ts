/*
 * Switches links on and off: slices go through setSliceSync, the other kinds are flags in app.link
 * that propagateView reads when the active viewport is drawn.
 */
import { LINK_KINDS, type LinkKind } from '../../../base/records/monitors.ts';
import { refreshButtons } from '../../../kit/commands/commandButtons.ts';
import { app } from '../../display/app.ts';
import { mouseScheme } from '../../display/mouseSchemes.ts';
import { cursorOff } from '../tools/toolChoice.ts';
import { forgetSent, propagateView } from './propagateView.ts';
import { setSliceSync } from './sliceSync.ts';

export function setLink(kind: LinkKind, on: boolean): void {
  if (kind === 'slices') setSliceSync(on);
  else {
    app.link[kind] = on;
    if (on && app.active) {
      // This empties linkKey. Without it, an active viewport that has not changed since its last
      // frame would send nothing.
      forgetSent(app.active);
      propagateView(app.active);
    }
  }
  refreshButtons();
}

/** Also puts the 3D cursor away. */
export function clearWindowLinks(): void {
  for (const kind of LINK_KINDS) setLink(kind, false);
  for (const side of ['left', 'right'] as const) if (app.tools[side] === 'cross') app.tools[side] = mouseScheme()[side];
  cursorOff();
  refreshButtons();
}
