/*
 * Drives the study list through the calls a page makes and compares the answers with real files in
 * temporary folders. Studies are written to a disc or stick, or straight into the inbox, and get
 * into the index by a drop, by being opened, by `indexFolder` or by `sync`. Within a test the
 * steps build on one another, since entries and folders stay from one to the next. A second rig on
 * the same `root` acts as the next start of the program: what it knows comes from the stored index
 * or from the folders.
 */
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { openDatabaseRig } from '../../../test/databaseRig.ts';
import { openProgramRig } from '../../../test/programRig.ts';
import { writeStudy } from '../../../test/studies/study.ts';
import { listedStudy } from '../list/listedStudy.ts';

/**
 * One series with `count` images; spreading two calls into one array gives a study of two series.
 */
const slices = (count: number) => [{ rows: 4, slices: count }];

test('reads texts as the pages do, and keeps what the study was first known by', async () => {
  const { api, program, inbox } = await openDatabaseRig();
  const { studies } = program;
  const cyrillic = { SpecificCharacterSet: 'ISO_IR 144', AccessionNumber: 'Щ-7' };
  const issuer = { IssuerOfPatientIDQualifiersSequence: [{ UniversalEntityID: '1.9' }] };
  const folder = join(inbox, '1.2');
  await writeStudy(folder, {
    uid: '1.2',
    patient: { name: 'Иванов^Иван^^', id: 'ИД 5', birth: '19650312', sex: 'M' },
    description: 'Колено',
    tags: cyrillic,
    series: [{ rows: 4, description: 'Т2', number: 7 }],
  });
  // The series stands behind more than the first part of the file; the second file tells who gave out the ID.
  await writeStudy(join(folder, 'more'), {
    uid: '1.2',
    patient: { name: 'Other', id: 'ИД 5', birth: '19650312' },
    tags: { ...cyrillic, '00091010': { vr: 'OB', value: new Uint8Array(300_000) }, ...issuer },
    series: [{ rows: 4, uid: '1.2.9', modality: 'CT' }],
  });
  // The index has no such study yet, so `setTransfer` puts this aside; it has to turn up in the
  // entry that the indexing makes.
  studies.setTransfer('1.2', { expected: 3, got: 2, from: 'PACS', nodeId: 'n1', at: 5 });
  await studies.indexFolder(folder, 'pacs');
  // Indexing the same folder again must neither add a second entry nor count the two images twice.
  await studies.indexFolder(folder, 'pacs');
  const [study, ...others] = await api.db.list();
  expect(others).toEqual([]);
  // Either name passes, as the test doesn't settle which file is met first. The other fields are
  // gathered from both files: the accession number, the authority that only the second one tells,
  // and one image in each series.
  expect(study).toMatchObject({
    patientName: expect.stringMatching(/^(Иванов Иван|Other)$/),
    patientId: 'ИД 5',
    accession: 'Щ-7',
    authority: '1.9',
    source: 'pacs',
    count: 2,
    transfer: { got: 2 },
    series: { '1.2.1': { number: 7, desc: 'Т2', modality: 'MR', count: 1 }, '1.2.9': { modality: 'CT', count: 1 } },
  });
});

