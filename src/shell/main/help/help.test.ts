/*
 * Drives the help, legal, interface size, full screen and self-test functions through a rig with a
 * fake platform, mostly by way of the `api` that a page would use. Answers to dialogs are queued
 * beforehand, and what the program did is read from the fake windows and the list of platform
 * calls. Work that goes on after a call has returned is awaited by polling.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { FakeWindow } from '../../../../test/fakePlatform.ts';
import { openProgramRig, testFolder } from '../../../../test/programRig.ts';
import type { LanguageCode } from '../../../base/records/program.ts';

const ORIGIN = 'http://quillora.localhost';

/**
 * Each page is a file that holds its own path as text, so a test can tell afterwards which one was
 * copied. The language is defined over the program's own after the rig has started.
 */
function openHelpRig({ pages = [] as string[], language = 'ru' as LanguageCode } = {}) {
  const rig = openProgramRig();
  for (const page of pages) {
    const file = join(rig.platform.paths.resources, 'pages', page);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, page);
  }
  Object.defineProperty(rig.program.language, 'code', { value: language });
  const windowOf = (role: string) => rig.platform.windows().find((window) => window.role === role) as FakeWindow;
  return { ...rig, windowOf };
}

const MANUAL = ['ready', 'index.html', '43.html', 'en/index.html', 'en/43.html'].map((page) => `help/manual/${page}`);
const GUIDES = ['help/index.html', 'help/index.en.html'];

// A chapter with a page of its own opens that page; any other becomes an anchor in the index, as
// `ch4300` does. Signs such as `/` and `#` are dropped from the section first, so `ch/4#4` turns
// into `ch44`. Without the manual, the guide takes the anchor.
test.each<[string[], LanguageCode, string, string]>([
  [MANUAL, 'ru', 'ch43', '/help/manual/43.html'],
  [MANUAL, 'en', 'ch43', '/help/manual/en/43.html'],
  [MANUAL, 'ru', 'ch4300', '/help/manual/index.html#ch4300'],
  [MANUAL, 'ru', 'ch/4#4', '/help/manual/index.html#ch44'],
  [[...MANUAL, ...GUIDES], 'ka', '', '/help/index.html'],
  [GUIDES, 'en', 'ch43', '/help/index.en.html#ch43'],
])('the manual opens at the right page: %#', async (pages, language, section, page) => {
  const { api, windowOf } = openHelpRig({ pages, language });
  await api.help(section);
  expect(windowOf('help').page).toBe(page);
});

test('the help window keeps its chapter when it only comes forward, and stays inside the manual', async () => {
  const { api, windowOf } = openHelpRig({ pages: MANUAL });
  await api.help('ch43');
  const help = windowOf('help');
  help.minimise();
  // Asked without a section, the window must come back from being minimised with its page
  // unchanged.
  await api.help();
  expect([help.page, help.minimised, help.focused]).toEqual(['/help/manual/43.html', false, true]);
  const { mayNavigate } = help.options;
  // The case of the letters does not matter, but `..` is resolved before the comparison, so the
  // second address lies outside the manual.
  expect(
    ['/help/manual/EN/43.html', '/help/manual/../index.html', '/database.html'].map((page) =>
      mayNavigate?.(ORIGIN + page),
    ),
  ).toEqual([true, false, false]);
  expect(mayNavigate?.('https://evil.example/help/manual/')).toBe(false);
});

test('legal documents are read and saved in the language of the program, the Russian form as it is', async () => {
  const { api, platform, root, windowOf } = openHelpRig({ language: 'en' });
  await api.legal.open('privacy');
  expect(windowOf('legal').page).toBe('/legal/en/privacy.html');
  // Spied on only after the legal window is there, so the first recorded call is the window that
  // the saving opens.
  const created = vi.spyOn(platform, 'createWindow');
  platform.answers.saveFile.push(join(root, 'privacy.pdf'));
  windowOf('legal').options.mayNavigate!(`${ORIGIN}/legal/en/download/privacy.pdf`);
  await vi.waitFor(() => expect(created.mock.calls[0]![0].page).toBe('/legal/en/privacy.html'));
  await api.legal.open('act');
  expect(windowOf('legal').page).toBe('/legal/act.html');
});

test('legal documents are saved in their own form, and their other links open outside the program', async () => {
  const { api, platform, root, windowOf } = openHelpRig({ pages: ['legal/files/act.docx'] });
  await api.legal.open('act');
  const follow = windowOf('legal').options.mayNavigate!;
  // Queues one answer for the next save dialog and gives the path that the file should get.
  const saved = (name: string) => {
    const target = join(root, name);
    platform.answers.saveFile.push(target);
    return target;
  };
  const revealed = () => platform.calls.filter(([name]) => name === 'revealFile').map(([, path]) => path);

  const form = saved('act.docx');
  // One answer is queued for two addresses. The act exists here as a docx, so the first must not
  // use the answer up; the content read below proves that the second did.
  expect(follow(`${ORIGIN}/legal/download/act.pdf`)).toBe(false);
  expect(follow(`${ORIGIN}/legal/download/act.docx`)).toBe(false);
  await vi.waitFor(() => expect(revealed()).toEqual([form]));
  expect(readFileSync(form, 'utf8')).toBe('legal/files/act.docx');

  const licence = saved('license.pdf');
  follow(`${ORIGIN}/legal/download/license.pdf`);
  await vi.waitFor(() => expect(revealed()).toEqual([form, licence]));
  expect(readFileSync(licence, 'latin1')).toBe('%PDF');
  // The window that was opened to make the PDF must be gone again.
  expect(platform.windows().map(({ role }) => role)).toEqual(['database', 'legal']);

  // The folder does not exist, so the write fails after the dialog was answered, and the doctor
  // has to be told.
  platform.answers.saveFile.push(join(root, 'no folder/act.docx'));
  follow(`${ORIGIN}/legal/download/act.docx`);
  await vi.waitFor(() => expect(platform.calls.at(-1)?.[2]).toMatchObject({ message: 'Не удалось сохранить файл.' }));

  expect(follow(`${ORIGIN}/legal/privacy.html`)).toBe(true);
  // None of these may load in the window. Only the first goes to the browser: the second merely
  // begins with the same host name, and the third is another site.
  for (const address of ['https://quillora.example/help/', 'https://quillora.example.evil/', 'https://other.example/'])
    expect(follow(address)).toBe(false);
  expect(platform.calls.filter(([name]) => name === 'openAddress')).toEqual([
    ['openAddress', 'https://quillora.example/help/'],
  ]);
});

