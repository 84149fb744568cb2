/** A quiet word beside a mouse that rests where the brightness window hides everything. Off unless the doctor asks. */

import type { ImageRecord } from '../../../base/records/images.ts';
import type { ViewTransform } from '../../../base/records/views.ts';
import { areaGroup, hangArea } from '../../../dicom/recognising/bodyAreas.ts';
import { el } from '../../../kit/dom.ts';
import { hotkeys } from '../../../kit/hotkeys/hotkeys.ts';
import { pref } from '../../../kit/preferences/preferences.ts';
import { studyOf } from '../../display/openStudies.ts';
import type { Viewport } from '../../display/viewport.ts';
import { type Hint, judge } from './clippingHint.ts';

const REST_MS = 900;
const SHOWN_MS = 7000;
/** The mouse may wander as far from the spot that the hint is about. */
const STAYS_PX = 14;
const EDGE = 8;
const HEAD = /HEAD|BRAIN|SKULL/i;

let rest = 0;
/**
 * The canvas that the last awaited rest belongs to. A mouse move over anything else cancels the
 * hint.
 */
let surface: EventTarget | null = null;
let shown: { plate: HTMLElement; x: number; y: number; timer: number } | null = null;
/**
 * Holds the latest hint's key alone, so a hint can come again once a different one has been shown.
 */
let lastSaid = '';

const isOn = () => pref('osr_view_hint') === '1';

function hideHint(): void {
  clearTimeout(shown?.timer);
  shown?.plate.remove();
  shown = null;
}

function isHeadStudy({ series }: Viewport, image: ImageRecord): boolean {
  const study = studyOf(series);
  // The image's own body part may be missing or unclear, so the area recognised for the whole
  // study counts as well. For a head `judge` doesn't suggest the lung window.
  return HEAD.test(image.bodyPart) || (!!study && areaGroup(hangArea(study)) === 'head');
}

/** For each move of the mouse over an image while no button is held. */
export function awaitRest(viewport: Viewport, event: MouseEvent, image: ImageRecord, t: ViewTransform): void {
  const { clientX, clientY, offsetX, offsetY } = event;
  if (shown && Math.hypot(clientX - shown.x, clientY - shown.y) > STAYS_PX) hideHint();
  // Each move starts the wait afresh. This comes before the checks below, so that a pressed button
  // or a draft also ends a wait already running.
  clearTimeout(rest);
  if (!isOn() || event.buttons || viewport.draft) return;
  surface = viewport.canvas;
  rest = window.setTimeout(() => {
    // During the wait the viewport may have gone on to another image, or the hint may have been
    // switched off.
    if (viewport.image !== image || !isOn()) return;
    const hint = judge(viewport, image, t, offsetX, offsetY, isHeadStudy(viewport, image));
    const said = hint && saidOf(viewport, hint);
    if (!said || said === lastSaid) return;
    lastSaid = said;
    show(hint, clientX, clientY);
  }, REST_MS);
}

/** Nobody is told the same twice about the same brightness of a series. */
function saidOf({ series, view }: Viewport, { kind }: Hint): string {
  // Rounding makes tiny changes of the window count as the same: centres of 40.2 and 40.4 both
  // give 40.
  return [series?.uid || series?.desc, Math.round(view.wc), Math.round(view.ww), kind].join('|');
}

function show({ text, action }: Hint, x: number, y: number): void {
  hideHint();
  const key = action && hotkeys.label(action);
  const plate = el('div', { id: 'view-hint' }, el('span', { className: 'view-hint-mark' }), text);
  if (key) plate.append(el('kbd', { textContent: key }));
  document.body.append(plate);
  // The size can be read only once the plate is in the document, and the placing below depends on
  // it.
  const { offsetWidth: width, offsetHeight: height } = plate;
  const below = y + 22;
  plate.style.left = `${Math.max(EDGE, Math.min(x + 18, innerWidth - width - EDGE))}px`;
  // A plate that would pass the lower edge goes above the mouse. With a window height of 800, a
  // plate of 40 and the mouse at 760, 782 + 40 exceeds 792, so its top is at 706.
  plate.style.top = `${below + height > innerHeight - EDGE ? y - 14 - height : below}px`;
  shown = { plate, x, y, timer: window.setTimeout(hideHint, SHOWN_MS) };
}

function cancel(): void {
  clearTimeout(rest);
  hideHint();
}

export function startViewHint(): void {
  // Listening in the capture phase lets these reach `cancel` even if a handler further down stops
  // the event.
  for (const name of ['mousedown', 'wheel', 'keydown'])
    addEventListener(name, cancel, { capture: true, passive: true });
  addEventListener('mousemove', ({ target }) => target !== surface && cancel(), true);
}
