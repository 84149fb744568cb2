/*
 * Tests the opening of files, folders and archives from the page's side: most cases call the rig's
 * `api`, then compare the returned paths, the progress notices and what is left in the folder for
 * unpacked archives. Archives are made on the spot with `writeZip` or the real `bsdtar`, which
 * must therefore be installed. Failures of the tool are played by shell scripts put first on PATH,
 * so those cases must restore the environment before they end.
 */
import { execFileSync } from 'node:child_process';
import {
  chmodSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join, relative } from 'node:path';
import { expect, test, vi } from 'vitest';
import { openProgramRig, testFolder } from '../../../../test/programRig.ts';
import { encrypted, replaceText, writeZip } from '../../../../test/zips.ts';
import type { ArchiveProgress } from '../../../base/records/program.ts';
import { extractStudyArchive } from './tar.ts';

/**
 * Given as `env`, this replaces the whole environment, so PATH must be repeated for `bsdtar` to be
 * found. The UTF-8 locale is for the Russian file names.
 */
const UTF8 = { LC_ALL: 'C.UTF-8', PATH: process.env.PATH };

/**
 * The listener is attached before a test opens anything, so `notices` also holds the first notice
 * of an unpacking.
 */
function openIntakeRig() {
  const rig = openProgramRig();
  const notices: ArchiveProgress[] = [];
  rig.api.onZipProgress((progress) => notices.push(progress));
  const unpacked = join(rig.platform.paths.documents, 'Quillora/Из архивов');
  return { ...rig, notices, unpacked, source: testFolder() };
}

function writeFiles(folder: string, files: Record<string, string>): void {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), content);
  }
}

/** Changes the checksum that the directory gives for the first file. */
function wrongSum(bytes: Buffer): Buffer {
  // In a ZIP directory entry the CRC-32 starts 16 bytes after the signature. Flipping one bit
  // leaves the data readable but makes its sum disagree.
  bytes[bytes.indexOf('PK\x01\x02') + 16]! ^= 1;
  return bytes;
}

test('a folder of archives gives what they hold, an image of a disc its files, and a table of contents its disc', async () => {
  const { api, source } = openIntakeRig();
  const namesOf = async (path: string) => (await api.expandPaths([path])).map((file) => basename(file)).sort();
  mkdirSync(join(source, 'zips'));
  for (const name of ['a', 'b']) await writeZip(join(source, `zips/${name}.zip`), { [`${name}.dcm`]: name });
  expect(await namesOf(join(source, 'zips'))).toEqual(['a.dcm', 'b.dcm']);

  const disc = join(source, 'disc');
  // `viewer.zip` is expected back as a plain file: opening a disc by its DICOMDIR doesn't unpack
  // archives that lie on it.
  writeFiles(disc, { DICOMDIR: '', 'DICOM/IM1': '1', 'VIEWER/viewer.zip': 'program' });
  expect(await namesOf(join(disc, 'DICOMDIR'))).toEqual(['DICOMDIR', 'IM1', 'viewer.zip']);
  // VIEWER isn't put into the image, hence two names below instead of three.
  execFileSync('bsdtar', ['-cf', join(source, 'disc.iso'), '--format', 'iso9660', '-C', disc, 'DICOMDIR', 'DICOM']);
  expect(await namesOf(join(source, 'disc.iso'))).toEqual(['DICOMDIR', 'IM1']);
});

test('an archive may hold others, one of which is damaged', async () => {
  const { api, notices, source } = openIntakeRig();
  execFileSync('bsdtar', ['-cf', join(source, 'b.tar'), '-C', import.meta.dirname, 'tar.ts']);
  const inner = { 'a.zip': readFileSync(await writeZip(join(source, 'a.zip'), { 'DICOM/IM1': '1' })) };
  // "PK" alone is too short to be a ZIP. The damaged archive stays in the result as a file and
  // gives the only error, while its neighbours are unpacked, also the one in a subfolder.
  const all = { ...inner, 'Б/b.tar': readFileSync(join(source, 'b.tar')), 'c.zip': 'PK', IM0: '0' };
  const found = await api.expandPaths([await writeZip(join(source, 'all.zip'), all)]);
  expect(found.map((file) => basename(file)).sort()).toEqual(['IM0', 'IM1', 'c.zip', 'tar.ts']);
  expect(notices.filter(({ error }) => error)).toMatchObject([{ name: 'c.zip' }]);
});

