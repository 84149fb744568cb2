/*
 * Plays several starts of the program over one folder, each with a different idea of what the
 * browser still has, and compares what the page ends up with. Changes travel from the fake page
 * over the bridge into the file, and at the next start from the file back to the page. The writes
 * are not awaited by the page, so the tests poll the file before they go on.
 */
import { appendFileSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { openFakePage } from '../../../../test/fakePage.ts';
import type { FakeWindow } from '../../../../test/fakePlatform.ts';
import { openProgramRig, testFolder } from '../../../../test/programRig.ts';

/** Starts the program with what the browser has kept, and gives the storage of its first page. */
async function start(root: string, browserKept: Record<string, string>) {
  const { program, platform, database } = openProgramRig({ root, loadsByItself: false });
  // The file must be read before a page opens, since the page's first question is answered from
  // memory.
  await program.storage.load();
  database.destroy();
  const window = program.windows.createViewer() as FakeWindow;
  const page = openFakePage(window, new Map(Object.entries(browserKept)));
  const file = join(platform.paths.userData, 'window-storage.jsonl');
  return { ...page, entries: () => Object.fromEntries(page.storage), written: () => readFileSync(file, 'utf8') };
}

test('what a page stored comes back when the browser lost it, whole or in part', async () => {
  const root = testFolder();
  const first = await start(root, { old: '1', gone: '1' });
  // The copy begins with all that was there before.
  await vi.waitFor(() => expect(first.written()).toContain('"old":"1"'));
  const before = first.entries();
  first.localStorage.setItem('layout', '2x2');
  first.localStorage.removeItem('gone');
  await vi.waitFor(() => expect(first.written()).toContain('"layout":"2x2"'));
  const left = first.entries();
  expect(left).toMatchObject({ old: '1', layout: '2x2' });
  // A line without its end, as a power cut leaves it: it can't be parsed and is skipped, while the
  // lines before it still count.
  appendFileSync(join(root, 'appData/quillora/window-storage.jsonl'), '[9,{"half');

  expect((await start(root, before)).entries()).toEqual(left);
  expect((await start(root, {})).entries()).toEqual(left);
});

test('a browser that kept more than the copy is believed', async () => {
  const root = testFolder();
  const first = await start(root, { layout: '1x1' });
  await vi.waitFor(() => expect(first.written()).toContain('1x1'));
  // Revision 7 is ahead of the copy, so the page is asked to send all it has; the later start with
  // 3 is behind and gets the copy instead.
  const newer = { layout: '3x3', kvt_revision: '7' };
  const second = await start(root, newer);
  expect(second.entries()).toEqual(newer);
  await vi.waitFor(() => expect(second.written()).toContain('3x3'));
  expect((await start(root, { layout: '1x1', kvt_revision: '3' })).entries()).toEqual(newer);
});
