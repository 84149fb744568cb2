/** Where bars lie over their viewports, and whether they are folded: one choice for all, kept between launches. */
import { isRecord } from '../../../base/isRecord.ts';
import { clamp } from '../../../base/numbers.ts';
import { loadPref, savePref } from '../../../kit/preferences/preferences.ts';

const STORED = 'kvt_fusion_panel';
/** Let go nearer than this to the right edge, a bar sticks to it. */
const SNAP_PX = 30;
const HEAD_PX = 30;

interface Placement {
  /** The left and top edges as shares of the viewport's size, unless it sticks to the right. */
  at: 'right' | { x: number; y: number; centre?: boolean };
  min: boolean;
}

export const CENTRED = { x: 0.5, y: 0.04, centre: true };

function stored(): Placement {
  try {
    const { at, min } = JSON.parse(loadPref(STORED, '{}'));
    const floats = isRecord(at) && Number.isFinite(at.x) && Number.isFinite(at.y);
    return { at: floats ? (at as Placement['at']) : 'right', min: min === true };
  } catch {
    return { at: 'right', min: false };
  }
}

export const panel: Readonly<Placement> = stored();

export function savePanel(changed: Partial<Placement>): void {
  savePref(STORED, JSON.stringify(Object.assign(panel, changed)));
}

/** The style sheet keeps the bar inside its viewport, also when that shrinks. */
export function place({ classList, style }: HTMLElement, at = panel.at): void {
  classList.toggle('fb-docked', at === 'right');
  if (at === 'right') return;
  style.setProperty('--fb-left', at.centre ? 'calc(50% - var(--fb-width) / 2)' : `${at.x * 100}%`);
  style.setProperty('--fb-top', `${at.y * 100}%`);
}

/** Lets the bar follow the mouse from a press on its head. `dropped` is called once the new place is stored. */
export function dragBar(bar: HTMLElement, press: MouseEvent, dropped: () => void): void {
  const room = bar.parentElement!.getBoundingClientRect();
  const start = bar.getBoundingClientRect();
  const free = Math.max(0, room.width - start.width);
  let at = panel.at;
  const move = ({ clientX, clientY }: MouseEvent) => {
    const left = clamp(start.left + clientX - press.clientX - room.left, 0, free);
    const top = clamp(start.top + clientY - press.clientY - room.top, 0, room.height - HEAD_PX);
    const under = { x: left / room.width, y: top / room.height };
    at = free - left < SNAP_PX ? 'right' : under;
    place(bar, under);
    bar.classList.toggle('fb-snap', at === 'right');
  };
  const release = () => {
    removeEventListener('mousemove', move);
    bar.classList.remove('fb-dragging', 'fb-snap');
    savePanel({ at });
    dropped();
  };
  press.preventDefault();
  bar.classList.add('fb-dragging');
  addEventListener('mousemove', move);
  addEventListener('mouseup', release, { once: true });
}