test('an archive opens as a whole or not at all when there is no room for one that it holds', async () => {
  const { api, notices, source, unpacked } = openIntakeRig();
  // Only the inner `a.rar` reaches this script, as ZIPs are unpacked without the tool. The failure
  // thus comes when the outer archive is already on the disk, and all of that must go again.
  writeFiles(source, { bsdtar: '#!/bin/sh\necho "bsdtar: 1.dcm: No space left on device" >&2\nexit 1\n' });
  chmodSync(join(source, 'bsdtar'), 0o755);
  vi.stubEnv('PATH', `${source}:${process.env.PATH}`);
  const archive = await writeZip(join(source, 'all.zip'), { 'a.rar': 'x', IM0: '0' });
  expect(await api.expandPaths([archive])).toEqual([]);
  vi.unstubAllEnvs();
  // The notice names the outer archive, because a lack of room ends the whole unpacking and not
  // just the inner one.
  expect(notices.at(-1)).toMatchObject({ name: 'all.zip', error: expect.stringContaining('не хватает места') });
  expect(readdirSync(unpacked)).toEqual([]);
});

test.each(['study.zip', 'study.tar'])('%s, whose unpacking is stopped, leaves nothing', async (name) => {
  const { api, notices, source, unpacked } = openIntakeRig();
  // Many files, so that work remains when the stop arrives.
  const files = Object.fromEntries(Array.from({ length: 300 }, (_, i) => [`${i}.dcm`, 'x'.repeat(1000)]));
  writeFiles(join(source, 'study'), files);
  if (name.endsWith('.zip')) await writeZip(join(source, name), files);
  else execFileSync('bsdtar', ['-cf', join(source, name), '-C', source, 'study']);
  // The notice with 0 is sent after the archive's stop controller is registered, so a stop sent
  // from this listener finds it.
  api.onZipProgress(({ done }) => done === 0 && api.stopUnpacking(name));
  expect(await api.expandPaths([join(source, name)])).toEqual([]);
  expect(notices.at(-1)).toEqual({ name, error: 'остановлено' });
  expect(readdirSync(unpacked)).toEqual([]);
});

test('a folder gives its visible regular files, and what its archives hold, and only those may be read', async () => {
  const { api, platform, source } = openIntakeRig();
  writeFiles(source, {
    'a/1.dcm': '1',
    'a/.hidden': '',
    '.cache/2.dcm': '',
    '$RECYCLE.BIN/3.dcm': '',
  });
  // If links were followed, `1.dcm` would be listed a second time under `link`.
  symlinkSync(join(source, 'a'), join(source, 'link'));
  platform.answers.openFolder.push(source);
  const files = await api.openFolder();
  expect(files.map((file) => relative(source, file)).sort()).toEqual(['a/1.dcm']);
  expect(Buffer.from(await api.readFile(join(source, 'a/1.dcm'))).toString()).toBe('1');
  // It lies beside a file that may be read, but was not listed: the right to read comes from the
  // listing, not from the folder.
  await expect(api.readFile(join(source, 'a/.hidden'))).rejects.toThrow('not an opened file');
  // No second answer was queued for the folder dialog, and that gives an empty list.
  expect(await api.openFolder()).toEqual([]);
});

test('a ZIP is unpacked once, writes nothing outside its folder and is unpacked again when it changed', async () => {
  const { api, notices, unpacked, source } = openIntakeRig();
  // `replaceText` swaps in a name of the same length, so the offsets within the ZIP stay right and
  // only the path becomes one that leads out of the folder.
  const archive = await writeZip(
    join(source, 'Иванов.ZIP'),
    { 'a/b/1.dcm': 'image', '__MACOSX/x': 'x', 'xx/evil.dcm': 'evil' },
    replaceText('xx/evil', '../evil'),
  );
  // The relative path and the missing file are dropped without an error.
  const [file, ...others] = await api.expandPaths([archive, 'relative.dcm', join(source, 'gone')]);
  expect(others).toEqual([]);
  expect(relative(unpacked, file!)).toMatch(/^Иванов · [0-9a-f]{8}\/a\/b\/1\.dcm$/);
  expect(readdirSync(unpacked, { recursive: true })).not.toContain('evil.dcm');
  // One file counts out of three entries: `__MACOSX/x` and the entry leading outside are left out.
  expect(notices).toEqual([
    { name: 'Иванов.ZIP', done: 0 },
    { name: 'Иванов.ZIP', done: 1, finished: true },
  ]);

  expect(await api.expandPaths([archive])).toEqual([file]);
  // The second opening found the folder and its marker, so it only listed the files and sent no
  // notice.
  expect(notices).toHaveLength(2);
  rmSync(dirname(file!), { recursive: true });
  // Removes the archive's whole folder but leaves the `.done` marker beside it. A marker without
  // its folder must not count as finished.
  rmSync(join(unpacked, relative(unpacked, file!).split('/')[0]!), { recursive: true });
  expect(await api.expandPaths([archive])).toEqual([file]);
  // The folder's name includes a hash of path, size and modification time, so a new time alone
  // leads to another folder.
  utimesSync(archive, 1, 1);
  const [again] = await api.expandPaths([archive]);
  expect(dirname(again!)).not.toBe(dirname(file!));
});

