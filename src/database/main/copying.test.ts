/*
 * Tests importing from end to end: made-up studies, loose files and archives are written under the
 * rig's root, imported through the page's API, and checked in the returned counts, in the list and
 * on the disk. A second rig opened on the same root plays the program after a restart, and where
 * database.json is deleted first, it has to learn everything from the folders. Some tests replace
 * program.studyFiles.copy or program.intake.walk to break off or disturb the work at an exact
 * point. Those that go on importing with the same rig put the original function back first.
 */
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { openDatabaseRig } from '../../../test/databaseRig.ts';
import { openFakePage } from '../../../test/fakePage.ts';
import type { FakeWindow } from '../../../test/fakePlatform.ts';
import { writeStudy } from '../../../test/studies/study.ts';
import { encrypted, writeZip } from '../../../test/zips.ts';
import type { ImportProgress, PatientDoubt } from '../../base/records/studies.ts';
import { importStudies } from './copying/importStudies.ts';

const series = [{ rows: 4 }];
/**
 * Exact expectations start from these zeros, so that toEqual also fails when a counter moves that
 * should have stayed still.
 */
const NONE = { copied: 0, skipped: 0, notDicom: 0, failed: 0 };

test('copies images, counts everything else, and copies nothing twice', async () => {
  const { api, root, base } = await openDatabaseRig();
  const source = join(root, 'disc');
  await writeStudy(source, { uid: '1.2', patient: { name: 'Иванов^Иван' }, series: [{ rows: 4, slices: 2 }] });
  // Without a SOPInstanceUID there is nothing in the image to name its copy by. The copy takes the
  // name of the source file and a digit instead, so A0001 is expected below as A0001_, one digit
  // and .dcm.
  const nameless = await writeStudy(join(root, 'x'), { uid: '1.2', series, tags: { SOPInstanceUID: undefined } });
  copyFileSync(nameless.files[0]!, join(source, 'A0001'));
  // In a DICOM file these four letters follow a preamble of 128 bytes. At the very start they
  // prove nothing, and the text must be counted under notDicom.
  writeFileSync(join(source, 'read me.txt'), 'DICM');
  const progress: ImportProgress[] = [];
  api.db.onProgress((step) => progress.push(step));

  expect(await api.db.importDrop([source])).toEqual({ ...NONE, copied: 3, notDicom: 1, studies: ['1.2'] });
  expect(progress).toEqual([
    { done: 0, total: 4 },
    { done: 1, total: 4 },
    { done: 4, total: 4, failed: 0, stopped: false },
  ]);
  const copies = readdirSync(join(base, '1.2'), { recursive: true, withFileTypes: true }).filter((e) => e.isFile());
  expect(copies.map(({ name }) => name).sort()).toEqual([
    '1.2.1.1.dcm',
    '1.2.1.2.dcm',
    expect.stringMatching(/^A0001_\d\.dcm$/),
  ]);
  expect(await api.db.list()).toMatchObject([
    { studyUid: '1.2', patientName: 'Иванов Иван', source: 'import', count: 3, opened: 0, folder: join(base, '1.2') },
  ]);
  // All three images are known again, the one without a UID of its own included. The study is
  // still named in the answer although nothing was copied.
  expect(await api.db.importDrop([source])).toEqual({ ...NONE, skipped: 3, notDicom: 1, studies: ['1.2'] });
  // A path that doesn't exist gives zeros and no error.
  expect(await api.db.importDrop([join(root, 'gone')])).toEqual({ ...NONE, studies: [] });
});

