/*
 * Drives the export requests end to end: real DICOM files are written into a temporary root, the
 * program's api is called as a page would call it, and the results are read back from disk. Each
 * test calls setUp for its own program and output folder, queues a dialog's answer through target,
 * and passes the token it gets to the export calls. Discs are checked from outside the exporting
 * code, by following the offsets in DICOMDIR and by listing archives and images with bsdtar, which
 * has to be installed.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, truncateSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { DataSet } from 'dicom-parser';
import { expect, test, vi } from 'vitest';
import { openProgramRig } from '../../../test/programRig.ts';
import { type StudyDescription, writeStudy } from '../../../test/studies/study.ts';
import { addStudyThreads } from '../../../test/studyThreads.ts';
import { openDataSet } from '../../dicom/file/dataSet.ts';
import { dicomText } from '../../dicom/file/dicomText.ts';
import { text } from '../../dicom/file/fields.ts';
import { volumeLabel } from './media/discImage.ts';

const ANONYMOUS = { anonymize: true, name: 'ANON', id: 'ANON-1' };
const AS_THEY_ARE = { ...ANONYMOUS, anonymize: false };
/**
 * This env replaces the whole environment of the child, so PATH has to be passed on for bsdtar to
 * be found. The UTF-8 locale lets it print Cyrillic names as they are.
 */
const UTF_8 = { env: { PATH: process.env.PATH, LC_ALL: 'C.UTF-8' }, encoding: 'utf8' } as const;

/**
 * Source studies and exports both lie below the rig's root, but only exports go into out, so a
 * listing of out shows exactly what the program left there.
 */
function setUp() {
  const rig = openProgramRig();
  const { root, platform, program, api } = rig;
  addStudyThreads(root, 'src/export/main/export.worker.ts');
  const out = join(root, 'out');
  mkdirSync(out);
  let studies = 0;
  return {
    ...rig,
    out,
    // The counter gives each study a folder of its own, so two studies in one test cannot
    // overwrite each other. The paths are also registered with program.files, without which the
    // export would drop them as foreign.
    study: async (description: StudyDescription) =>
      program.files.allow((await writeStudy(join(root, `study${++studies}`), description)).files),
    // The answer has to be queued before choose is called, because choose opens the dialog itself.
    // For a folder the answer is the parent, in which the program makes a new one; for a file it
    // is the full path.
    async target(kind: 'folder' | 'zip' | 'mp4', name: string) {
      if (kind === 'folder') platform.answers.openFolder.push(out);
      else platform.answers.saveFile.push(join(out, `${name}.${kind}`));
      return (await api.exp.choose(kind, name))!;
    },
  };
}

const filesBelow = (folder: string) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => statSync(join(folder, name)).isFile())
    .sort();

test('a target is always a new folder, and nothing is written outside it', async () => {
  const { api, out, target } = setUp();
  // The slash becomes "_", so the name cannot open a subfolder. The second request finds a_b taken
  // and gets "a_b (2)".
  const [first, second] = [await target('folder', 'a/b'), await target('folder', 'a/b')];
  expect([basename(first.path), basename(second.path)]).toEqual(['a_b', 'a_b (2)']);
  // The path is split at its slashes and each part is made safe by itself: both ".." turn into
  // без_имени, so the picture lands two folders below the target and not above it.
  expect(await api.exp.write(first.token, '../../x.png', 'data:image/png;base64,AQID')).toBe(true);
  // The name has 104 characters and the limit is 80. The extension survives the cut, which leaves
  // 76 letters and ".png".
  expect(await api.exp.write(first.token, `${'я'.repeat(100)}.png`, Uint8Array.of(1))).toBe(true);
  const video = await target('mp4', 'clip');
  // A video target is itself the file, so a relative path is refused here, just as a folder target
  // refuses to go without one.
  expect(await api.exp.write(video.token, 'x', Uint8Array.of(1))).toBe(false);
  expect(await api.exp.write('guessed', 'x', Uint8Array.of(1))).toBe(false);
  expect(filesBelow(out)).toEqual(['a_b/без_имени/без_имени/x.png', `a_b/${'я'.repeat(76)}.png`]);
  // No answer was queued for this dialog, which counts as cancelling it.
  expect(await api.exp.choose('folder', 'cancelled')).toBeNull();
});

