/*
 * Saves computed series through the API of a fake page, as a viewer does, and reads the written
 * DICOM files back from the disc. Each test begins with `setUp`, which writes a study, allows its
 * files, notes it as opened and reports it from a viewer. The builders it returns give valid
 * records, so a test names just what it changes. Besides the answer of a save, the tests look at
 * the study's folder for computed series, since a hidden or leftover folder there shows whether a
 * save is unfinished, complete or undone.
 */
import { randomUUID } from 'node:crypto';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { openDatabaseRig } from '../../../../test/databaseRig.ts';
import { openFakePage } from '../../../../test/fakePage.ts';
import type { FakeWindow } from '../../../../test/fakePlatform.ts';
import { type StudyDescription, writeStudy } from '../../../../test/studies/study.ts';
import type { DerivedSeriesRecord, DerivedSliceRecord } from '../../../base/records/derived.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import { openDataSet } from '../../../dicom/file/dataSet.ts';
import { dicomText } from '../../../dicom/file/dicomText.ts';
import { items, text } from '../../../dicom/file/fields.ts';
import { imageHeaders } from '../../../dicom/main/imageHeaders.ts';

/**
 * Without arguments the study has one series of three slices with four rows; what a test passes
 * replaces these fields whole. The files have to be allowed before a save, because the writers
 * refuse a slice whose source is not.
 */
async function setUp(study: Partial<StudyDescription> = {}) {
  const rig = await openDatabaseRig();
  const { uid, files } = await writeStudy(join(rig.root, 'disc'), { series: [{ slices: 3, rows: 4 }], ...study });
  rig.program.files.allow(files);
  await rig.program.studies.noteOpened(uid, files);
  const openViewer = async () => {
    const window = rig.program.windows.createViewer() as FakeWindow;
    const { api } = openFakePage(window);
    await api.viewer.report([uid]);
    return { window, api };
  };
  const { window, api } = await openViewer();
  const folder = rig.program.studies.derivedFolder(uid);
  // The view starts at element 16 of 32, so its 16 values run from -4 (16 - 20) to 11 (31 - 20).
  // An encoder that took the whole buffer would write -20 first.
  const slice = (more: Partial<DerivedSliceRecord> = {}): DerivedSliceRecord => ({
    src: files[0]!,
    // A share of a larger buffer.
    pixels: Int16Array.from({ length: 32 }, (_, i) => i - 20).subarray(16),
    rows: 4,
    cols: 4,
    ...more,
  });
  // `more` replaces fields whole: a test that gives `slices` loses the default slice.
  const series = (more: Partial<DerivedSeriesRecord> = {}): DerivedSeriesRecord => ({
    kind: 'ADC',
    desc: 'ADC (расчёт Quillora)',
    descLatin: 'ADC (Quillora)',
    number: 501,
    wc: 1000,
    ww: 2000,
    slices: [slice()],
    ...more,
  });
  // Saves from the first viewer, which thereby owns each series or batch begun through it.
  const save = (...args: [list: DerivedSeriesRecord[], part?: Parameters<typeof api.viewer.saveDerived>[2]]) =>
    api.viewer.saveDerived(uid, ...args);
  /** One slice of a batch. */
  const part = (instance: number, more: Partial<DerivedSeriesRecord> = {}, own: Partial<DerivedSliceRecord> = {}) => [
    series({ group: '0', slices: [slice({ instance, mask: files[1], ...own })], ...more }),
  ];
  // Names in the study's folder for computed series, hidden ones included. A folder that doesn't
  // exist counts as empty, as a failed save removes it when nothing else lies there.
  const left = () => (existsSync(folder) ? readdirSync(folder) : []);
  return { ...rig, uid, files, window, openViewer, slice, series, save, part, left };
}

/**
 * Reads the pixels too, which the tests compare.
 */
const open = (file: string) => openDataSet(readFileSync(file), 'whole');

const imagesOf = async (file: string) => (await imageHeaders(file)) as ImageRecord[];