test('a study opened from disk is listed while its files can be reached, and follows them', async () => {
  const { api, root, program } = await openDatabaseRig();
  const stick = join(root, 'stick');
  const { files } = await writeStudy(stick, { uid: '1.2', series: [...slices(2), ...slices(1)] });
  const note = async (...opened: string[]) => {
    program.files.allow(opened);
    await api.db.noteOpened({ studyUid: '1.2', files: opened });
    return (await api.db.list())[0];
  };
  // The files weren't allowed yet, so a page that merely names them gets nothing into the list.
  await api.db.noteOpened({ studyUid: '1.2', files });
  expect(await api.db.list()).toEqual([]);
  expect(await note(...files.slice(0, 2))).toMatchObject({ source: 'recent', count: 2, partialFiles: false });
  // Opening the third file alone adds to the two known ones, 2 + 1, instead of replacing them.
  expect(await note(files[2]!)).toMatchObject({ count: 3 });
  // Pages see the entry but must not learn where on the disk the study lies.
  expect(JSON.stringify(await api.db.list())).not.toContain(stick);

  // Only the folder of the third image is renamed: the other two still open, and the entry keeps
  // its count of 3 but is marked as partial.
  renameSync(dirname(files[2]!), join(stick, 'away'));
  expect(await api.db.open('1.2')).toMatchObject({ files: files.slice(0, 2), missing: 1, cutOff: false });
  expect(await api.db.list()).toMatchObject([{ count: 3, partialFiles: true }]);
  // Now none of the three paths leads to a file, and the study drops out of the list until it is
  // opened from its new place.
  renameSync(stick, join(root, 'copy'));
  expect(await api.db.list()).toEqual([]);
  // Two renames have to be followed: `stick` became `copy`, and inside it the folder `2` became
  // `away`. The dot in the lookbehind matches the path separator, whichever it is.
  const moved = files.map((file) => file.replace(stick, join(root, 'copy')).replace(/(?<=copy.)2/, 'away'));
  expect(await note(...moved)).toMatchObject({ count: 3, partialFiles: false });
  expect((await api.db.open('1.2')).files).toEqual(moved);
  // The study has no folder of the program's own, so nothing goes to the Trash and the doctor's
  // files stay where they are.
  expect(await api.db.remove('1.2')).toEqual({ ok: true, trashed: false });
  expect([await api.db.list(), existsSync(moved[0]!)]).toEqual([[], true]);
});

test('a study is all that was copied, received and opened of it, one file for each image', async () => {
  const { api, root, base, inbox, program } = await openDatabaseRig();
  const { files } = await writeStudy(join(root, 'disc'), { uid: '1.2', series: slices(10) });
  const names = async () =>
    (await api.db.open('1.2')).files.map((file) => basename(file).replace(/^0+|\.dcm$/g, '')).sort();
  const received = join(inbox, '1.2', '1.2.1');
  mkdirSync(received, { recursive: true });

  // Images 1 to 4 from a folder, 3 to 6 from a disc into the database, 6 to 9 over the network.
  program.files.allow(files);
  await api.db.noteOpened({ studyUid: '1.2', files: files.slice(0, 4) });
  await api.db.importDrop(files.slice(2, 6));
  // The indexes count from 0, so 5 to 8 are images 6 to 9.
  for (const i of [5, 6, 7, 8]) cpSync(files[i]!, join(received, `1.2.1.${i + 1}.dcm`));
  await program.studies.indexFolder(join(inbox, '1.2'), 'received');
  // Three times four files make 12, less images 3, 4 and 6, which came twice: 9.
  expect(await api.db.list()).toMatchObject([{ source: 'import', count: 9, folder: join(base, '1.2') }]);
  // Only images 1 and 2 still come from the disc; where there is a file in the program's own
  // folders, that one is preferred.
  const all = ['1', '2', '1.2.1.3', '1.2.1.4', '1.2.1.5', '1.2.1.6', '1.2.1.7', '1.2.1.8', '1.2.1.9'];
  expect(await names()).toEqual(all.toSorted());
  expect(JSON.stringify(await api.db.list())).not.toContain(join(root, 'disc'));

  // The next start knows it all, too, and the folder that the study was opened from may be gone by then.
  const later = await openDatabaseRig(root);
  expect([await later.sync(), (await later.api.db.open('1.2')).files.length]).toEqual([0, 9]);
  // Images 1 and 2 had no copy elsewhere, hence the two that are missing.
  renameSync(join(root, 'disc'), join(root, 'away'));
  expect(await later.api.db.open('1.2')).toMatchObject({ missing: 2, cutOff: false });
  // More arrives: what can't be read now is still remembered.
  cpSync(join(root, 'away', '1', basename(files[9]!)), join(received, '1.2.1.10.dcm'));
  await later.program.studies.indexFolder(join(inbox, '1.2'), 'received');
  // Nine and the new one make 10, so the two images that can't be reached now were not dropped
  // when the folder was indexed again.
  expect(await later.api.db.list()).toMatchObject([{ source: 'received', count: 10 }]);
  rmSync(join(inbox, '1.2'), { recursive: true });
  expect(await later.api.db.list()).toHaveLength(1);
  // What is left are the four copied images, 3 to 6; of the ten known ones, 1, 2 and 7 to 10 are
  // missing.
  expect(await later.api.db.open('1.2')).toMatchObject({ missing: 6 });
});

