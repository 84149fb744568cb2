/*
 * Calls the program's output functions through the api of a test rig and compares the answers with
 * the files on disk and with what the fake platform recorded. Each test opens a rig of its own. An
 * answer for the save dialog has to be queued in `platform.answers.saveFile` before the call that
 * shows the dialog; once none is left, saving ends as if cancelled.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test, vi } from 'vitest';
import type { FakeWindow } from '../../../../test/fakePlatform.ts';
import { openProgramRig } from '../../../../test/programRig.ts';

const PNG = Buffer.from('\x89PNG picture', 'latin1');
const PNG_ADDRESS = `data:image/png;base64,${PNG.toString('base64')}`;
/**
 * Only the first "png" is replaced, the one in the media type, so the bytes behind both addresses
 * are the same and the declared type alone makes the difference.
 */
const JPEG_ADDRESS = PNG_ADDRESS.replace('png', 'jpeg');

test('a table is saved where the doctor says, under a name that every system takes', async () => {
  const { api, platform, root } = openProgramRig();
  const target = join(root, 'chosen.csv');
  platform.answers.saveFile.push(target);
  expect(await api.saveText('а;б', 'a/b:c.csv')).toBe(target);
  expect(readFileSync(target)).toEqual(Buffer.from('\uFEFFа;б'));
  expect(await api.saveText('а;б', `${'я'.repeat(200)}.csv`)).toBe('');
  const suggested = platform.calls
    .filter(([name]) => name === 'saveFile')
    .map(([, , options]) => (options as { suggested: string }).suggested);
  // Both `/` and `:` became `_`. In the long name 116 letters and the four characters of `.csv`
  // make 120, so the extension survives the cut.
  expect(suggested).toEqual([join(root, 'Desktop/a_b_c.csv'), join(root, `Desktop/${'я'.repeat(116)}.csv`)]);
});

test('only PNG pictures are saved and copied', async () => {
  const { api, platform, root } = openProgramRig();
  const target = join(root, 'chosen.png');
  platform.answers.saveFile.push(target);
  // Refused before a dialog opens, so the queued path is still there for the PNG in the next call.
  expect(await api.saveImage(JPEG_ADDRESS)).toBe('');
  expect(await api.saveImage(PNG_ADDRESS)).toBe(target);
  expect(readFileSync(target)).toEqual(PNG);
  expect(await api.copyImage(JPEG_ADDRESS)).toBe(false);
  expect(await api.copyImage(PNG_ADDRESS)).toBe(true);
  expect(Buffer.from(platform.clipboardContent.png!)).toEqual(PNG);
});

test('clips are copied as files under clean names, and the last ten are kept', async () => {
  const { api, platform } = openProgramRig();
  const names: string[] = [];
  for (const name of [
    'T1 / SAG?.mp4',
    `${'a'.repeat(200)}.mp4`,
    '..',
    ...Array.from({ length: 9 }, (_, i) => `${i}.mp4`),
  ]) {
    const path = await api.copyClip(new Uint8Array([1, 2]), name);
    expect(platform.clipboardContent.files).toEqual([path]);
    expect([...readFileSync(path)]).toEqual([1, 2]);
    names.push(basename(path));
    await new Promise((resolve) => setTimeout(resolve, 2));
  }
  expect(names.slice(0, 3)).toEqual(['T1 _ SAG_.mp4', `${'a'.repeat(86)}.mp4`, 'clip.mp4']);
  // Three odd names and nine numbered ones make twelve clips, so two have to go. The check is
  // repeated until ten are left, because the removal may end after `copyClip` has answered.
  await vi.waitFor(() => expect(readdirSync(join(platform.paths.temp, 'Quillora-clips'))).toHaveLength(10));
  expect(await api.copyClip('text' as unknown as Uint8Array)).toBe('');
});

test.skipIf(!process.getuid)('another account of the computer copies clips, too', async () => {
  const { api } = openProgramRig();
  await api.copyClip(new Uint8Array([1]), 'a.mp4');
  // Replaced only after the first clip, so the shared folder already exists and belongs to the
  // real account when the second clip is copied under another number.
  const user = vi.spyOn(process as Required<typeof process>, 'getuid').mockReturnValue(4711);
  expect(await api.copyClip(new Uint8Array([2]), 'b.mp4')).toContain('Quillora-clips-4711');
  user.mockRestore();
});