test('an interrupted copy is listed as incomplete, and copying again completes it', async () => {
  const first = await openDatabaseRig();
  const { root, base } = first;
  const source = join(root, 'disc');
  const { files } = await writeStudy(source, { uid: '1.2', series: [{ rows: 4, slices: 30 }] });
  // The program ends while it copies: eleven files are there, and nobody copies the rest.
  await first.program.studyFiles.copy(base, files.slice(0, 11), 0, () => {});
  // Stands for the twelfth image, half written under a name with a dot in front. It must not be
  // counted among the eleven, and the completing import has to clear it away.
  const unfinished = join(base, '1.2', '1.2.1', '.1.2.1.12.dcm');
  writeFileSync(unfinished, 'DICM');

  const { api, sync } = await openDatabaseRig(root);
  expect(await sync()).toBe(1);
  expect(await api.db.list()).toMatchObject([{ count: 11, partialFiles: true }]);
  // Nineteen images are lacking, yet missing is 0: here only cutOff tells that the copy ended
  // early. Where the import itself had begun the copy, as in the test with 150 images below, the
  // number is known.
  expect(await api.db.open('1.2')).toMatchObject({ missing: 0, cutOff: true });
  // A part of the study doesn't make it whole.
  await api.db.importDrop([files[0]!]);
  expect(await api.db.list()).toMatchObject([{ partialFiles: true }]);
  expect(await api.db.importDrop([source])).toMatchObject({ copied: 19, skipped: 11 });
  expect(await api.db.list()).toMatchObject([{ count: 30, partialFiles: false }]);
  expect(existsSync(unfinished)).toBe(false);
  // What earlier versions left of an image is shorter than the image.
  const [copy] = (await api.db.open('1.2')).files;
  truncateSync(copy!, 500);
  // A file of the right name isn't enough to be skipped: the copy cut to 500 bytes is written
  // again, and the other 29 stay.
  expect(await api.db.importDrop([source])).toMatchObject({ copied: 1, skipped: 29 });
  // A disc that has been damaged since takes nothing back.
  truncateSync(files[0]!, statSync(files[0]!).size - 10);
  // The first source file is now ten bytes shorter than its copy, and the longer one has to stay.
  expect(await api.db.importDrop([source])).toMatchObject({ copied: 0, skipped: 30 });

  // Without the index, that the study is whole and came by import has to be found out from its
  // folder.
  rmSync(join(root, 'appData/quillora/database.json'));
  const later = await openDatabaseRig(root);
  expect(await later.sync()).toBe(1);
  expect(await later.api.db.list()).toMatchObject([{ count: 30, source: 'import' }]);
});

test('when the program ends while it copies many studies, only the one that was cut off is incomplete', async () => {
  const { root, program, base } = await openDatabaseRig();
  for (const i of [10, 11, 12, 13, 14])
    await writeStudy(join(root, 'disc', `${i}`), { uid: `1.${i}`, series: [{ rows: 4, slices: 50 }] });
  const { copy } = program.studyFiles;
  // The third hundred never ends, and the index is never written.
  const reached = new Promise<void>((resolve) => {
    // The 250 images come in calls of at most a hundred, with `first` at 0, 100 and 200. The last
    // call copies 20 of its 50 and then returns a promise that never settles. So one study is left
    // with 20 images and the other four are whole.
    program.studyFiles.copy = (database, files, first, copied, lasts) => {
      if (first < 200) return copy(database, files, first, copied, lasts);
      return copy(database, files.slice(0, 20), first, copied).then(() => {
        resolve();
        return new Promise<never>(() => {});
      });
    };
  });
  // Not awaited, because it never ends; `reached` tells when the twenty images are in place.
  void importStudies(program, await program.intake.walk(join(root, 'disc')));
  await reached;
  // rmSync throws when the file isn't there, so the index is written out before it is taken away.
  await program.studies.save();
  rmSync(join(root, 'appData/quillora/database.json'));

  const later = await openDatabaseRig(root);
  expect(await later.sync()).toBe(5);
  const list = await later.api.db.list();
  expect(list.map(({ count, partialFiles = false }) => [count, partialFiles]).sort()).toEqual([
    [20, true],
    [50, false],
    [50, false],
    [50, false],
    [50, false],
  ]);
  // The .copying file marks a folder as being copied into. Left behind in a whole study, it would
  // make the study look incomplete after the next start.
  expect(existsSync(join(base, list.find(({ count }) => count === 50)!.studyUid, '.copying'))).toBe(false);
});