test('of two copies of an image the whole one is opened', async () => {
  const { api, root, inbox, program } = await openDatabaseRig();
  const { files } = await writeStudy(join(root, 'disc'), { uid: '1.2', series: [{ rows: 64 }] });
  const received = join(inbox, '1.2', '1.2.1', '1.2.1.1.dcm');
  mkdirSync(dirname(received), { recursive: true });
  // Cut off after 3000 bytes and indexed before the whole file arrives. The list of lengths at the
  // end has one member, so the two copies count as one image, and it is the complete one that
  // opens.
  writeFileSync(received, readFileSync(files[0]!).subarray(0, 3000));
  await program.studies.indexFolder(join(inbox, '1.2'), 'received');
  await api.db.importDrop(files);
  const { files: opened } = await api.db.open('1.2');
  expect(opened.map((file) => readFileSync(file).length)).toEqual([readFileSync(files[0]!).length]);
});

test('a copied study whose folder is gone is known anew from where it is opened', async () => {
  const { api, root, base } = await openDatabaseRig();
  const { files } = await writeStudy(join(root, 'disc'), { uid: '1.2', series: slices(2) });
  await api.db.importDrop([join(root, 'disc')]);
  // The entry still names a folder that no longer exists. Opening the study from the disc must
  // replace that, which shows in `folder: null` and in the source.
  rmSync(base, { recursive: true });
  await api.expandPaths(files);
  await api.db.noteOpened({ studyUid: '1.2', files });
  expect(await api.db.list()).toMatchObject([{ source: 'recent', count: 2, folder: null }]);
  expect((await api.db.open('1.2')).files).toEqual(files);
});

test('a study that was corrected where it lies is listed with the new data once it is opened again', async () => {
  const { api, root } = await openDatabaseRig();
  // The second round writes over the same files with another name. ID and birth stay, so one of
  // three fields differs, which by the rule of `isAnother` (1 × 2 < 3) makes nobody another
  // person: one entry, with the new name.
  for (const name of ['Ivanova', 'Petrova']) {
    const patient = { name, id: '7', birth: '19700101' };
    const { files } = await writeStudy(join(root, 'disc'), { uid: '1.2', patient, series: slices(2) });
    // Nothing else in this test allows the files, so it is this call that lets `noteOpened` list
    // them.
    await api.expandPaths(files);
    await api.db.noteOpened({ studyUid: '1.2', files });
    expect(await api.db.list()).toMatchObject([{ patientName: name, count: 2 }]);
  }
});

