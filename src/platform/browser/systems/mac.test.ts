/*
 * Tests the macOS dialogs without starting `osascript`. `outputOf` is replaced by a function that
 * runs the real script text in a `node:vm` context, where small fakes take the place of the
 * system's objects. Each dialog call therefore passes through the TypeScript side, the JSON in
 * both directions and the script, and ends at `show`, which supplies the user's answer and records
 * the options. The last test makes `outputOf` fail instead, to check which words reach the caller.
 */
import { runInNewContext } from 'node:vm';
import { beforeEach, expect, test, vi } from 'vitest';
import type { MessageBox } from '../../types.ts';
import { mac } from './mac.ts';
import { outputOf } from './runTool.ts';

vi.mock(import('./runTool.ts'), async (load) => ({ ...(await load()), outputOf: vi.fn() }));

/**
 * Quotes, a dollar sign, backticks and non-Latin letters must all survive the way there and back.
 * The end is a backslash and the letter n, not a line break, so one unescaping too many would
 * show.
 */
const ODD = '/Volumes/КТ/Иванов "А&Б" $x `y`\\n';
const never = new AbortController().signal;

/** Runs the scripts as the system does, with a stand-in for the part of it that shows dialogs. */
const show = vi.fn<(kind: string, options: unknown, text?: string) => unknown>();
const app = {
  activate() {},
  chooseFolder: (options: unknown) => show('folder', options),
  chooseFile: (options: unknown) => show('files', options),
  chooseFileName: (options: unknown) => show('save', options),
  displayDialog: (text: string, options: unknown) => ({ buttonReturned: show('message', options, text) }),
};
const system = {
  Application: { currentApplication: () => app },
  ObjC: { import() {} },
  // The mark in the result proves that the script wrapped the folder in `Path` and didn't pass the
  // bare text.
  Path: (path: string) => `the path ${path}`,
  $: Object.assign((text: string) => text, {
    NSFileManager: { defaultManager: { fileExistsAtPath: (path: string) => path !== '/gone' } },
  }),
};
beforeEach(() => {
  // `runMacScript` puts the script and its JSON last, hence `slice(-2)`. The added line break
  // imitates the tool's output, which `JSON.parse` has to tolerate.
  vi.mocked(outputOf).mockImplementation(async (_name, args) => {
    const [script, text] = args.slice(-2);
    return `${runInNewContext(`${script}; run([text])`, { ...system, text })}\n`;
  });
});

test('dialogs begin in a folder that is there, and give paths as they are', async () => {
  show.mockReturnValue(ODD);
  expect(await mac.dialogs.openFolder({ title: 'Папка', folder: ODD }, never)).toBe(ODD);
  expect(show).toHaveBeenLastCalledWith('folder', { withPrompt: 'Папка', defaultLocation: `the path ${ODD}` });
  // The fake file manager denies this one path, so the script must leave out `defaultLocation`
  // altogether.
  expect(await mac.dialogs.openFolder({ folder: '/gone' }, never)).toBe(ODD);
  expect(show).toHaveBeenLastCalledWith('folder', {});
  expect(await mac.dialogs.saveFile({ suggested: '/Users/x/Т1.png' }, never)).toBe(ODD);
  expect(show).toHaveBeenLastCalledWith('save', { defaultLocation: 'the path /Users/x', defaultName: 'Т1.png' });
  show.mockReturnValue([ODD, '/2']);
  expect(await mac.dialogs.openFiles({ filters: [{ name: 'CSV', extensions: ['csv'] }] }, never)).toEqual([ODD, '/2']);
  expect(show).toHaveBeenLastCalledWith('files', { ofType: ['csv'], multipleSelectionsAllowed: true });
});

const box: MessageBox = {
  kind: 'warning',
  message: ODD,
  detail: 'Точно?',
  buttons: ['Да', 'Нет', 'Отмена'],
  defaultButton: 0,
  cancelButton: 2,
};

test('a message box gives its button, also when it is dismissed', async () => {
  show.mockReturnValue('Нет');
  expect(await mac.dialogs.message(box, never)).toBe(1);
  expect(show).toHaveBeenLastCalledWith(
    'message',
    expect.objectContaining({ buttons: ['Отмена', 'Нет', 'Да'], defaultButton: 'Да', cancelButton: 'Отмена' }),
    `${ODD}\n\nТочно?`,
  );
  // The script recognises a cancelled dialog by `errorNumber` alone and answers null, which
  // becomes `cancelButton` (2) for a message and stays null for a folder.
  show.mockImplementation(() => {
    throw Object.assign(new Error('User canceled.'), { errorNumber: -128 });
  });
  expect(await mac.dialogs.message(box, never)).toBe(2);
  expect(await mac.dialogs.openFolder({}, never)).toBeNull();
});

test('a refusal is told in the system’s words', async () => {
  const words = 'You don’t have permission to access “Иванов (2)”.';
  // Only the number at the very end belongs to the wrapping; the "(2)" inside the name has to
  // stay.
  vi.mocked(outputOf).mockRejectedValue(new Error(`241:530: execution error: Error: Error: ${words} (-2700)`));
  await expect(mac.moveToTrash(ODD)).rejects.toThrow(new Error(words));
});