test('images that a broken copy lacks are known, and come whichever way', async () => {
  const first = await openDatabaseRig();
  const { root, program } = first;
  const disc = join(root, 'disc');
  const { files } = await writeStudy(disc, { uid: '1.2', series: [{ rows: 4, slices: 150 }] });
  const other = join(root, 'other');
  await writeStudy(other, { uid: '1.2', series: [{ uid: '1.2.7', rows: 4, slices: 9 }] });
  // The program ends after a hundred.
  const { copy } = program.studyFiles;
  // The call for the first hundred goes through; the next one copies nothing and never settles. Of
  // 150 images 50 are lacking, and unlike in a copy that is cut off inside a call, the program can
  // say so.
  const reached = new Promise<void>((resolve) => {
    program.studyFiles.copy = (database, part, at, ...rest) => {
      if (at === 0) return copy(database, part, at, ...rest);
      resolve();
      return new Promise<never>(() => {});
    };
  });
  void importStudies(program, await program.intake.walk(disc));
  await reached;

  const { api, sync, program: later } = await openDatabaseRig(root);
  await sync();
  expect(await api.db.list()).toMatchObject([{ count: 100, partialFiles: true }]);
  expect(await api.db.open('1.2')).toMatchObject({ missing: 50, cutOff: false });
  // Others are none of them, and a whole copy of something else doesn't make up for them.
  await api.db.importDrop([other]);
  // Nine images of the same study have just been copied, but from the series 1.2.7. Counting files
  // alone would bring the number down to 41.
  expect(await api.db.open('1.2')).toMatchObject({ missing: 50 });
  // The rest comes from the scanner but for one image, which the stick has.
  const inbox = join(root, 'inbox/1.2');
  mkdirSync(inbox, { recursive: true });
  const present = (await api.db.open('1.2')).files.map((file) => basename(file));
  // Copies are named by the UID of the image, and the image at index i has 1.2.1.(i + 1). A source
  // file whose name isn't among the copies is therefore one of the fifty that are lacking.
  const lacking = files.filter((_, i) => !present.includes(`1.2.1.${i + 1}.dcm`));
  // Leaves out the first of the fifty, so that 49 arrive and one stays missing. The names in the
  // inbox are plain numbers: images have to be recognised by their UIDs and not by their file
  // names.
  for (const [i, file] of lacking.slice(1).entries()) copyFileSync(file, join(inbox, `${i}.dcm`));
  await later.studies.indexFolder(inbox, 'received');
  expect(await api.db.open('1.2')).toMatchObject({ missing: 1 });
  await api.db.importDrop([lacking[0]!]);
  expect(await api.db.open('1.2')).toMatchObject({ missing: 0, cutOff: false });
  expect((await api.db.list())[0]!.partialFiles).toBeFalsy();
});

test('UIDs that would lead out of the database or hide there get harmless folders of their own', async () => {
  const { api, root, base } = await openDatabaseRig();
  const uids = ['.', '..', '.5', '../../x', 'derived', '1.2.840', 'a/b', 'a_b'];
  for (const [i, uid] of uids.entries())
    await writeStudy(join(root, 'disc', String(i)), {
      uid: '1.2',
      series,
      tags: { StudyInstanceUID: uid, SeriesInstanceUID: uid, SOPInstanceUID: uid },
    });
  expect(await api.db.importDrop([join(root, 'disc')])).toMatchObject({ copied: 8, failed: 0 });
  // Takes off the sixteen hexadecimal digits that keep similar names apart. 'a/b' and 'a_b' both
  // read a_b after that, which is why it is expected twice. Dots at the start and slashes turn
  // into underscores, so '../../x' becomes ___.._x, while the dots in 1.2.840 stay.
  const folders = readdirSync(base).map((name) => name.replace(/-[0-9a-f]{16}$/, ''));
  expect(folders.sort()).toEqual(['1.2.840', '_', '_5', '__', '___.._x', 'derived_', 'a_b', 'a_b'].sort());
  // Only the folders are renamed; the list still knows each study by the UID it came with.
  expect((await api.db.list()).map(({ studyUid }) => studyUid).sort()).toEqual(uids.toSorted());
  for (const uid of uids) expect((await api.db.open(uid)).files).toHaveLength(1);
});

test('a file that can not be written is counted, and the others are copied', async () => {
  const { api, root, base } = await openDatabaseRig();
  for (const uid of ['1.2', '1.3']) await writeStudy(join(root, 'disc', uid), { uid, series });
  mkdirSync(base);
  // A file bears the name that the folder of study 1.2 needs, so the folder can't be made. The
  // study isn't named in the answer, as nothing of it was copied.
  writeFileSync(join(base, '1.2'), 'in the way');
  expect(await api.db.importDrop([join(root, 'disc')])).toEqual({ ...NONE, copied: 1, failed: 1, studies: ['1.3'] });
});