test('computed series lie in the study’s folder, or come back with a study that has none', async () => {
  const { api, root, base, program } = await openDatabaseRig();
  const { studies } = program;
  const { files } = await writeStudy(join(root, 'disc'), { uid: '1.2', series: slices(1) });
  await api.expandPaths(files);
  await api.db.noteOpened({ studyUid: '1.2', files });
  // A study opened where it lies has no folder in the database, so its computed series get a place
  // under `derived`. Once it is copied, the last line expects them in its own folder.
  const derived = studies.derivedFolder('1.2');
  expect(derived).toBe(join(base, 'derived', '1.2'));
  await writeStudy(derived, { uid: '1.2', series: [{ rows: 4, uid: '1.2.8', slices: 2 }] });
  // One opened image and two computed ones make 3, and adding computed series doesn't change where
  // the study is said to come from.
  expect(await studies.addDerived('1.2', derived)).toMatchObject([{ count: 3, source: 'recent' }]);
  expect((await api.db.open('1.2')).files).toHaveLength(3);

  // Removing the study leaves the computed files in place, for they can be added again right
  // after.
  await api.db.remove('1.2');
  // Not in the index: the computed series alone are listed until the study itself is opened.
  await studies.addDerived('1.2', derived);
  expect(await api.db.list()).toMatchObject([{ count: 2 }]);
  await api.db.noteOpened({ studyUid: '1.2', files });
  // The two computed images must not stand in the way of the study itself: its one image joins
  // them, 2 + 1, and the source is that of the opened study.
  expect(await api.db.list()).toMatchObject([{ count: 3, source: 'recent' }]);

  await api.db.importPaths('1.2');
  expect(studies.derivedFolder('1.2')).toBe(join(base, '1.2'));
});

test('images that somebody else writes into a study’s folder count as soon as the doctor looks at it', async () => {
  const { api, inbox, sync } = await openDatabaseRig();
  const folder = join(inbox, '1.2');
  await writeStudy(folder, { uid: '1.2', series: slices(2) });
  await sync();
  // Written after `sync`, so the index still says 2 images when the study is opened.
  await writeStudy(folder, { uid: '1.2', series: [...slices(5), ...slices(3)] });
  expect((await api.db.open('1.2')).files).toHaveLength(8);
  const counts = async () => (await api.db.list()).map(({ count, series }) => [count, Object.keys(series).length]);
  // `open` answers from the folder at once, while the list follows a little later; hence the
  // waiting. It ends with 5 + 3 images in two series.
  await vi.waitFor(async () => expect(await counts()).toEqual([[8, 2]]));
});

test('whatever else lies on the disk that was chosen as the inbox is neither listed nor deleted', async () => {
  const { api, root, inbox, sync, program } = await openDatabaseRig();
  await writeStudy(join(inbox, '1.2'), { uid: '1.2', series: slices(1) });
  const work = join(inbox, 'Диссертация');
  await writeStudy(join(work, 'снимки'), { uid: '1.3', series: slices(1) });
  // The inbox folder named after its study is listed; the doctor's own folder, with a study deeper
  // inside it, is passed over.
  await sync();
  expect(await api.db.list()).toMatchObject([{ studyUid: '1.2', folder: join(inbox, '1.2') }]);
  // Earlier versions listed it.
  await program.studies.indexFolder(work, 'received');
  // The entry now points at the doctor's own folder. Deleting has to fail rather than move that
  // folder to the Trash; the last line checks that it is still there.
  expect(await api.db.remove('1.3')).toMatchObject({ ok: false });
  expect(await api.db.remove('1.2')).toMatchObject({ ok: true });
  // A file may give any word as the study's UID.
  await writeStudy(join(root, 'disc'), { uid: 'Photos', series: slices(1) });
  // This folder only happens to bear the same name as the study. The copy made by the drop may be
  // deleted, this one may not.
  mkdirSync(join(inbox, 'Photos'));
  expect(await api.db.importDrop([join(root, 'disc')])).toMatchObject({ copied: 1, studies: ['Photos'] });
  expect(await api.db.remove('Photos')).toMatchObject({ ok: true });
  expect(readdirSync(inbox).sort()).toEqual(['Photos', 'Диссертация']);
});

