/** What the entries of the link menu and the link keys do. */

import { LINK_KINDS, type LinkKind } from '../../../base/records/monitors.ts';
import { T } from '../../../i18n/language.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { refreshUi } from '../../display/redraw.ts';
import { monitorLink } from '../monitors/monitorLink.ts';
import { hasWindowLink, isLinked, linkedKinds } from './linkState.ts';
import { matchByEye, matchReset } from './matchByEye.ts';
import { sameScaleNow } from './sameScale.ts';
import { clearWindowLinks, setLink } from './setLink.ts';

export type LinkAction = LinkKind | 'all' | 'toggle-all' | 'same' | 'reg' | 'unreg';

const ONCE: Partial<Record<LinkAction, () => void>> = { reg: matchByEye, unreg: matchReset, same: sameScaleNow };

const NAMES: Record<LinkKind, string> = {
  slices: 'срезы',
  zoom: 'масштаб',
  wl: 'яркость и контраст',
  mm: 'Одинаковый масштаб (в мм, все плоскости)',
};

export function linkAction(id: LinkAction): void {
  const once = ONCE[id];
  // These return early: they leave autoWindowLinks as it is, and tellLinks does not overwrite the
  // status text that each of them shows.
  if (once) {
    once();
    return;
  }
  // From now on the doctor decides, and no layout.
  app.autoWindowLinks = false;
  // 'all' leaves out mm, which is switched only by its own entry or by toggle-all when it was
  // among the kept kinds.
  if (id === 'toggle-all') toggleAll();
  else if (id === 'all') for (const kind of ['slices', 'zoom', 'wl'] as const) setLink(kind, true);
  else toggle(id as LinkKind);
  monitorLink.linking();
  tellLinks();
}

/**
 * With slices and wl linked, the first call keeps these two and unlinks them, and the second links
 * the same two again, not zoom.
 */
function toggleAll(): void {
  const kinds = linkedKinds();
  if (hasWindowLink()) {
    // If only the 3D cursor is on, kinds is empty. Keeping it would leave the next press nothing
    // to link.
    if (kinds.length) app.lastWindowLinks = kinds;
    clearWindowLinks();
    refreshUi();
  } else for (const kind of app.lastWindowLinks) setLink(kind, true);
}

function toggle(kind: LinkKind): void {
  // The last one is what the button switches on again.
  if (linkedKinds().join() === kind) app.lastWindowLinks = [kind];
  // The kept kind is noted before this line, since afterwards it no longer counts as linked.
  setLink(kind, !isLinked(kind));
}

function tellLinks(): void {
  if (!hasWindowLink()) {
    showStatus('');
    return;
  }
  // With only the 3D cursor on, no name is left, and the text says that the windows are not
  // linked.
  const names = LINK_KINDS.filter(isLinked).map((kind) => T(NAMES[kind]));
  showStatus(
    [
      names.length ? T('Связаны: ') + names.join(', ') : T('Окна не связаны'),
      app.sync && T('⌥ Option — листать одно окно'),
      app.link.zoom ? T('⌥ Option — масштаб одного окна') : T('⌥ Option — масштаб всех окон'),
    ]
      .filter(Boolean)
      .join(' · '),
  );
}