test('a corrected study is copied also when the clock was set back meanwhile', async () => {
  const { api, root, base } = await openDatabaseRig();
  for (const name of ['Ivanova', 'Ivanowa']) {
    const disc = join(root, name);
    await writeStudy(disc, { uid: '1.2', patient: { name, id: '7' }, series: [{ uid: '1.2.3', rows: 4 }] });
    expect(await api.db.importDrop([disc])).toMatchObject({ copied: 1 });
    // The copy is dated an hour ahead, as if the clock had been set back since. Judged by the time
    // of the files, the corrected image would look older than the copy and be skipped.
    const ahead = new Date(Date.now() + 3_600_000);
    utimesSync(join(base, '1.2/1.2.3/1.2.1.1.dcm'), ahead, ahead);
  }
  expect(await api.db.list()).toMatchObject([{ patientName: 'Ivanowa' }]);
});

test('a study that lacks an image is not shown as complete until the image is copied', async () => {
  const { api, root, base, program } = await openDatabaseRig();
  const disc = join(root, 'disc');
  for (const uid of ['1.2', '1.3', '1.4']) await writeStudy(join(disc, uid), { uid, series: [{ rows: 4, slices: 3 }] });
  const incomplete = async () =>
    (await api.db.list()).flatMap(({ studyUid, partialFiles }) => (partialFiles ? studyUid : [])).toSorted();

  // No image can take the place of a folder, one is gone with its stick by the time it would be read, and a series lies
  // in a folder that can't be read.
  const obstacle = join(base, '1.2/1.2.1/.1.2.1.2.dcm');
  mkdirSync(obstacle, { recursive: true });
  const { walk } = program.intake;
  // `closed` collects the folders that couldn't be read. The replacement reports one in 1.4, whose
  // three images are nevertheless found, and adds a path in 1.3 that leads nowhere. Calls for
  // other folders go through unchanged.
  program.intake.walk = async (folder, closed) => {
    if (folder !== disc) return walk(folder);
    closed!.push(join(disc, '1.4/2/'));
    return [...(await walk(folder)), join(disc, '1.3/1/gone')];
  };
  // Of nine images one meets the obstacle, which leaves 8. The three failures are that image, the
  // path that leads nowhere and the folder that couldn't be read.
  expect(await api.db.importDrop([disc])).toMatchObject({ copied: 8, failed: 3, notDicom: 0 });
  expect(await incomplete()).toEqual(['1.2', '1.3', '1.4']);

  rmSync(obstacle, { recursive: true });
  program.intake.walk = walk;
  // Only one image was really lacking. The other two studies get nothing new, but now everything
  // of theirs has been read, and that alone makes them complete.
  expect(await api.db.importDrop([disc])).toMatchObject({ copied: 1, failed: 0 });
  expect(await incomplete()).toEqual([]);
});

test('copies archives from fresh folders, one choice after another, and goes on after a bad one', async () => {
  const { api, root, platform } = await openDatabaseRig();
  const { files } = await writeStudy(join(root, 'disc'), { uid: '1.2', series: [{ rows: 4, slices: 12 }] });
  const zip = (name: string, edit?: typeof encrypted) =>
    writeZip(join(root, name), { 'a/1.dcm': 'no image', 'a/2.txt': 'text' }, edit);
  const steps: string[] = [];
  api.db.onProgress(({ done, total }) => steps.push(`${done}/${total}`));
  const errors: unknown[] = [];
  api.onZipProgress(({ error }) => error && errors.push(error));
  // Both imports are asked for at once, and the second has to wait for the first: otherwise their
  // steps would mingle in the one list that is checked below.
  const [first, second] = await Promise.all([
    api.db.importDrop([await zip('bad.zip', encrypted), dirname(files[0]!)]),
    api.db.importDrop([await zip('good.zip'), 'relative', await zip('good.zip'), 7 as never]),
  ]);
  // The locked archive is reported by name with the reason, and the folder chosen together with it
  // is copied all the same.
  expect(first).toMatchObject({
    copied: 12,
    archivesFailed: [{ name: 'bad.zip', error: expect.stringContaining('паролем') }],
  });
  // The archive is given twice but counted once: its two entries make notDicom 2, not 4. The
  // relative path and the number are passed over.
  expect(second).toEqual({ ...NONE, notDicom: 2, studies: [] });
  // Not every image is reported: of twelve, the first, the eleventh and the last are.
  expect(steps).toEqual(['0/12', '1/12', '11/12', '12/12', '0/2', '1/2', '2/2']);
  expect(errors).toHaveLength(1);
  // An archive inside another fails under its own name, with the same answer as when it was chosen
  // directly.
  const outer = await writeZip(join(root, 'outer.zip'), { 'bad.zip': readFileSync(join(root, 'bad.zip')) });
  expect(await api.db.importDrop([outer])).toMatchObject({ archivesFailed: first!.archivesFailed });
  // Whatever was unpacked is gone again, also after the archives that failed.
  expect(readdirSync(platform.paths.temp)).toEqual([]);
  // With no usable path at all the answer is null, unlike the zeros for an absolute path that
  // doesn't exist.
  expect(await api.db.importDrop(['relative'])).toBe(null);
});