test('deletes only folders of its own, and none that another study shares', async () => {
  const { api, root, base, inbox, program, platform } = await openDatabaseRig();
  const { studies } = program;
  // One folder for each case: in the database, outside all places of the program, in an inbox that
  // is no longer the current one, and one that holds two studies.
  const folders = {
    copied: join(base, '1.1'),
    elsewhere: join(root, 'elsewhere', '1.2'),
    earlierInbox: join(root, 'earlier', '1.3'),
    shared: join(base, 'shared'),
  };
  await writeStudy(folders.copied, { uid: '1.1', series: slices(1) });
  await writeStudy(folders.elsewhere, { uid: '1.2', series: slices(1) });
  await writeStudy(folders.earlierInbox, { uid: '1.3', series: slices(1) });
  for (const uid of ['1.4', '1.5']) await writeStudy(join(folders.shared, uid), { uid, series: slices(1) });
  // `shared` is indexed as a whole, so the entries of 1.4 and 1.5 both name the same folder.
  for (const folder of [folders.copied, folders.elsewhere, folders.shared]) await studies.indexFolder(folder, 'import');
  await studies.indexFolder(folders.earlierInbox, 'received');
  mkdirSync(inbox, { recursive: true });

  // Refused because of the place, although it was indexed as imported; the study stays listed, as
  // the end of the test shows.
  expect(await api.db.remove('1.2')).toEqual({
    ok: false,
    error: 'Не удалось переместить в Корзину: папка вне базы',
  });
  // While 1.5 still names the folder, 1.4 merely leaves the list. With the next removal nobody
  // shares the folder any more, and it goes to the Trash.
  expect(await api.db.remove('1.4')).toEqual({ ok: true, trashed: false });
  expect(await api.db.remove('1.5')).toEqual({ ok: true, trashed: true });
  platform.hasTrash = false;
  // A failing Trash must leave the entry untouched, or the second attempt below would find no
  // study to delete.
  expect(await api.db.remove('1.1')).toEqual({ ok: false, error: 'Не удалось переместить в Корзину: no trash' });
  platform.hasTrash = true;
  expect(await api.db.remove('1.1')).toEqual({ ok: true, trashed: true });
  expect(await api.db.remove('1.3')).toEqual({ ok: true, trashed: true });
  // An unknown study gives no error text, unlike a removal that was tried and failed.
  expect(await api.db.remove('1.3')).toEqual({ ok: false });
  expect((await api.db.list()).map(({ studyUid }) => studyUid)).toEqual(['1.2']);
  expect([existsSync(folders.elsewhere), existsSync(folders.shared)]).toEqual([true, false]);
});

test('a study that was both received and copied is deleted with both, and does not come back', async () => {
  const { api, base, inbox, program, sync } = await openDatabaseRig();
  await writeStudy(join(inbox, '1.2'), { uid: '1.2', series: slices(2) });
  await program.studies.indexFolder(join(inbox, '1.2'), 'received');
  // The drop copies the received files into the database, so the entry has two folders from here
  // on, and the removal must take both.
  expect(await api.db.importDrop([join(inbox, '1.2')])).toMatchObject({ copied: 2, studies: ['1.2'] });
  expect(await api.db.list()).toMatchObject([{ source: 'received' }]);
  expect(await api.db.remove('1.2')).toEqual({ ok: true, trashed: true });
  // `sync` finds 0 studies: a folder left behind in either place would have brought the study
  // back.
  expect([existsSync(join(base, '1.2')), existsSync(join(inbox, '1.2')), await sync()]).toEqual([false, false, 0]);
});

test('a study that comes back from the Trash is listed when the doctor returns to the list', async () => {
  const { api, program, base, root, sync } = await openDatabaseRig();
  await writeStudy(join(root, 'disc'), { uid: '1.2', series: slices(2) });
  // Coming back to the window does nothing as long as `isSynced` is false, so this has to run
  // before the focus below.
  await sync();
  await api.db.importDrop([join(root, 'disc')]);
  // A copy taken beforehand plays the part of the Trash, as the removal takes the folder itself
  // away.
  cpSync(join(base, '1.2'), join(root, 'trash'), { recursive: true });
  await api.db.remove('1.2');
  expect(await api.db.list()).toEqual([]);

  renameSync(join(root, 'trash'), join(base, '1.2'));
  program.windows.showDatabase();
  // The focus of the database window starts the search for returned studies. Nothing waits for
  // that search, so the list is polled.
  program.windows.database!.focus();
  await expect.poll(() => api.db.list()).toMatchObject([{ studyUid: '1.2', count: 2 }]);
});