// Two series go in one request: three slices of one kind and one slice of another, whose `dirKind`
// tries to climb out of the folder.
test('maps join their study and reach its other viewer', async () => {
  const { program, uid, files, openViewer, slice, series, save } = await setUp();
  const arrived = vi.fn();
  (await openViewer()).api.onOpenPaths(arrived);
  const rwvm = { code: '%', meaning: 'percent', label: 'PDFF', first: -32767, last: 32767 };
  const slices = files.map((src) => slice({ src }));
  const saved = await save([
    series({ kind: 'FF', desc: 'PDFF (расчёт Quillora)', slope: 1e-4 / 3, wc: 0.1 + 0.2, rwvm, slices }),
    series({ kind: 'EADC', dirKind: '../../out', ww: 1, padding: -32768 }),
  ]);
  // Folder names end in a time, which is cut off before the comparison. The dots and slashes of
  // `../../out` must come out as one harmless name in the same folder.
  const written = saved.files!;
  expect(written.map((file) => `${basename(dirname(file)).replace(/\d+$/, '')}/${basename(file)}`)).toEqual([
    'quillora-ff-/0001.dcm',
    'quillora-ff-/0002.dcm',
    'quillora-ff-/0003.dcm',
    'quillora-_.._out-/0001.dcm',
  ]);
  // The second viewer hears of the files by a message, which may arrive after the save has
  // answered.
  await vi.waitFor(() => expect(arrived).toHaveBeenCalledWith(written, { derivedStudy: uid }));
  // Three source files and four written ones.
  expect(program.studies.get(uid)!.count).toBe(7);

  // The third map was made from the third source, so both must lie at the same position.
  const [[source], [map]] = [await imagesOf(files[2]!), await imagesOf(written[2]!)];
  expect(map).toMatchObject({ studyUid: uid, position: source!.position, seriesDesc: 'PDFF (расчёт Quillora)' });
  // The slope comes back as the exact double, unlike the window values below, which are decimal
  // text.
  expect(map!.quantMap).toEqual({ slope: 1e-4 / 3, intercept: 0, first: -32767, last: 32767 });
  // A decimal string holds at most 16 characters: 1e-4 / 3 is cut to `0.00003333333333`, which is
  // exactly 16, and 0.1 + 0.2 becomes `0.3`. The pixel checks at 0 and 15 expect the ends of the
  // shared view, -4 and 11.
  const [first, eadc] = [await open(written[0]!), await open(written[3]!)];
  expect([text(first, 'x00281053'), text(first, 'x00281050')]).toEqual(['0.00003333333333', '0.3']);
  expect([first.int16('x7fe00010', 0), first.int16('x7fe00010', 15)]).toEqual([-4, 11]);
  expect([text(eadc, 'x00281056'), eadc.int16('x00280120')]).toEqual(['LINEAR_EXACT', -32768]);
});

// Each row gives the source's character set, the patient's name, the set expected in the map and
// the description expected there. The Cyrillic description is used where the map is written in
// UTF-8; where the source's set or its absence is kept, the Latin one stands in.
test.each([
  ['ISO_IR 100', 'Ivanov', 'ISO_IR 192', 'ADC (расчёт Quillora)'],
  ['ISO_IR 144', 'Иванов', 'ISO_IR 144', 'ADC (Quillora)'],
  [undefined, 'Иванов', '', 'ADC (Quillora)'],
])('a source in %s named %s keeps its name readable', async (declared, name, written, desc) => {
  const { series, save } = await setUp({ patient: { name }, tags: { SpecificCharacterSet: declared } });
  const set = await open((await save([series()])).files![0]!);
  expect(['x00080005', 'x00100010', 'x0008103e'].map((tag) => dicomText(set, tag))).toEqual([written, name, desc]);
});

// `sourceFrame` counts from 1, so frame 3 must match the third header, at index 2. Without a frame
// number a source of several frames is refused, since the slice's place would be unknown.
test('a slice lies where its frame of an Enhanced source lies', async () => {
  const { files, slice, series, save } = await setUp({ series: [{ slices: 3, rows: 4, layout: 'enhanced' }] });
  const { position, rowDir, colDir, rowSpacing, sliceThickness } = (await imagesOf(files[0]!))[2]!;
  const saved = await save([series({ slices: [slice({ sourceFrame: 3 })] })]);
  expect((await imagesOf(saved.files![0]!))[0]).toMatchObject({
    position,
    rowDir,
    colDir,
    rowSpacing,
    sliceThickness,
  });
  expect(await save([series()])).toEqual({ ok: false, error: 'Не указан кадр исходного снимка' });
});

// The faulty slice comes last, after a good series and a good slice have been written, so the
// whole request has to be undone. The first fault is a source that was not allowed; the second
// claims 5 × 4 = 20 pixels but brings 16.
test('a failed save leaves nothing', async () => {
  const { slice, series, save, left } = await setUp();
  for (const bad of [{ src: '/etc/passwd' }, { rows: 5 }]) {
    expect((await save([series(), series({ slices: [slice(), slice(bad)] })])).ok).toBe(false);
    expect(left()).toEqual([]);
  }
});

// The refused attempt of the other viewer must also leave the series usable: the owner then
// finishes it, and its slice becomes 0002 because one file is already there.
test('only the window that began a series continues it', async () => {
  const { uid, openViewer, series, save, left } = await setUp();
  const begun = await save([series()], { keep: true });
  expect(left()).toEqual([expect.stringMatching(/^\./)]);
  const part = { series: begun.ok ? begun.series : undefined, end: true };
  expect((await (await openViewer()).api.viewer.saveDerived(uid, [series()], part)).ok).toBe(false);
  expect((await save([series()], part)).files!.map((file) => basename(file))).toEqual(['0001.dcm', '0002.dcm']);
  // Once it is finished, a failing part can't take it away.
  expect((await save([series({ slices: [] })], part)).ok).toBe(false);
  // The name told at the start is the final one, without the dot of the hidden folder.
  expect(left()).toEqual([part.series!.dir]);
});