test('a de-identified export counts screen captures and failures apart', async () => {
  const { api, study, target } = setUp();
  // Twelve files: three in series 5, of which the middle one is marked as having burned-in text,
  // and nine in a series without a number.
  const files = await study({
    series: [
      { number: 5, slices: 3, tags: ({ slice }) => ({ BurnedInAnnotation: slice === 1 ? 'YES' : 'NO' }) },
      { slices: 9, rows: 8, tags: { SeriesNumber: undefined } },
    ],
  });
  // The last of the twelve loses its end and can no longer be parsed. It has to be counted as
  // failed without ending the export.
  truncateSync(files[11]!, statSync(files[11]!).size - 10);
  const progress = vi.fn();
  api.exp.onProgress(({ done, total }) => progress(`${done}/${total}`));
  const { token, path } = await target('folder', 'export');
  // The repeated files[0] and the path that was never allowed are dropped before the work starts,
  // so the total stays 12: 10 written, 1 failed and 1 screen capture.
  expect(await api.exp.dicom(token, [...files, files[0]!, '/etc/passwd'], ANONYMOUS)).toEqual({
    written: 10,
    failed: 1,
    screens: 1,
    reasons: [expect.stringMatching(/^файл не разобран: /)],
    lost: [files[11]],
    folder: path,
  });
  // Series 5 has a gap at IM0002, where the screen capture was left out. The series without a
  // number goes to S0000 and ends at IM0008, as its ninth file is the broken one.
  expect(filesBelow(path).slice(-3)).toEqual(['S0000/IM0008.dcm', 'S0005/IM0001.dcm', 'S0005/IM0003.dcm']);
  expect(text(await openDataSet(readFileSync(join(path, 'S0005/IM0003.dcm'))), 'x00100020')).toBe('ANON-1');
  expect(progress.mock.calls.flat()).toEqual(['1/12', '11/12', '12/12']);
});

test('an archive is written once, and whole or not at all', async () => {
  const { api, out, study, target } = setUp();
  const files = await study({ series: [{ number: 2, slices: 2 }] });
  const whole = await target('zip', 'whole');
  expect(await api.exp.dicom(whole.token, files, AS_THEY_ARE)).toMatchObject({ written: 2 });
  // Without de-identification the file in the archive equals its source byte for byte.
  expect(execFileSync('bsdtar', ['-xOf', whole.path, 'S0002/IM0002.dcm'])).toEqual(readFileSync(files[1]!));
  // The token was used up by the first call, so the finished archive cannot be overwritten.
  expect(await api.exp.dicom(whole.token, files, AS_THEY_ARE)).toBeNull();

  // A folder export skips a file that is not allowed, but an archive is refused as a whole.
  const foreign = api.exp.dicom((await target('zip', 'foreign')).token, [...files, '/etc/passwd'], AS_THEY_ARE);
  await expect(foreign).rejects.toThrow('Исходные файлы недоступны');
  truncateSync(files[1]!, 2000);
  await expect(api.exp.dicom((await target('zip', 'cut')).token, files, AS_THEY_ARE)).rejects.toThrow('не разобран');
  // Neither the refused archive nor the one that failed at a broken file may leave a partial file
  // behind.
  expect(readdirSync(out)).toEqual(['whole.zip']);
});

test('an export that was stopped fails, and an archive leaves nothing', async () => {
  const { api, out, study, target } = setUp();
  const files = await study({ series: [{ slices: 40, rows: 8 }] });
  // The folder exists from the moment it is chosen, so discard has to remove it. For an archive
  // discard does nothing, and the empty listing shows that the stopped export left no file of its
  // own.
  for (const kind of ['folder', 'zip'] as const) {
    const { token } = await target(kind, 'half');
    // Ahead of its first file: the thread could have written all of them before a busy program stops it.
    void api.exp.stop(token);
    await expect(api.exp.dicom(token, files, AS_THEY_ARE)).rejects.toThrow('остановлено');
    await api.exp.discard(token);
  }
  expect(readdirSync(out)).toEqual([]);
});