test('studies whose disk is away are listed again, and whole, when the doctor returns with it', async () => {
  const { api, platform, program, base, root, sync } = await openDatabaseRig();
  await writeStudy(join(root, 'disc'), { uid: '1.2', series: slices(2) });
  await sync();
  await api.db.importDrop([join(root, 'disc')]);
  const changed = vi.fn();
  api.db.onChanged(changed);
  program.windows.showDatabase();
  const goBack = async () => {
    changed.mockClear();
    // Once: a look that still ran would meet the next change before its time.
    platform.setFocus(null);
    program.windows.database!.focus();
    // The first look is announced, too: it compares with a count that starts at 0, and one study
    // is listed.
    await vi.waitFor(() => expect(changed).toHaveBeenCalled());
    // Asking with 0 matches no earlier answer, so the page is told the list from the beginning and
    // not just what changed.
    return api.db.news(0);
  };
  expect(await goBack()).not.toHaveProperty('away');
  renameSync(base, `${base}-away`);
  changed.mockClear();
  // The failed opening must announce a change by itself, before the window gets the focus again.
  expect(await api.db.open('1.2')).toMatchObject({ files: [], missing: 2 });
  expect(changed).toHaveBeenCalled();
  // The list is empty, yet the program has studies of its own; `away` lets the page tell this from
  // a database without studies.
  expect(await goBack()).toMatchObject({ changed: [], away: true });
  renameSync(`${base}-away`, base);
  expect((await goBack()).changed[0]).not.toHaveProperty('absent');
});

test.each(['Ð¡Ð¾ÐºÐ¾Ð»Ð¾Ð²Ð° Ð’ÐµÑ€Ð°', 'Ñîêîëîâà Âåðà', '�������� ����'])(
  'a study that is listed as «%s» since its name was misread stays the same, and gets its name',
  async (listed) => {
    const first = await openDatabaseRig();
    const disc = join(first.root, 'disc');
    await writeStudy(disc, { uid: '1.2', patient: { name: 'Соколова^Вера', id: '7', birth: '' }, series: slices(2) });
    await first.api.db.importDrop([disc]);
    // Puts the misread name into the stored index between two starts, as if it had been saved that
    // way.
    writeFileSync(first.indexFile, readFileSync(first.indexFile, 'utf8').replace('Соколова Вера', listed));
    const { api, program, sync } = await openDatabaseRig(first.root);
    const headers = await program.studyFiles.readHeaders((await api.db.open('1.2')).files);
    // A badly read name doesn't count, which leaves the ID, and that agrees. If the name did
    // count, one of two known fields would differ (1 × 2 ≥ 2) and the images would get other UIDs.
    expect(headers.map(({ studyUid }) => studyUid)).toEqual(['1.2', '1.2']);
    await sync();
    expect(await api.db.list()).toMatchObject([{ studyUid: '1.2', patientName: 'Соколова Вера', source: 'import' }]);
  },
);

