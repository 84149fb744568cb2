/*
 * Runs the Linux dialogs against a script that takes the place of zenity or kdialog. A test queues
 * its steps with install(), each start of the script uses up one of them, and runs() gives back
 * the arguments of all starts so far. PATH holds only a fresh folder, so a tool exists just when
 * the test has installed it. The steps must be queued before the dialog is asked for.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { FakePlatform } from '../../../test/fakePlatform.ts';
import type { MessageBox } from '../types.ts';
import { createDialogs } from './dialogs.ts';
import { linuxDialogs } from './systems/linuxDialogs.ts';

/**
 * Stands for zenity and kdialog: takes its step and notes its arguments, then does what the doctor would. A choice is printed; a
 * pressed button ends it as the real tool does, by the labels that it was given.
 */
const TOOL = `
const { appendFileSync, readFileSync, writeFileSync } = require('node:fs');
const [, path, ...args] = process.argv;
const folder = path.replace(/[^/]+$/, '');
const steps = JSON.parse(readFileSync(folder + 'steps', 'utf8'));
const step = steps.shift();
writeFileSync(folder + 'steps', JSON.stringify(steps));
appendFileSync(folder + 'runs', JSON.stringify(args) + '\\n');
const labels = (name) => args.flatMap((arg, index) =>
  arg === name ? [args[index + 1]] : arg.startsWith(name + '=') ? [arg.slice(name.length + 1)] : []);
const end = (code, text = '') => { process.stdout.write(text); process.exitCode = code; };
if (step.waits) setTimeout(() => {}, 60000);
else if (step.fails) { process.stderr.write(step.fails); end(1); }
else if (step.chooses) end(0, step.chooses + '\\n');
else if (!step.presses) end(path.endsWith('kdialog') && args.some((arg) => /yesno/.test(arg)) ? 2 : 1);
else if (path.endsWith('zenity')) {
  const enter = args.includes('--default-cancel') ? 1 : 0;
  if (step.presses === 'Enter') end(enter);
  else if (labels('--extra-button').includes(step.presses)) end(1, step.presses + '\\n');
  else end(labels('--ok-label')[0] === step.presses ? 0 : 1);
} else end(['--yes-label', '--no-label', '--cancel-label'].findIndex((name) => labels(name)[0] === step.presses));
`;

/**
 * An empty step ends the tool as if its dialog was closed without an answer.
 */
type Step = { chooses?: string; presses?: string; fails?: string; waits?: boolean };

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quillora-dialogs-'));
  vi.stubEnv('PATH', folder);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/**
 * Replaces the steps that are left, but not the notes of earlier runs, which is why tests look at
 * the last run. The first line names Node by its full path, as PATH no longer leads to it.
 */
function install(tool: 'zenity' | 'kdialog', ...steps: Step[]) {
  writeFileSync(join(folder, tool), `#!${process.execPath}\n${TOOL}`);
  chmodSync(join(folder, tool), 0o755);
  writeFileSync(join(folder, 'steps'), JSON.stringify(steps));
}
/**
 * Throws until the tool has run once, because only the tool creates this file.
 */
const runs = (): string[][] =>
  readFileSync(join(folder, 'runs'), 'utf8')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line));

const failed = vi.fn();
/**
 * One instance serves all tests, so the folder it remembers carries over from one to the next.
 */
const dialogs = createDialogs(linuxDialogs, failed);
/**
 * Quotes, a real line break, shell characters and a backslash before an n: each would be damaged
 * by a shell or by careless unescaping.
 */
const ODD = ['/мой диск/КТ "грудь"\nвторая строка/a b', "/x/$(reboot)|;`\\n 'x'"];

test.each(['zenity', 'kdialog'] as const)('gives paths as they are: %s', async (tool) => {
  for (const path of ODD) {
    install(tool, { chooses: path }, { chooses: path });
    expect(await dialogs.openFolder(null, { title: 'Папка "КТ"' })).toBe(path);
    expect(await dialogs.saveFile(null, { suggested: path })).toBe(path);
    expect(runs().at(-1)!.join('\0')).toContain(path);
  }
  // The first path has a line break of its own, so splitting the kdialog output at every line
  // break would give three pieces instead of two. The two empty steps are the cancelled dialogs
  // below.
  install(tool, { chooses: ODD.join(tool === 'zenity' ? '//' : '\n') }, {}, {});
  expect(await dialogs.openFiles(null, {})).toEqual(ODD);
  expect(await dialogs.openFiles(null, {})).toBeNull();
  expect(await dialogs.saveFile(null, { suggested: '/x/a.csv' })).toBeNull();
});

