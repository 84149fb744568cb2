// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { calcNote, startCalcNote } from './calcNote.ts';

test('a box has one notice at its end, whose button opens the formulas', () => {
  const help = vi.fn();
  vi.stubGlobal('api', { help });
  // The click listener sits on the document, so it survives the body being replaced next and also
  // serves a notice button that is added later.
  startCalcNote();
  document.body.innerHTML = '<section>12 мл</section>';
  const box = document.querySelector('section')!;
  calcNote(box);
  expect(box.innerHTML).toBe(`12 мл${calcNote(box)}`);
  box.querySelector('button')!.click();
  expect(help.mock.calls).toEqual([['ch43']]);
});
