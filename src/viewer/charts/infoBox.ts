/** What stands under the plot. */
import { calcNote } from '../../kit/calcNote/calcNote.ts';
import type { ChartResult } from './records.ts';

const SECTIONS = ['[data-quant-options]', '[data-quant-details]', '[data-quant-calc]'];
const REFERENCE = '[data-quant-ref]';

/** Notes what the doctor has open and is typing; gives the function that brings it back in the new content. */
function remember(box: HTMLElement): () => void {
  const open = SECTIONS.filter((section) => box.querySelector<HTMLDetailsElement>(section)?.open);
  const { activeElement } = box.ownerDocument;
  const focused = box.contains(activeElement) ? (activeElement as HTMLInputElement) : null;
  const { value, selectionStart, selectionEnd } = focused ?? {};
  return () => {
    for (const section of open) box.querySelector(section)?.setAttribute('open', '');
    if (focused?.matches(REFERENCE)) box.querySelector<HTMLElement>(REFERENCE)?.focus({ preventScroll: true });
    const mark = focused?.dataset.keep;
    const field = mark && box.querySelector<HTMLInputElement>(`[data-keep="${CSS.escape(mark)}"]`);
    if (!field) return;
    field.value = value ?? '';
    field.focus({ preventScroll: true });
    // Number fields and lists have no caret to set.
    if (typeof selectionStart === 'number') field.setSelectionRange(selectionStart, selectionEnd ?? selectionStart);
  };
}

export function fillInfo(box: HTMLElement, info: ChartResult['info'] = '', quantitative = false): void {
  const restore = quantitative ? remember(box) : undefined;
  if (typeof info === 'string') box.innerHTML = info;
  else box.replaceChildren(...info);
  if (quantitative) calcNote(box);
  restore?.();
}