test('copies what the doctor chooses, and a study from where it lies', async () => {
  const { api, root, platform, base } = await openDatabaseRig();
  const { files } = await writeStudy(join(root, 'disc'), { uid: '1.2', series });
  platform.answers.message.push(2);
  expect(await api.db.importPaths()).toBe(null);
  platform.answers.message.push(1);
  platform.answers.openFiles.push([join(root, 'disc', 'gone')]);
  expect(await api.db.importPaths()).toMatchObject({ copied: 0 });

  await api.expandPaths(files);
  await api.db.noteOpened({ studyUid: '1.2', files });
  const [before] = await api.db.list();
  // Given a UID, the import asks for no files and takes them from where the study was opened. The
  // study keeps its times of being added and opened and only changes its source.
  expect(await api.db.importPaths('1.2')).toMatchObject({ copied: 1 });
  expect(await api.db.list()).toMatchObject([{ source: 'import', added: before!.added, opened: before!.opened }]);
  // With the original gone, opening the study has to lead to the copy in the database.
  rmSync(join(root, 'disc'), { recursive: true });
  const [copy] = (await api.db.open('1.2')).files;
  expect(copy).toBe(join(base, '1.2', '1.2.1', `${basename(copy!)}`));
  expect(await api.db.importPaths({ media: 5 })).toBe(null);
  mkdirSync(join(root, 'disc'));
});

test('images whose over-long UIDs differ only at the end are all copied', async () => {
  const { api, root } = await openDatabaseRig();
  // DICOM allows a UID 64 characters, and these have 68 that differ only in the last. Names simply
  // cut to the allowed length would be the same, and two of the three images would pass for copied
  // already.
  for (const last of '012')
    await writeStudy(join(root, 'disc', last), { uid: '1.2', series, tags: { SOPInstanceUID: '1'.repeat(67) + last } });
  expect(await api.db.importDrop([join(root, 'disc')])).toMatchObject({ copied: 3, skipped: 0 });
  expect(await api.db.importDrop([join(root, 'disc')])).toMatchObject({ copied: 0, skipped: 3 });
});

test('a copy into a listed study that was interrupted shows as incomplete after the next start', async () => {
  const { api, root, base } = await openDatabaseRig();
  const { files } = await writeStudy(join(root, 'disc'), { uid: '1.2', series: [{ rows: 4, slices: 3 }] });
  await api.db.importDrop([files[0]!]);
  // Sets up by hand what an interruption leaves: the mark in the folder and a second image that
  // the index hasn't heard of. After the start the count of 2 shows that the image was found, and
  // the mark makes the study incomplete.
  writeFileSync(join(base, '1.2/.copying'), '');
  writeFileSync(join(base, '1.2/1.2.1/1.2.1.2.dcm'), readFileSync(files[1]!));
  const later = await openDatabaseRig(root);
  await later.sync();
  expect(await later.api.db.list()).toMatchObject([{ count: 2, partialFiles: true }]);
  await later.api.db.importDrop([join(root, 'disc')]);
  expect(await later.api.db.list()).toMatchObject([{ count: 3, partialFiles: false }]);
});