/** Follows the directory's offsets, as another viewer does. */
async function walkDirectory(folder: string): Promise<string[]> {
  const directory = await openDataSet(readFileSync(join(folder, 'DICOMDIR')), 'whole');
  // The directory's offsets point to the start of an item, while dataOffset points behind its tag
  // and length, which take 4 bytes each; hence the 8.
  const records = new Map(directory.elements.x00041220!.items!.map((item) => [item.dataOffset - 8, item.dataSet!]));
  // Depth first: the record itself, then its children through 0004,1420, then its next sibling
  // through 0004,1400. An offset of 0 ends a chain.
  const level = (offset: number | undefined): DataSet[] => {
    const record = offset ? records.get(offset)! : undefined;
    return record ? [record, ...level(record.uint32('x00041420')), ...level(record.uint32('x00041400'))] : [];
  };
  const lines: string[] = [];
  for (const record of level(directory.uint32('x00041200'))) {
    // DICOM separates the parts of a file's path with backslashes. Records above the images have
    // no path, so the line shows their name, date or description instead.
    const path = text(record, 'x00041500').replaceAll('\\', '/');
    const file = path && (await openDataSet(readFileSync(join(folder, path))));
    // The directory has to name the same SOP instance that the file itself contains.
    if (file) expect(text(record, 'x00041511')).toBe(text(file, 'x00080018'));
    const names = ['x00100010', 'x00080020', 'x0008103e'].map((tag) => dicomText(record, tag)).join('');
    lines.push(`${text(record, 'x00041430')} ${path || names}`);
  }
  return lines;
}

test('a medium has a directory that leads to every file, and a disc image with the same files', async () => {
  const { api, study, target } = setUp();
  const common = { patient: { name: 'Иванов^Иван', id: '778899' }, tags: { SpecificCharacterSet: 'ISO_IR 144' } };
  const first = await study({
    ...common,
    date: '20240305',
    series: [
      { number: 9, description: 'Доза', slices: 1, tags: { BurnedInAnnotation: 'YES' } },
      { number: 2, description: 'Колено ИВАНОВ', slices: 2 },
    ],
  });
  const second = await study({ ...common, date: '20250101', series: [{ description: 'T2', slices: 1 }] });
  // Given out of order on purpose. Folders are numbered by arrival, so Доза gets SE000001 and
  // first[2] gets IM000001, yet the directory lists series 2 before series 9 and IM000002 before
  // IM000001.
  const files = [first[0]!, first[2]!, first[1]!, ...second];

  const plain = await target('folder', 'МРТ Иванов');
  expect(await api.exp.media(plain.token, files, AS_THEY_ARE)).toMatchObject({ written: 4, screens: 0 });
  expect(await walkDirectory(plain.path)).toEqual([
    'PATIENT Иванов^Иван',
    'STUDY 20240305',
    'SERIES Колено ИВАНОВ',
    'IMAGE DICOM/ST000001/SE000002/IM000002',
    'IMAGE DICOM/ST000001/SE000002/IM000001',
    'SERIES Доза',
    'IMAGE DICOM/ST000001/SE000001/IM000001',
    'STUDY 20250101',
    'SERIES T2',
    'IMAGE DICOM/ST000002/SE000001/IM000001',
  ]);

  const anonymous = await target('folder', 'МРТ ANON');
  const { screens, manifest } = (await api.exp.media(anonymous.token, files, ANONYMOUS))!;
  // The burned-in series is left out, so series 2 is the only one left in the first study, and the
  // patient's name has also gone from its description.
  expect(screens).toBe(1);
  expect(manifest.studies[0]).toMatchObject({
    patient: 'ANON',
    birth: '',
    series: [{ number: 2, desc: 'Колено ANON', images: [{ src: first[1] }, { src: first[2] }] }],
  });
  expect(readFileSync(join(anonymous.path, 'DICOMDIR'), 'utf8')).not.toMatch(/иван|778899/i);

  // Added after the medium was written and before the image is made, so the listing below also
  // proves that the image takes in whatever the folder holds by then.
  await api.exp.write(plain.token, 'Просмотр.html', Uint8Array.of(1));
  // Occupies the first name that the image would take, so the image has to move on to " (2)" and
  // leave this file alone.
  writeFileSync(`${plain.path}.iso`, 'an earlier disc');
  const image = { ok: true, path: `${plain.path} (2).iso` };
  // The second call replaces the image of the first under the same path and does not go on to "
  // (3)".
  expect([await api.exp.iso(plain.token, 'Иванов'), await api.exp.iso(plain.token, '')]).toEqual([image, image]);
  expect(readFileSync(`${plain.path}.iso`, 'utf8')).toBe('an earlier disc');
  // By the names that Windows reads.
  const listed = execFileSync('bsdtar', ['--options', 'iso9660:!rockridge', '-tf', image.path], UTF_8).split('\n');
  expect(listed).toEqual(expect.arrayContaining(filesBelow(plain.path)));
  expect(await api.exp.burn(plain.token)).toEqual({ ok: true, how: 'finder' });
  // No image was made for this token, so there is nothing to burn.
  expect(await api.exp.burn(anonymous.token)).toEqual({ ok: false });
});

