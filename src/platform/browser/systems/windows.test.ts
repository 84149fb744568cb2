/*
 * Tests the Windows tools without starting any program, as both `outputOf` and `startTool` are
 * replaced. For the PowerShell calls it unpacks the command line that would have been run,
 * compares the data inside, and lets a PowerShell grammar parse the script. The other tests look
 * at the arguments for `explorer.exe` and `rundll32.exe`, and at the reading of an exported
 * registry text.
 */
import { createRequire } from 'node:module';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { Language, Parser } from 'web-tree-sitter';
import type { MessageBox } from '../../types.ts';
import { outputOf, startTool } from './runTool.ts';
import { readExported, windows } from './windows.ts';

vi.mock(import('./runTool.ts'), async (load) => ({ ...(await load()), outputOf: vi.fn(), startTool: vi.fn() }));

/**
 * `Parser.init` has to finish loading the WebAssembly runtime before a parser can be constructed.
 */
const parser = await Parser.init().then(() => new Parser());
beforeAll(async () => {
  const grammar = createRequire(import.meta.url).resolve('tree-sitter-powershell/tree-sitter-powershell.wasm');
  parser.setLanguage(await Language.load(grammar));
});

/**
 * Each piece would do something if it were read as code: the quote ends a string, `$(…)` runs a
 * command, `%TEMP%` is a variable. PowerShell also takes the curly ’ for a single quote, so
 * doubling only the straight one wouldn't be enough.
 */
const ODD = String.raw`C:\Снимки\Иванов 'А&Б' $x $(reboot) ’; %TEMP%`;
const never = new AbortController().signal;
const box: MessageBox = {
  kind: 'question',
  message: ODD,
  buttons: ['Да & нет', "'; reboot"],
  defaultButton: 0,
  cancelButton: 1,
};

// Each row holds a name, the call, what PowerShell is said to print, the result expected from
// that, and the exact data that must travel with the script.
test.each<[string, () => Promise<unknown>, answer: string, result: unknown, data: object]>([
  ['folder', () => windows.dialogs.openFolder({ folder: ODD }, never), ODD, ODD, { folder: ODD }],
  ['no folder', () => windows.dialogs.openFolder({}, never), '', null, {}],
  ['files', () => windows.dialogs.openFiles({}, never), `${ODD}\nD:\\2`, [ODD, 'D:\\2'], { filter: '' }],
  [
    'saving',
    () =>
      windows.dialogs.saveFile(
        { suggested: `${ODD}\\Т1.png`, filters: [{ name: 'PNG', extensions: ['png', 'apng'] }] },
        never,
      ),
    ODD,
    ODD,
    { folder: ODD, name: 'Т1.png', filter: 'PNG|*.png;*.apng' },
  ],
  ['a button', () => windows.dialogs.message(box, never), '0', 0, box],
  ['no button', () => windows.dialogs.message(box, never), '', 1, box],
  ['Trash', () => windows.moveToTrash(ODD), '', undefined, { folder: ODD }],
  ['clipboard', () => windows.copyFiles!([ODD]), '', undefined, { paths: [ODD] }],
])('PowerShell understands the script, and takes all texts as data: %s', async (_name, ask, answer, result, data) => {
  vi.mocked(outputOf).mockResolvedValue(answer);
  expect(await ask()).toEqual(result);

  const [, args] = vi.mocked(outputOf).mock.lastCall!;
  // Undoes the packing of `runPowerShell` from the outside in: the last argument is the whole
  // script in UTF-16LE as base64, and within it the data is UTF-8 JSON, again as base64.
  const script = Buffer.from(args.at(-1)!, 'base64').toString('utf16le');
  const [, packed] = /FromBase64String\('([\w+/=]+)'\)/.exec(script)!;
  expect(JSON.parse(Buffer.from(packed!, 'base64').toString())).toEqual(data);
  // Once the packed data is cut out, no part of the caller's texts may be left, neither from the
  // path nor from the button labels.
  expect(script.replace(packed!, '')).not.toMatch(/Иванов|reboot/);
  expect(parser.parse(script)!.rootNode.hasError).toBe(false);
  // Windows takes no longer command line.
  expect(args.join(' ').length).toBeLessThan(32_000);
});

test('the file manager gets its own form of a path, and addresses reach no shell', () => {
  vi.stubEnv('SystemRoot', 'C:\\Windows');
  onTestFinished(() => void vi.unstubAllEnvs());
  // Slashes are turned round, and the quotes stand only around the path, not around the whole
  // argument. That is why the arguments have to go verbatim.
  windows.revealFile('C:/Снимки/Иванов А&Б, 2');
  expect(vi.mocked(startTool).mock.lastCall).toEqual([
    'C:\\Windows\\explorer.exe',
    ['/select,"C:\\Снимки\\Иванов А&Б, 2"'],
    { windowsVerbatimArguments: true },
  ]);
  windows.openAddress('https://quillora.example/?a=%20&b');
  const [tool, args] = vi.mocked(startTool).mock.lastCall!;
  expect([tool, args.at(-1)]).toEqual(['C:\\Windows\\System32\\rundll32.exe', 'https://quillora.example/?a=%20&b']);
});

test('moved folders are read from the registry with all their letters', () => {
  vi.stubEnv('USERPROFILE', 'C:\\Users\\Иван');
  onTestFinished(() => void vi.unstubAllEnvs());
  // The text has 24 characters with its closing zero, so 48 bytes. The first 20 go on one line and
  // the other 28 on the next, after a backslash, as the registry tool breaks long values; the
  // reader must join them before decoding.
  const bytes = [...Buffer.from('%USERPROFILE%\\Документы\0', 'utf16le')].map((byte) =>
    byte.toString(16).padStart(2, '0'),
  );
  const text = [
    'Windows Registry Editor Version 5.00',
    '',
    String.raw`[HKEY_CURRENT_USER\Software]`,
    String.raw`"Desktop"="\\\\сервер\\дом\\Рабочий стол"`,
    `"Personal"=hex(2):${bytes.slice(0, 20).join(',')},\\`,
    `  ${bytes.slice(20).join(',')}`,
    '',
  ].join('\r\n');
  expect(readExported(text, 'Personal')).toBe('C:\\Users\\Иван\\Документы');
  expect(readExported(text, 'Desktop')).toBe('\\\\сервер\\дом\\Рабочий стол');
  // A value that isn't in the export gives null rather than an error.
  expect(readExported(text, 'Downloads')).toBeNull();
});