test('a description of thousands of letters reaches the window cut', async () => {
  const { api, root } = await openDatabaseRig();
  await writeStudy(join(root, 'disc'), { uid: '1.2', series: [{ rows: 4, description: 'W'.repeat(16_000) }] });
  await api.db.importDrop([join(root, 'disc')]);
  expect((await api.db.series('1.2'))![0]!.desc).toHaveLength(256);
});

test('two people whose discs bear the same UIDs have a study each, also after a restart', async () => {
  const first = await openDatabaseRig();
  const { root } = first;
  const people = ['Иванов', 'Петров'];
  const discs = people.map((_, i) => join(root, `disc${i}`));
  // The discs agree in the UIDs of study, series and images; only the patient differs. Going by
  // UIDs alone, the second disc would be skipped as already copied.
  for (const [i, name] of people.entries())
    await writeStudy(discs[i]!, {
      uid: '1.2',
      patient: { name, id: `P${i}` },
      series: [{ uid: '1.2.3', rows: 4, slices: 2, tags: ({ index }) => ({ SOPInstanceUID: `1.2.3.${index}` }) }],
    });
  for (const disc of discs) expect(await first.api.db.importDrop([disc])).toMatchObject({ copied: 2, skipped: 0 });
  // The second disc is recognised too, although its study is now kept under another UID.
  expect(await first.api.db.importDrop(discs)).toMatchObject({ copied: 0, skipped: 4 });
  const list = await first.api.db.list();
  // The one who came first keeps 1.2. The other gets a new UID under 2.25, the root that DICOM
  // provides for UIDs made from a UUID.
  expect(list).toMatchObject([
    { studyUid: '1.2', patientName: people[0], count: 2 },
    { studyUid: expect.stringMatching(/^2\.25\.\d+$/), patientName: people[1], count: 2 },
  ]);
  const { studyUid } = list[1]!;
  const shown = async ({ api, program }: typeof first) => {
    const headers = await program.studyFiles.readHeaders((await api.db.open(studyUid)).files);
    return headers.map((header) => [header.studyUid, header.patientId]);
  };
  // The headers that are read from the copies have to give the new UID as well, or the images
  // would lead back to the other patient's study.
  expect(await shown(first)).toEqual(Array(2).fill([studyUid, 'P1']));
  // The first one's notes stay under their UID, whoever is left.
  await first.api.db.remove('1.2');
  const next = await openDatabaseRig(root);
  expect(await shown(next)).toEqual(Array(2).fill([studyUid, 'P1']));
});

test('whether a patient was corrected or is somebody else the doctor tells; until then both are kept', async () => {
  const { api, root } = await openDatabaseRig();
  const copy = async (uid: string, name: string, birth: string) => {
    const disc = join(root, name);
    await writeStudy(disc, { uid, patient: { name, id: '7', birth }, series: [{ rows: 4, slices: 2 }] });
    await api.db.importDrop([disc]);
  };
  const names = async () => (await api.db.list()).map(({ patientName, count }) => `${patientName} ${count}`);
  for (const uid of ['1.2', '1.3']) {
    await copy(uid, `Ivanova${uid}`, '19700101');
    await copy(uid, `Petrova${uid}`, '19710101');
  }
  expect(await names()).toEqual(['Ivanova1.2 2', 'Petrova1.2 2', 'Ivanova1.3 2', 'Petrova1.3 2']);
  // There is one doubt for each UID, with the patient known before in `was` and the one who came
  // later in `now`.
  const [first, second] = await api.db.doubts();
  expect([first!.was.patientName, first!.now.patientName]).toEqual(['Ivanova1.2', 'Petrova1.2']);

  // With another picture under the same UIDs it is surely somebody else, and nobody is asked.
  const patient = { name: 'Kim', id: '7', birth: '19990101' };
  await writeStudy(join(root, 'other'), { uid: '1.4', patient, series: [{ rows: 32, phantom: 90 }] });
  await copy('1.4', 'Ivanova1.4', '19700101');
  await api.db.importDrop([join(root, 'other')]);
  // The list has grown from four studies to six, while the doubts are still the two from before.
  // Both new studies are removed again so that the names below stay simple.
  expect([(await api.db.doubts()).length, (await names()).length]).toEqual([2, 6]);
  for (const { studyUid, patientName } of await api.db.list())
    if (/Kim|1\.4/.test(patientName)) await api.db.remove(studyUid);

  // True says that the patient was corrected: the two studies become one under the later name.
  // False keeps both. Either way the question is settled, and four studies become three.
  await api.db.settleDoubt(first!.studyUid, true);
  await api.db.settleDoubt(second!.studyUid, false);
  expect(await names()).toEqual(['Petrova1.2 2', 'Ivanova1.3 2', 'Petrova1.3 2']);
  const later = await openDatabaseRig(root);
  await later.sync();
  expect([await later.api.db.doubts(), (await later.api.db.list()).length]).toEqual([[], 3]);
  // The correction has to reach the headers read from the files, not just the list.
  const headers = await later.program.studyFiles.readHeaders((await later.api.db.open('1.2')).files);
  expect(headers.map(({ patientName }) => patientName)).toEqual(['Petrova1.2', 'Petrova1.2']);
  // Whatever comes later with the new name belongs to the study.
  await copy('1.2', 'Petrova1.2', '19710101');
  expect(await names()).toHaveLength(3);
});