test('the interface size reaches every window, stays for the next start and keeps to its limits', async () => {
  const root = testFolder();
  const { api, platform, program, database } = openProgramRig({ root });
  const stored = join(platform.paths.userData, 'ui.json');
  // Opens a second window, so that the size has more than one to reach.
  program.help.openLegal('act');
  // 0.69 and 1.61 lie just outside the limits and `'1.2'` is a text, so the size stays 1; 0.7 and
  // 1.6 are still accepted. Without a value the call only tells the present size.
  for (const [wanted, size] of [
    [0.69, 1],
    [1.61, 1],
    ['1.2', 1],
    [0.7, 0.7],
    [undefined, 0.7],
    [1.6, 1.6],
  ] as const)
    expect(await api.settings.zoom(wanted as number)).toBe(size);
  expect(platform.windows().map(({ zoom }) => zoom)).toEqual([1.6, 1.6]);
  expect(database.zoom).toBe(1.6);
  await vi.waitFor(() => expect(readFileSync(stored, 'utf8')).toBe('{"zoom":1.6}'));
  expect(openProgramRig({ root }).program.help.interfaceSize).toBe(1.6);
  // A stored size is held to the same limits: 40 is not cut down to 1.6 but gives way to 1.
  writeFileSync(stored, '{"zoom":40}');
  expect(openProgramRig({ root }).program.help.interfaceSize).toBe(1);
});

test('the image-only mode leaves a window full screen that was so before', async () => {
  const { program, platform } = openProgramRig();
  const viewer = program.windows.createViewer() as FakeWindow;
  const { openFakePage } = await import('../../../../test/fakePage.ts');
  const { api } = openFakePage(viewer);
  const states: boolean[] = [];
  for (const step of [true, false]) {
    await api.viewer.clean(step);
    states.push(viewer.fullScreen);
  }
  // Full screen before the mode begins: switching it on then marks nothing, so switching it off
  // finds no mark and leaves the window alone. Hence the last two states are both true.
  viewer.setFullScreen(true);
  for (const step of [true, false]) {
    await api.viewer.clean(step);
    states.push(viewer.fullScreen);
  }
  expect(states).toEqual([true, false, true, true]);
  expect(platform.windows()).toContain(viewer);
});

test('the program tells its own setup', async () => {
  const { api, platform } = openProgramRig();
  writeFileSync(join(platform.paths.userData, 'install-id'), ' 0123456789\n');
  writeFileSync(join(platform.paths.userData, 'pacs-nodes.json'), '[{}, {}]');
  expect(await api.settings.info()).toMatchObject({
    installId: '01234567',
    pacs: 2,
    os: expect.stringMatching(/^Linux \d/),
    docs: join(platform.paths.documents, 'Quillora'),
  });
});

test.each([
  ['pixels', 'SELFTEST OK {"series":2,"shown":9}\n', 'quit'],
  ['no pixels', 'SELFTEST TIMEOUT\n', 'ended'],
])('the self-test of a viewer with %s ends the program', async (what, said, end) => {
  const { program, platform } = openProgramRig();
  const viewer = program.windows.createViewer() as FakeWindow;
  let asked = 0;
  // The first question fails as if the page's script had not run yet, the second finds no image
  // shown, and from the third on the viewer with pixels reports 9. The self-test must therefore
  // outlast both an error and a zero.
  viewer.onEvaluate = () => {
    asked += 1;
    if (asked === 1) throw new Error('app is not defined');
    return { series: 2, shown: what === 'pixels' && asked > 2 ? 9 : 0 };
  };
  vi.useFakeTimers();
  // Calls back at once, as a finished write would, for code that ends the program only after its
  // text is out.
  const output = vi.spyOn(process.stdout, 'write').mockImplementation((...args: unknown[]) => {
    (args[1] as (() => void) | undefined)?.();
    return true;
  });
  program.help.selfTest(viewer);
  await vi.advanceTimersByTimeAsync(60_000);
  // Taken before the spy is restored, since restoring clears its recorded calls.
  const printed = output.mock.calls.map(([text]) => text);
  output.mockRestore();
  vi.useRealTimers();
  expect(printed).toEqual([said]);
  expect(platform.calls.map(([name]) => name)).toContain(end);
});