test('a damaged index is kept and made anew', async () => {
  const first = await openDatabaseRig();
  const { root, indexFile } = first;
  await writeStudy(join(root, 'disc'), { uid: '1.2', series: slices(1) });
  await first.api.db.importDrop([join(root, 'disc')]);
  const text = readFileSync(indexFile, 'utf8');
  expect(JSON.parse(text)).toMatchObject({ version: 1, studies: [{ studyUid: '1.2' }] });
  // Without its last nine characters the text is no longer valid JSON.
  writeFileSync(indexFile, text.slice(0, -9));

  const second = await openDatabaseRig(root);
  expect(await second.api.db.list()).toEqual([]);
  // The list starts empty, and `sync` finds the one copied study again by its folder.
  expect(await second.sync()).toBe(1);
  const kept = readdirSync(dirname(indexFile)).filter((name) => name.startsWith('database.json.damaged'));
  // The damaged text is kept beside the index, unchanged to the last character.
  expect(kept.map((name) => readFileSync(join(dirname(indexFile), name), 'utf8'))).toEqual([text.slice(0, -9)]);

  // Where the index can't be written, a deleted study without files of its own stays in the list.
  rmSync(indexFile);
  // A folder with something in it stands where the index belongs, so no file can be written there.
  mkdirSync(join(indexFile, 'x'), { recursive: true });
  cpSync(join(second.base, '1.2'), join(root, 'kept'), { recursive: true });
  // With its folder gone nothing can go to the Trash. That leads `removeStudy` to the branch that
  // puts the entry back; after a move to the Trash it would report something else and leave the
  // study out.
  rmSync(join(second.base, '1.2'), { recursive: true });
  expect(await second.api.db.remove('1.2')).toMatchObject({
    ok: false,
    error: expect.stringMatching(/^Не удалось сохранить список: /),
  });
  // The study is listed again once its folder is back, without another `sync`: its entry had
  // stayed in the index.
  renameSync(join(root, 'kept'), join(second.base, '1.2'));
  expect(await second.api.db.list()).toHaveLength(1);
});

test('one entry with fields of another kind spoils neither the list nor the others', async () => {
  const { root, indexFile, api } = await openDatabaseRig();
  await writeStudy(join(root, 'disc'), { uid: '1.2', series: slices(1) });
  await api.db.importDrop([join(root, 'disc')]);
  const index = JSON.parse(readFileSync(indexFile, 'utf8'));
  const odd = { studyUid: '1.3', patientName: 5, count: '<b>', series: { 1: null }, folder: 7, summary: 'x' };
  const files = [null, join(root, 'disc/1/0001.dcm')];
  // The `null` entry is dropped. The odd one stays with its unusable fields emptied, and is listed
  // because the second of its `files` exists.
  writeFileSync(indexFile, JSON.stringify({ ...index, studies: [null, { ...odd, files }, ...index.studies] }));

  const list = await (await openDatabaseRig(root)).api.db.list();
  expect(list).toMatchObject([
    { studyUid: '1.3', patientName: '', count: 0, series: {} },
    { studyUid: '1.2', count: 1 },
  ]);
});

test('a study that is opened before the index was read does not replace it', async () => {
  const { api, root, base } = await openDatabaseRig();
  await writeStudy(join(root, 'disc'), { uid: '1.2', series: slices(1) });
  await api.db.importDrop([join(root, 'disc')]);

  const next = openProgramRig({ root });
  const { files } = await writeStudy(join(root, 'stick'), { uid: '1.3', series: slices(1) });
  next.program.files.allow(files);
  // Not awaited, since it can't finish before `init` has read the index; awaiting it here would
  // block the test.
  const noted = next.api.db.noteOpened({ studyUid: '1.3', files });
  const listed = next.api.db.list();
  await next.program.studies.init(next.platform.paths.userData, base);
  await noted;
  // This list was asked for before the index was read and still answers with the stored study. The
  // two entries afterwards show that the early opening was added and replaced nothing.
  expect(await listed).toMatchObject([{ studyUid: '1.2' }]);
  expect(await next.api.db.list()).toHaveLength(2);
});