test.each<[string, (bytes: Buffer) => Buffer]>([
  ['one byte', (bytes) => Buffer.concat([bytes, Buffer.from('\n')])],
  ['a page of zeros', (bytes) => Buffer.concat([bytes, Buffer.alloc(4096)])],
])('a ZIP with %s behind its end opens', async (_, edit) => {
  // A ZIP is read from the record at its end, which must be found here although other bytes follow
  // it.
  const { api, source } = openIntakeRig();
  const archive = await writeZip(join(source, 'a.zip'), { '1.dcm': 'image'.repeat(1000) }, edit);
  const [file] = await api.expandPaths([archive]);
  expect(readFileSync(file!, 'utf8')).toBe('image'.repeat(1000));
});

test('two requests for one archive share its unpacking, and quitting waits for it', async () => {
  const { api, program, notices, source } = openIntakeRig();
  // Asked at the first news of it: the whole may take less time than a look now and then.
  const busy: boolean[] = [];
  api.onZipProgress(() => busy.push(program.work.busy));
  const files = Object.fromEntries(Array.from({ length: 120 }, (_, i) => [`${i}.dcm`, `${i}`]));
  const archive = await writeZip(join(source, 'a.zip'), files);
  // Both are started before either is awaited; one after the other, the second would merely find
  // the finished folder.
  const both = [program.intake.expandPaths([archive]), program.intake.expandPaths([archive])];
  const [first, second] = await Promise.all(both);
  expect(first).toHaveLength(120);
  expect(second).toEqual(first);
  await vi.waitFor(() => expect(program.work.busy).toBe(false));
  // One run of numbers shows one unpacking: a notice at the start, one for every 50 files, and the
  // total of 120. Two unpackings would repeat them.
  await vi.waitFor(() => expect(notices.map(({ done }) => done)).toEqual([0, 50, 100, 120]));
  expect(busy[0]).toBe(true);
});

const GENERAL = 'Не удалось распаковать архив. Проверьте, что файл целый и все части на месте.';

// Each row holds a title, a maker that returns the archive's path, and the text the doctor must
// see.
test.each<[string, (folder: string) => Promise<string>, string]>([
  [
    'a ZIP with a password',
    (folder) => writeZip(join(folder, 'a.zip'), { '1.dcm': 'x' }, encrypted),
    'архив защищён паролем — распакуйте его сами и откройте папку',
  ],
  [
    'a damaged ZIP',
    (folder) => writeZip(join(folder, 'паролем.zip'), { '1.dcm': 'x' }, (b) => b.subarray(0, 40)),
    GENERAL,
  ],
  ['a ZIP with a spoilt image', (folder) => writeZip(join(folder, 'a.zip'), { '1.dcm': 'x' }, wrongSum), GENERAL],
  [
    'no archive, with a telling name',
    async (folder) => {
      // The name speaks of a passphrase but the content is no archive. The general text is
      // expected, so words from the file's name must not decide the fault.
      writeFiles(folder, { 'Enter passphrase.rar': 'text' });
      return join(folder, 'Enter passphrase.rar');
    },
    GENERAL,
  ],
  [
    'a tape archive with a link',
    async (folder) => {
      // `bsdtar` stores the link itself, not the file it points to.
      symlinkSync('/etc/passwd', join(folder, '1.dcm'));
      execFileSync('bsdtar', ['-cf', join(folder, 'a.tar'), '-C', folder, '1.dcm']);
      return join(folder, 'a.tar');
    },
    GENERAL,
  ],
])('%s opens nothing, leaves nothing and says why, while other files open', async (_what, make, text) => {
  const { api, notices, unpacked, source } = openIntakeRig();
  const archive = await make(source);
  writeFiles(source, { 'other.dcm': '' });
  expect(await api.expandPaths([archive, join(source, 'other.dcm')])).toEqual([join(source, 'other.dcm')]);
  // Exactly one error is expected, so a fault reported twice fails as well.
  expect(notices.filter(({ error }) => error).map(({ error }) => error)).toEqual([text]);
  expect(readdirSync(unpacked)).toEqual([]);
});

