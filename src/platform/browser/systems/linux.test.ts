/*
 * Checks which commands the Linux tools run, without starting a real desktop program. PATH holds
 * nothing but a temporary folder, so a tool exists only after install has written a script for it.
 * That script notes its arguments in a file, which argsOf waits for and reads. Installing a name
 * again replaces the script and its exit code, but leaves an earlier note in place.
 */
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { outsideAddress } from '../outsideAddress.ts';
import { linux } from './linux.ts';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quillora-tools-'));
  vi.stubEnv('PATH', folder);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/** A stand-in that notes its arguments. */
function install(name: string, code = 0) {
  const note = `require('node:fs').writeFileSync(${JSON.stringify(join(folder, `${name}.args`))}, JSON.stringify(process.argv.slice(2)))`;
  // Node is named by its full path, since the stubbed PATH would not find it.
  writeFileSync(join(folder, name), `#!${process.execPath}\n${note}; process.exitCode = ${code};`);
  chmodSync(join(folder, name), 0o755);
}
/**
 * The tool may still be running when the tested call returns, so a missing or half-written note is
 * tried again.
 */
const argsOf = (name: string) =>
  vi.waitFor(() => {
    const file = join(folder, `${name}.args`);
    expect(existsSync(file)).toBe(true);
    return JSON.parse(readFileSync(file, 'utf8')) as string[];
  });

test.each([
  ['https://quillora.example/a?b=$(x)&c=1', 'https://quillora.example/a?b=$(x)&c=1'],
  ['mailto:support@quillora.example?subject=a b', 'mailto:support@quillora.example?subject=a%20b'],
])('opens %s with the system’s program, and no shell reads it', async (address, handedOver) => {
  install('xdg-open');
  linux.openAddress(outsideAddress(address));
  expect(await argsOf('xdg-open')).toEqual([handedOver]);
});

test.each(['file:///etc/passwd', 'http://quillora.example', 'javascript:alert(1)', '--help', 'ms-msdt:/id x'])(
  'does not open %s',
  (address) => {
    expect(() => outsideAddress(address)).toThrow();
  },
);

test('marks a file in the file manager, else opens its folder', async () => {
  install('gdbus');
  linux.revealFile("/x/снимок 'a'.png");
  // The file list is the last argument but one. The quotes in the name must arrive as %27, or they
  // would end the quoted text early.
  expect((await argsOf('gdbus')).at(-2)).toBe("['file:///x/%D1%81%D0%BD%D0%B8%D0%BC%D0%BE%D0%BA%20%27a%27.png']");

  // With exit code 1 from gdbus, the folder goes to xdg-open instead.
  install('gdbus', 1);
  install('xdg-open');
  linux.revealFile('/x/отчёт/a.pdf');
  expect(await argsOf('xdg-open')).toEqual(['/x/отчёт']);
});

test('a folder that the Trash does not take is reported', async () => {
  await expect(linux.moveToTrash('/x')).rejects.toThrow('gio is not installed');
  install('gio');
  await linux.moveToTrash('/x/Иванов "И"');
  expect(await argsOf('gio')).toEqual(['trash', '--', '/x/Иванов "И"']);
  install('gio', 1);
  await expect(linux.moveToTrash('/x')).rejects.toThrow('code 1');
});