test('gives the series of a study in order without counting as opening it', async () => {
  const { api, root } = await openDatabaseRig();
  // The order of writing is wrong on purpose: series 5 comes before series 2, and the instance
  // numbers run 3, 2, 1.
  await writeStudy(join(root, 'disc'), {
    uid: '1.2',
    series: [
      { rows: 4, number: 5, description: 'DWI', slices: 3, tags: ({ index }) => ({ InstanceNumber: 3 - index }) },
      { rows: 4, number: 2 },
    ],
  });
  await api.db.importDrop([join(root, 'disc')]);
  const series = await api.db.series('1.2');
  expect(series.map(({ number, files }) => [number, files.length])).toEqual([
    [2, 1],
    [5, 3],
  ]);
  expect(series[1]).toMatchObject({ uid: '1.2.1', desc: 'DWI' });
  // Sorted by instance number, the file written last comes first.
  expect(series[1]!.files.map((file) => file.slice(-7))).toEqual(['1.3.dcm', '1.2.dcm', '1.1.dcm']);
  // A page may read these files although the study was never opened, and `opened` still stays 0
  // until `open` is called.
  expect((await api.readFile(series[0]!.files[0]!)).length).toBeGreaterThan(0);
  expect(await api.db.list()).toMatchObject([{ opened: 0 }]);
  await api.db.open('1.2');
  expect((await api.db.list())[0]!.opened).toBeGreaterThan(0);
});

test('documents of a study are kept with it, and are no pictures', async () => {
  const { api, root } = await openDatabaseRig();
  // Without rows and columns the file holds no picture, whatever its modality.
  const document = (modality: string) => ({ tags: { Modality: modality, Rows: undefined, Columns: undefined } });
  await writeStudy(join(root, 'disc'), { uid: '1.2', series: [document('SR'), ...slices(3), document('PR')] });
  await api.db.importDrop([join(root, 'disc')]);
  const [entry] = await api.db.list();
  // Images and series are counted by pictures alone, 3 in 1, while `mods` names the documents,
  // too.
  expect(listedStudy(entry!)).toMatchObject({ count: 3, nseries: 1, mods: 'MR, SR, PR', pictured: ['MR'] });
  expect((await api.db.series('1.2')).map(({ files }) => files.length)).toEqual([3]);
  // Opening gives everything, 3 pictures and 2 documents.
  expect(await api.db.open('1.2')).toMatchObject({ files: { length: 5 }, missing: 0 });
});

test('who shows the list hears only what is new, also of notes', async () => {
  const { api, root } = await openDatabaseRig();
  for (const uid of ['1.2', '1.3']) await writeStudy(join(root, 'disc', uid), { uid, series: slices(1) });
  await api.db.importDrop([join(root, 'disc')]);
  const first = await api.db.news(0);
  expect(first).toMatchObject({ changed: [{}, {}], uids: [expect.any(String), expect.any(String)], more: false });
  // Listens before the note is saved, or the announcement could be missed.
  const changed = new Promise<void>((resolve) => api.db.onChanged(resolve));
  await api.notes.save('1.3', { partial: true, note: 'Контроль', measures: {}, updated: 1 });
  await changed;
  const second = await api.db.news(first.answer);
  // Compared exactly, so `uids` must be absent: a note changes an entry but not the order of the
  // list.
  expect(second).toEqual({
    answer: expect.any(Number),
    changed: [expect.objectContaining({ studyUid: '1.3', summary: { note: 'Контроль', keys: 0, measures: 0 } })],
    more: false,
  });
  // This answer gets a number of its own. The next call names the one before it, as a page would
  // that never received this answer, and therefore hears of both studies again.
  expect(await api.db.news(second.answer)).toMatchObject({ changed: [] });
  // An answer that never came is made up for.
  expect((await api.db.news(second.answer)).changed).toHaveLength(2);
  // The notes outlive the study, and it finds them when it comes back.
  await api.db.remove('1.3');
  expect((await api.db.news(0)).uids).toEqual(['1.2']);
  await api.db.importDrop([join(root, 'disc')]);
  // `take` starts bringing back the notes without waiting for them, so the summary may appear a
  // little after the study.
  await expect.poll(() => api.db.list()).toMatchObject([{}, { studyUid: '1.3', summary: { note: 'Контроль' } }]);
});