test('a study that is open or that the doctor has worked on is joined with no other, whenever he answers', async () => {
  const { api, root, program } = await openDatabaseRig();
  for (const name of ['Unknown', 'Ivanova']) {
    await writeStudy(join(root, name), { uid: '1.2', patient: { name, id: name }, series });
    await api.db.importDrop([join(root, name)]);
  }
  const [{ studyUid }] = (await api.db.doubts()) as [PatientDoubt];
  const viewer = program.windows.createViewer() as FakeWindow;
  const shown = openFakePage(viewer).api.viewer;
  await shown.report([studyUid]);
  // While a viewer shows the study, the answer is refused and the doubt remains, so the same
  // question can be put again further down.
  expect(await api.db.settleDoubt(studyUid, true)).toBe('open');
  const note = (text: string) => api.notes.save(studyUid, { partial: true, measures: {}, note: text, updated: 1 });
  await note('очаг');
  await shown.report([]);
  expect(await api.db.settleDoubt(studyUid, true)).toBe('worked on');
  expect((await api.db.list()).map(({ summary }) => summary?.note)).toEqual([undefined, 'очаг']);
  // Emptying the note takes the work back, and nothing stands in the way of joining any more.
  await note('');
  expect([await api.db.settleDoubt(studyUid, true), (await api.db.list()).length]).toEqual(['settled', 1]);
});

test('copying that was stopped leaves whole studies and nothing of the others', async () => {
  const { api, root, base, program } = await openDatabaseRig();
  for (const uid of ['1.2', '1.3', '1.4'])
    await writeStudy(join(root, 'disc', uid), { uid, series: [{ rows: 4, slices: 80 }] });
  await writeStudy(join(root, 'before'), { uid: '1.3', series: [{ uid: '1.3.9', rows: 4, slices: 2 }] });
  await api.db.importDrop([join(root, 'before')]);
  const { copy } = program.studyFiles;
  // The stop comes before the first call copies anything, yet that call is still carried out: 80
  // images of 1.2 and 20 of 1.3. Only the 80 are counted, because the 20 have to be taken away
  // again.
  program.studyFiles.copy = async (...args) => {
    // The first hundred holds one study and the beginning of the next.
    await api.db.stopImport();
    return copy(...args);
  };
  expect(await api.db.importDrop([join(root, 'disc')])).toMatchObject({ copied: 80, stopped: true });
  // 1.3 keeps the two images it had before the import: undoing the unfinished part must not touch
  // them. 1.4 was never begun and has no folder.
  expect((await api.db.list()).map(({ studyUid, count }) => [studyUid, count]).sort()).toEqual([
    ['1.2', 80],
    ['1.3', 2],
  ]);
  expect(readdirSync(base).sort()).toEqual(['1.2', '1.3']);
  program.studyFiles.copy = copy;
  // Of 240 images the 80 of 1.2 are there already; all of 1.3 and 1.4 come anew.
  expect(await api.db.importDrop([join(root, 'disc')])).toMatchObject({ copied: 160, skipped: 80 });
});
