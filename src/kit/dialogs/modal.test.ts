// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { el } from '../dom.ts';
import { openModal } from './modal.ts';

test('a click beside a dialog closes it, unless a passage was written there', () => {
  Object.assign(HTMLDialogElement.prototype, { showModal() {}, close() {} });
  const [line, passage] = [el('input', { value: 'a' }), el('textarea', {})];
  // Without layout in jsdom the dialog's box is 0 wide, so a press at x = 9 lies right of it and
  // counts as the ground.
  const openAfter = (typed?: HTMLElement, detail = 1) => {
    const { element } = openModal({ title: '', className: '', content: [line, passage] });
    typed?.dispatchEvent(new Event('input', { bubbles: true }));
    for (const type of ['pointerdown', 'click']) element.dispatchEvent(new MouseEvent(type, { clientX: 9, detail }));
    return element.isConnected;
  };
  expect([openAfter(), openAfter(line), openAfter(passage)]).toEqual([false, false, false]);
  // The first of two clicks on a button has opened it.
  expect(openAfter(line, 2)).toBe(true);
  // The same field typed in while empty let the dialog close above; its text alone now holds it
  // open.
  passage.value = 'Сосуды проходимы.';
  expect(openAfter(passage)).toBe(true);
});