/**
 * The default and the cancel button differ, so an answer that mixes them up is noticed. The
 * message has markup and a backslash that a tool could interpret.
 */
const box: MessageBox = {
  kind: 'question',
  message: 'Удалить <b>снимки</b> & C:\\new?',
  buttons: ['Удалить', 'Не удалять', 'Позже'],
  defaultButton: 1,
  cancelButton: 2,
};
test.each(['zenity', 'kdialog'] as const)('gives the pressed button of a message box: %s', async (tool) => {
  // JSON leaves out a value that is undefined, so answer(undefined) queues an empty step: the box
  // is closed without a button.
  const answer = async (presses: string | undefined, change: Partial<MessageBox> = {}) => {
    install(tool, { presses });
    return dialogs.message(null, { ...box, ...change });
  };
  expect(await answer('Удалить')).toBe(0);
  expect(await answer('Не удалять')).toBe(1);
  expect(await answer('Позже')).toBe(2);
  expect(await answer(undefined)).toBe(2);
  const two = { buttons: ['Заменить', 'Отмена'], defaultButton: 0, cancelButton: 1 };
  expect(await answer('Заменить', two)).toBe(0);
  expect(await answer(undefined, two)).toBe(1);
  // The script ends Enter with code 1 only if it was given --default-cancel, so this checks that
  // the default button reaches zenity. Its kdialog branch knows no Enter.
  if (tool === 'zenity') expect(await answer('Enter', { ...two, defaultButton: 1 })).toBe(1);
  // With a single button, closing the box counts as pressing it.
  expect(await answer(undefined, { buttons: ['Понятно'], defaultButton: 0, cancelButton: 0 })).toBe(0);
});

test('says what is missing, and does not take a failure for a cancelled dialog', async () => {
  await expect(dialogs.openFolder(null, {})).rejects.toThrow('install zenity or kdialog');
  // The script ends with code 1, as for a cancelled dialog, so only its error output tells the two
  // apart.
  install('zenity', { fails: 'Gtk-WARNING **: cannot open display: ' });
  await expect(dialogs.openFolder(null, {})).rejects.toThrow('cannot open display');
});

test('completes a name without extension, and lets the system ask before a file is replaced', async () => {
  const filters = [{ name: 'PDF', extensions: ['pdf'] }];
  const taken = join(folder, 'Отчёт');
  // The first name becomes /x/отчёт.pdf, which does not exist, and needs one dialog. The second
  // becomes a file that does exist, so the third step answers the dialog that opens again.
  install('zenity', { chooses: '/x/отчёт' }, { chooses: taken }, { chooses: `${taken}.pdf` });
  expect(await dialogs.saveFile(null, { suggested: '/x/a.pdf', filters })).toBe('/x/отчёт.pdf');

  writeFileSync(`${taken}.pdf`, '');
  expect(await dialogs.saveFile(null, { suggested: '/x/a.pdf', filters })).toBe(`${taken}.pdf`);
  expect(runs().at(-1)).toEqual(expect.arrayContaining([`--filename=${taken}.pdf`, '--confirm-overwrite']));
});

test('a new file dialog takes the place of a lost one, and closing the window ends it', async () => {
  const platform = new FakePlatform();
  const window = platform.createWindow({
    role: 'viewer',
    page: '/viewer.html',
    title: '',
    width: 800,
    height: 600,
    background: '#000',
    show: true,
    bridge: true,
    scripts: true,
  });
  // Such a step would last a minute, so within the test both dialogs can end only by being
  // aborted.
  install('zenity', { waits: true }, { waits: true });
  const lost = dialogs.openFolder(window, {});
  // The first tool must have taken its step before the second starts, or both could read the same
  // one.
  await vi.waitFor(() => expect(runs()).toHaveLength(1));
  const second = dialogs.openFiles(window, {});
  expect(await lost).toBeNull();
  await vi.waitFor(() => expect(runs()).toHaveLength(2));
  window.destroy();
  expect(await second).toBeNull();
});

// No tool is installed here. Without a window the same error rejects the promise; with one it goes
// to the callback and the caller gets null.
test('a dialog that can’t be shown over a window counts as cancelled, and is told', async () => {
  const window = new FakePlatform().createWindow({} as never);
  expect(await dialogs.openFolder(window, {})).toBeNull();
  expect(failed).toHaveBeenCalledWith(window, expect.objectContaining({ message: expect.stringContaining('zenity') }));
});