// Phases 1, 2, 2 and 3 arrive in four parts: a phase may take several slices, while instances run
// on from 1 to 4. The id is in capitals to show that it is accepted so and kept in the folder's
// name.
test('a batch appears as a whole, with its phases and references', async () => {
  const { files, part, save, left } = await setUp();
  const batch = randomUUID().toUpperCase();
  for (const [i, phase] of [1, 2, 2].entries())
    expect(await save(part(i + 1, { phase, phases: 3 }), { batch })).toEqual({ ok: true });
  expect(left()).toEqual([expect.stringMatching(/^\.subtract-/)]);
  // The last number is too long for a decimal string and must be rounded to 16 characters,
  // `-1.2345678901235`.
  const tags: DerivedSliceRecord['tags'] = [['0020,0032', 'DS', '1\\2\\-1.2345678901234567']];
  const saved = await save(part(4, { phase: 3, phases: 3 }, { maskFrame: 2, tags }), { batch, end: true });
  expect(left()).toEqual([`quillora-subtract-${batch}`]);
  const last = await open(saved.files![3]!);
  expect([text(last, 'x00200100'), text(last, 'x00200032')]).toEqual(['3', '1\\2\\-1.2345678901235']);
  // The slice refers to its source first and its mask second; just the mask was given a frame, so
  // the source's frame number is empty.
  expect(items(last, 'x00082112').map((item) => [text(item, 'x00081155'), text(item, 'x00081160')])).toEqual([
    [text(await open(files[0]!), 'x00080018'), ''],
    [text(await open(files[1]!), 'x00080018'), '2'],
  ]);
});

test('a faulty part discards its batch', async () => {
  const { root, program, part, save, left } = await setUp();
  // These files are allowed but belong to another study, so they pass the first check and have to
  // fail by their study UID.
  const [foreign] = program.files.allow((await writeStudy(join(root, 'other'), { series: [{ slices: 1 }] })).files);
  const first = { phase: 1, phases: 3 };
  // All rounds share one id. This works because a failed batch is forgotten, and the next round
  // begins a new one under the same key.
  const batch = randomUUID();
  for (const [list, error] of [
    [part(3, first), 'Неполный срез субтракции'],
    [part(2, { phase: 3, phases: 3 }), 'Нарушен порядок фаз субтракции'],
    [part(2, { phase: 2, phases: 3 }), 'Записаны не все фазы субтракции'],
    [part(2, { phase: 4, phases: 3 }), 'Неверный номер фазы субтракции'],
    [part(2, { ...first, number: 7 }), 'Изменились параметры серии'],
    [part(2, { ...first, group: '../1' }), 'Неверная группа субтракции'],
    [part(2, first, { mask: foreign }), 'Маска принадлежит другому исследованию'],
    [part(2, first, { src: foreign }), 'Исходная серия принадлежит другому исследованию'],
    [part(2, first, { mask: '/etc/passwd' }), 'Исходные снимки недоступны'],
  ] as const) {
    // A valid first part is staged in each round, so that the fault has something to discard.
    expect((await save(part(1, first), { batch })).ok).toBe(true);
    expect(await save(list, { batch, end: true })).toEqual({ ok: false, error });
    expect(left()).toEqual([]);
  }
});

// Covers both ways to end a batch without a file. Nobody awaits the removal after the window
// closes, hence the wait for an empty folder.
test('a batch goes when it is aborted or its window closes', async () => {
  const { window, part, save, left } = await setUp();
  const batch = randomUUID();
  await save(part(1), { batch });
  expect(await save([], { batch, abort: true })).toEqual({ ok: true });
  expect(left()).toEqual([]);
  await save(part(1), { batch });
  window.destroy();
  await vi.waitFor(() => expect(left()).toEqual([]));
});

// The disc is written again with the same study UID but another patient name, and imported a
// second time. The map, saved in between, must bear the new name as well as the three source
// files, which makes four.
test('saved maps take over what is corrected in their study', async () => {
  const patient = { name: 'Иванова^Анна', id: '7', birth: '19700101' };
  const tags = { SpecificCharacterSet: 'ISO_IR 144' };
  const { api, root, uid, series, save } = await setUp({ patient, tags });
  await api.db.importDrop([join(root, 'disc')]);
  expect(await save([series()])).toMatchObject({ ok: true });
  const corrected = { ...patient, name: 'Петрова^Анна' };
  await writeStudy(join(root, 'disc'), { uid, patient: corrected, tags, series: [{ slices: 3, rows: 4 }] });
  await api.db.importDrop([join(root, 'disc')]);
  const opened = await Promise.all((await api.db.open(uid)).files.map(open));
  expect(opened.map((set) => dicomText(set, 'x00100010'))).toEqual(Array(4).fill('Петрова^Анна'));
});
