/*
 * Drives the STL export as a page does, through `surfaceStl`, and judges it by what is then in the
 * folder on disk. `chosen` takes an export as far as its token, with an earlier file at the
 * target. The tests go on from there with blocks, a finish or an interruption. An export that
 * isn't completed has to leave the earlier file as it was and nothing beside it.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openFakePage } from '../../../../../test/fakePage.ts';
import type { FakeWindow } from '../../../../../test/fakePlatform.ts';
import { openProgramRig } from '../../../../../test/programRig.ts';
import { HEADER_TEXT } from '../format.ts';

/**
 * The offsets are written out here, not imported, so that a changed layout in the format's
 * constants makes these tests fail. The count is free of what follows, which lets a header promise
 * too much or too little.
 */
function header(triangles: number, text = HEADER_TEXT): Uint8Array {
  const bytes = Buffer.alloc(84);
  bytes.write(text);
  bytes.writeUInt32LE(triangles, 80);
  return new Uint8Array(bytes);
}

/**
 * The filling is arbitrary: the writer looks only at the length of what follows the header.
 */
const triangles = (count: number) => new Uint8Array(50 * count).fill(7);

/** The doctor has chosen to replace an earlier file. */
async function chosen() {
  const rig = openProgramRig();
  const folder = join(rig.root, 'surfaces');
  const target = join(folder, 'skull.STL');
  mkdirSync(folder);
  writeFileSync(target, 'earlier');
  rig.platform.answers.saveFile.push(target);
  const token = (await rig.api.surfaceStl('choose')) as string;
  // The listing matters as much as the content, as it also shows a hidden temporary file that was
  // left behind.
  const untouched = () =>
    expect([readdirSync(folder), readFileSync(target, 'latin1')]).toEqual([['skull.STL'], 'earlier']);
  return { ...rig, folder, target, token, untouched };
}

test('the target is replaced only by the complete file, and only by the window that chose it', async () => {
  const { api, program, platform, folder, target, token } = await chosen();
  const other = openFakePage(program.windows.createViewer() as FakeWindow).api;
  platform.answers.saveFile.push(target);
  // The first export is still open, so this answers null without asking for a file, though an
  // answer is waiting in the queue.
  expect(await api.surfaceStl('choose')).toBeNull();
  // The token is right, but jobs are looked up by window, and the other one has none.
  expect(await other.surfaceStl('write', token, header(3))).toBe(false);
  // 4097 triangles are 204,850 bytes, 50 over the largest block. This is refused with false and
  // the export goes on, so the header can still come next.
  expect(await api.surfaceStl('write', token, triangles(4097))).toBe(false);
  for (const block of [header(3), triangles(2), triangles(1)])
    expect(await api.surfaceStl('write', token, block)).toBe(true);
  expect(readFileSync(target, 'latin1')).toBe('earlier');
  expect(await api.surfaceStl('finish', token)).toBe(true);
  expect(readFileSync(target)).toEqual(Buffer.concat([header(3), triangles(3)]));
  expect(readdirSync(folder)).toEqual(['skull.STL']);
  // Finishing ended the job, and its token with it.
  expect(await api.surfaceStl('finish', token)).toBe(false);
});

test.each([
  ['a foreign header', [header(1, 'solid'), triangles(1)]],
  ['no triangles', [header(0)]],
  ['too many for a file', [header(1_000_001)]],
  ['a part of a triangle', [header(1), new Uint8Array(25), new Uint8Array(25)]],
  ['more than the header names', [header(1), triangles(2)]],
  ['fewer than the header names', [header(2), triangles(1)]],
])('%s fails and leaves nothing', async (_, blocks) => {
  const { api, token, untouched } = await chosen();
  // Most of these fail while a block is written. Too few triangles show only at the finish, so
  // both calls belong to the attempt.
  const save = async () => {
    for (const block of blocks) await api.surfaceStl('write', token, block);
    await api.surfaceStl('finish', token);
  };
  await expect(save()).rejects.toThrow('Не удалось сохранить STL');
  untouched();
});

type Chosen = Awaited<ReturnType<typeof chosen>>;

test.each<[string, (rig: Chosen) => unknown]>([
  ['is cancelled', ({ api, token }) => api.surfaceStl('abort', token)],
  ['loses its window', ({ database }) => database.destroy()],
  ['loses its page', ({ database }) => database.crash()],
  ['is forgotten', () => vi.advanceTimersByTime(300_000)],
])('an export that %s midway leaves nothing', async (_, interrupt) => {
  // The idle timer starts inside `chosen`, so the clock has to be replaced before it. Only these
  // two functions are faked; the file operations run as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const rig = await chosen();
  await rig.api.surfaceStl('write', rig.token, header(2));
  // The earlier file and the hidden one that grows beside it.
  expect(readdirSync(rig.folder)).toHaveLength(2);
  await interrupt(rig);
  vi.useRealTimers();
  // A lost window or a timeout starts the clean-up without handing back its promise, so the folder
  // is looked at repeatedly until it is done.
  await vi.waitFor(rig.untouched);
});

test('another extension is refused', async () => {
  const { api, platform, root } = openProgramRig();
  platform.answers.saveFile.push(join(root, 'surface.exe'));
  await expect(api.surfaceStl('choose')).rejects.toThrow('с расширением .stl');
});
