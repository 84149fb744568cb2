/** Marks that one click places. */

import type { ImagePoint } from '../../../base/records/points.ts';
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { endTypingIn } from '../../../kit/typingOn.ts';
import { setTyping } from '../../../kit/unsavedWork.ts';
import { viewerEvents } from '../../display/events.ts';
import type { Viewport } from '../../display/viewport.ts';
import { commit } from '../../measurements/commit.ts';
import { measureKeyOf } from '../../measurements/lists/viewportLists.ts';
import type { MarkTool } from '../../measurements/shapes/tools.ts';
import { vertClick } from '../../measurements/vertebrae/labelActions.ts';
import type { Claim, Press } from '../press.ts';

/**
 * Each branch counts as "done", so no drag follows. For a text this only means that its field is
 * open: the commit comes when the field closes.
 */
export function placeMark({ viewport, point, index: slice, event, x, y }: Press, { id }: MarkTool): Claim {
  if (id === 'text') editText(viewport, point, x, y);
  else if (id === 'vert') vertClick(viewport, point, event);
  else commit(viewport, { type: id, slice, pts: [point] });
  return 'done';
}

/** A field on the image; a click elsewhere keeps what was written. */
function editText(viewport: Viewport, point: ImagePoint, x: number, y: number): void {
  // Slice and key are taken when the field opens, since the viewport may show something else by
  // the time it closes.
  const { canvas, index: slice } = viewport;
  const measureKey = measureKeyOf(viewport);
  const field = el('input', { type: 'text', className: 'field text-note', placeholder: T('Текст…') });
  // Enter, Escape, a blur and a turning away can all end the field, and removing a focused field
  // may itself fire a blur. The flag is lowered before the removal, so the text is committed at
  // most once.
  let open = true;
  const keep = () => end(true);
  const leave = viewerEvents.on('beforeTurningAway', () => {
    endTypingIn(viewport.el);
    keep();
  });
  const end = (isKept: boolean) => {
    if (!open) return;
    open = false;
    leave();
    setTyping(keep, false);
    const text = field.value.trim();
    field.remove();
    // Blank text leaves no mark, and neither does text whose viewport now has another measure key.
    if (isKept && text && measureKeyOf(viewport) === measureKey)
      commit(viewport, { type: 'text', slice, pts: [point], text });
  };
  field.addEventListener('keydown', (event) => {
    // Typed letters must not reach key handlers further up the page.
    event.stopPropagation();
    if (event.key === 'Enter') end(true);
    else if (event.key === 'Escape') end(false);
  });
  field.addEventListener('blur', keep);
  setTyping(keep, true);
  // The field has no measurable size until it is in the document, so it is appended before it is
  // placed. On a canvas 500 wide, a field 120 wide opened at x = 450 is put at 380; on a canvas
  // narrower than the field it starts at 0.
  viewport.el.append(field);
  // Beyond the border, the browser would scroll the viewport to it.
  field.style.left = `${canvas.offsetLeft + Math.max(0, Math.min(x, canvas.clientWidth - field.offsetWidth))}px`;
  field.style.top = `${canvas.offsetTop + Math.max(0, Math.min(y, canvas.clientHeight - field.offsetHeight))}px`;
  // The press that opened it would take the focus away again.
  setTimeout(() => field.focus());
}
