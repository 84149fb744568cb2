// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { askCtWindow } from './ctWindowDialog.ts';

test.each([
  ['−600', '1 500', { wc: -600, ww: 1500 }],
  ['-600,5', '1500 HU', { wc: -600.5, ww: 1500 }],
])('an own CT window of %s and %s is taken as it is meant', async (level, width, meant) => {
  Object.assign(HTMLDialogElement.prototype, { showModal() {}, close() {} });
  const answer = askCtWindow({ wc: 40, ww: 400 });
  const fields = document.querySelectorAll('input');
  // Field 0 is the name, which keeps its proposed text; the level and the width follow it. The
  // slot is a select and is not counted here.
  fields[1]!.value = level;
  fields[2]!.value = width;
  document.querySelector('form')!.dispatchEvent(new Event('submit', { cancelable: true }));
  expect(await answer).toMatchObject(meant);
});