test.each<[string, (window: FakeWindow) => void, boolean | string]>([
  ['printed', () => {}, true],
  ['cancelled', (window) => Object.assign(window, { printed: false }), false],
  ['a page that dies', (window) => queueMicrotask(() => window.crash()), 'the page ended'],
])('printing leaves no window and no file behind: %s', async (_what, happen, answer) => {
  const { api, platform } = openProgramRig();
  // Taken before the replacement below, which would otherwise call itself.
  const { createWindow } = platform;
  platform.createWindow = (options) => {
    // The page can be read only here: its file is removed before `print` answers.
    expect(readFileSync(fileURLToPath(options.page), 'utf8')).toBe('<h1>Иванов</h1>');
    expect(options).toMatchObject({ show: false, scripts: false, bridge: false });
    const window = createWindow.call(platform, options);
    // A crash is queued as a microtask, so it comes after `openPage` has received the window and
    // `pageLoaded` has put its listeners on it.
    happen(window);
    return window;
  };
  // A rejection becomes its text, so one comparison serves answers and failures alike.
  const printed = await api.print('<h1>Иванов</h1>').catch(String);
  expect(printed).toEqual(typeof answer === 'string' ? expect.stringContaining(answer) : answer);
  expect(readdirSync(platform.paths.temp)).toEqual([]);
  expect(platform.windows().map(({ role }) => role)).toEqual(['database']);
});

test('a page that the program refuses to print fails, unlike one that the doctor cancels', async () => {
  await expect(openProgramRig().api.print(null as unknown as string)).rejects.toThrow('too long');
});

test('the program starts again in another language only', async () => {
  const { api, platform, program } = openProgramRig();
  const refresh = vi.spyOn(program.gate, 'refresh').mockResolvedValue();
  const stored = () => readFileSync(join(platform.paths.userData, 'lang'), 'utf8');
  const restarts = () => platform.calls.filter(([name]) => name === 'restart').length;
  await api.lang('de' as 'en');
  expect(existsSync(join(platform.paths.userData, 'lang'))).toBe(false);
  await api.lang('ru');
  // The rig already speaks "ru": the choice is stored and the gate is asked once, without the
  // remote file, but nothing restarts. With "ka" below it is the other way round.
  expect([stored(), refresh.mock.calls, restarts()]).toEqual(['ru', [[false]], 0]);
  await api.lang('ka');
  expect([stored(), refresh.mock.calls.length, restarts()]).toEqual(['ka', 1, 1]);
});

test('a language that cannot be kept is told, and the one that is spoken already lets the doctor in', async () => {
  const { api, platform, program } = openProgramRig();
  const refresh = vi.spyOn(program.gate, 'refresh').mockResolvedValue();
  // A folder that isn't empty stands where the language file belongs, so every attempt to keep a
  // choice fails.
  mkdirSync(join(platform.paths.userData, 'lang/taken'), { recursive: true });
  await api.lang('en');
  await api.lang('ru');
  const told = platform.calls.filter(([name]) => name === 'restart' || name === 'message').map(([name]) => name);
  // Both choices give a message and neither restarts the program, yet the gate is asked once, for
  // "ru".
  expect([told, refresh.mock.calls.length, program.language.chosen]).toEqual([['message', 'message'], 1, true]);
});

test('the release notes come from the shipped file, which may be missing', async () => {
  const { api, platform } = openProgramRig();
  expect((await api.whatsNew())?.list).toEqual([]);
  mkdirSync(join(platform.paths.resources, 'main'));
  // The same rig sees the new file, since the notes are read from disk at each call.
  writeFileSync(join(platform.paths.resources, 'main/whatsnew.json'), '[{"version":"9.1.0","items":["Новое"]}]');
  expect((await api.whatsNew())?.list).toEqual([{ version: '9.1.0', items: ['Новое'] }]);
});