test('namesakes whose files bear the same UIDs stay apart on a medium, also under new UIDs', async () => {
  const { api, study, target } = setUp();
  const studies = [];
  for (const birth of ['19600101', '19900101']) {
    // Both studies have the same UID and no patient ID. Only the birth date, which is also passed
    // as the id of each entry in studies, tells the two people apart.
    const files = await study({ uid: '1.2', patient: { id: '', birth }, series: [{ slices: 1 }] });
    studies.push({ files, folder: birth, id: birth });
  }
  const files = studies.flatMap((one) => one.files);
  for (const anonymize of [false, true]) {
    const { token, path } = await target('folder', 'disc');
    const { manifest } = (await api.exp.media(token, files, { ...AS_THEY_ARE, anonymize, studies }))!;
    expect(manifest.studies.map(({ series }) => series[0]!.images)).toEqual(files.map((src) => [{ src }]));
    expect((await walkDirectory(path)).filter((line) => line.startsWith('PATIENT'))).toHaveLength(2);
    const uids = ['ST000001', 'ST000002'].map(async (folder) =>
      text(await openDataSet(readFileSync(join(path, 'DICOM', folder, 'SE000001/IM000001'))), 'x0020000d'),
    );
    // De-identification gives each person a new study UID, so there are two. Without it both files
    // keep the one they share, and only the folders and patient records are separate.
    expect(new Set(await Promise.all(uids)).size).toBe(anonymize ? 2 : 1);
  }
});

// The cases cover a hyphen, a script other than Cyrillic, an accent with an apostrophe, a name
// that yields no Latin letters, and no name at all.
test.each([
  ['Иванова-Петренко', 'IVANOVA_PETRENKO'],
  ['ბერიძე', 'BERIDZE'],
  ["Müller d'Eau", 'MULLER_D_EAU'],
  ['李', 'MRI'],
  [undefined, 'MRI'],
])('the disc of %s is called %s', (name, label) => {
  expect(volumeLabel(name)).toBe(label);
});

test('without a tool for disc images the doctor is told what to install', async () => {
  const { api, out, target } = setUp();
  const { token, path } = await target('folder', 'disc');
  // The output folder holds no programs, so neither tool for disc images can be found there.
  vi.stubEnv('PATH', out);
  const result = await api.exp.iso(token, 'MRI').finally(() => vi.unstubAllEnvs());
  expect(result).toEqual({ ok: false, error: expect.stringContaining('xorriso') });
  expect(existsSync(`${path}.iso`)).toBe(false);
});