/** Stands in the place of Windows' own, which is the same program. */
const TOOL = '#!/bin/sh\necho "$@" > ../args\nexec bsdtar "$@"\n';

test('Windows’ tool gets an archive without its name', async () => {
  const folder = testFolder();
  writeFiles(folder, { 'Снимок.dcm': 'image', 'System32/tar.exe': TOOL });
  const archive = join(folder, 'Иванов.7z');
  execFileSync('bsdtar', ['-caf', archive, '-C', folder, 'Снимок.dcm'], { env: UTF8 });
  chmodSync(join(folder, 'System32/tar.exe'), 0o755);
  // The tool is looked up under `SystemRoot`, so this makes the script above run in place of the
  // Windows one.
  vi.stubEnv('SystemRoot', folder);
  const target = join(folder, 'Из архивов');
  mkdirSync(target);
  await extractStudyArchive('win32', archive, target);
  vi.unstubAllEnvs();
  expect(readFileSync(join(target, 'Снимок.dcm'), 'utf8')).toBe('image');
  // `\w` covers only ASCII letters, digits and "_". The archive's Russian name, a dot or a slash
  // among the arguments would fail this. The script writes to `../args`, which is this file only
  // when the tool runs inside the target folder.
  expect(readFileSync(join(folder, 'args'), 'utf8')).toMatch(/^[\w\s-]+$/);
});

test('other archives are unpacked by the system tool, names in Russian and read-only folders too', async () => {
  const { api, notices, unpacked, source } = openIntakeRig();
  writeFiles(source, { 'Диск/снимок.dcm': 'image' });
  // The archive records the folder as read-only, yet its file must still be written into it when
  // unpacking.
  execFileSync('chmod', ['-R', 'a-w', join(source, 'Диск')]);
  execFileSync('bsdtar', ['-czf', join(source, 'a.tgz'), '-C', source, 'Диск'], {
    env: UTF8,
  });
  execFileSync('chmod', ['-R', 'u+w', join(source, 'Диск')]);
  const files = await api.expandPaths([join(source, 'a.tgz')]);
  expect(files.map((file) => readFileSync(file, 'utf8'))).toEqual(['image']);
  expect(notices.at(-1)).toEqual({ name: 'a.tgz', done: 1, finished: true });
  expect(readdirSync(unpacked).filter((name) => name.endsWith('.done'))).toHaveLength(1);

  // With no `bsdtar` to be found, the text must say that the tool is missing, not that the archive
  // is damaged.
  vi.stubEnv('PATH', '/nowhere');
  writeFiles(source, { 'b.rar': '' });
  expect(await api.expandPaths([join(source, 'b.rar')])).toEqual([]);
  vi.unstubAllEnvs();
  expect(notices.at(-1)?.error).toMatch(/^Средство распаковки недоступно/);
});

test.each([
  'tar.exe: Error opening archive: LZMA codec is unsupported',
  `tar.exe: Error opening archive: Can't initialize filter; unable to run program "xz -d -qq"`,
  'tar.exe: Pathname cannot be converted from UTF-16LE to current locale.\ntar.exe: Error exit delayed from previous errors.',
])('an archive that only this tool can’t unpack is not called damaged: %s', async (said) => {
  const { api, notices, source } = openIntakeRig();
  // The script prints the row's text to stderr and fails. The quoted `'END'` keeps the shell from
  // expanding anything in that text.
  writeFiles(source, {
    bsdtar: `#!/bin/sh\ncat >&2 <<'END'\n${said}\nEND\nexit 1\n`,
    'LZMA codec is unsupported.7z': '',
  });
  chmodSync(join(source, 'bsdtar'), 0o755);
  vi.stubEnv('PATH', `${source}:${process.env.PATH}`);
  expect(await api.expandPaths([join(source, 'LZMA codec is unsupported.7z')])).toEqual([]);
  vi.unstubAllEnvs();
  // The tool did run here, but its complaint is about its own abilities, so the doctor gets the
  // same text as when it is missing.
  expect(notices.at(-1)?.error).toMatch(/^Средство распаковки недоступно/);
});
