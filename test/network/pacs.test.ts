/*
 * Drives sending, searching and retrieving against two kinds of peers. DCMTK's servers show that
 * real software understands the exchange, and scripted ones misbehave on purpose: they fall
 * silent, break off, deliver too little or answer without an end. Most tests save a node under the
 * id `p`, call the page's API and then compare its result with the list of studies. Some call the
 * client's functions directly and need no program. Where a test stops a transfer, it first waits
 * for a sign that the transfer has got that far.
 */
import { appendFileSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { type PacsProgress, STUDY_HAS_MARKS } from '../../src/base/records/network.ts';
import type { Association } from '../../src/network/main/dimse/association.ts';
import { COMMAND } from '../../src/network/main/dimse/command.ts';
import { echo, find, findSeries, send } from '../../src/network/main/pacs/client/dicomPacs.ts';
import { openDatabaseRig } from '../databaseRig.ts';
import { openFakePage } from '../fakePage.ts';
import type { FakeWindow } from '../fakePlatform.ts';
import { WAIT_MS } from '../limits.ts';
import { testFolder } from '../programRig.ts';
import { privateBlock } from '../studies/elements.ts';
import { SYNTAXES } from '../studies/file.ts';
import { writeStudy } from '../studies/study.ts';
import { dataSetOf, startDcmqrscp, startStorescp } from './dcmtk.ts';
import { freePort } from './freePort.ts';
import { filesBelow, MR_IMAGE, openNetworkRig } from './networkRig.ts';
import { scriptedPacs, studyPacs } from './scriptedPacs.ts';

/**
 * The port is missing because each server gets a free one when its test starts.
 */
const NODE = { id: 'p', name: 'Архив', aeTitle: 'PACS', host: '127.0.0.1', retrieveMethod: 'C-Move' } as const;
/**
 * Compares data sets without file heads, which each program writes in its own way, and sorts them
 * because names and order may differ after a transfer.
 */
const contents = (files: string[]) => files.map((file) => dataSetOf(file).toString('base64')).sort();

test('a study goes to dcmqrscp, is found by its Cyrillic name, and comes back unchanged by C-MOVE and by C-GET', async () => {
  const { api, program, port, inbox, heard } = await openNetworkRig();
  // The archive's configuration names the receiver's port, so the receiver has to be open first.
  const node = { ...NODE, port: await startDcmqrscp(port) };
  await api.pacs.saveNode(node);
  expect(await api.pacs.echo('p')).toEqual({ ok: true, error: '' });
  // The study mixes two modalities, Cyrillic text and a private element, so that a loss of any of
  // them shows in the comparison below.
  const { files } = await writeStudy(testFolder(), {
    uid: '1.2',
    patient: { name: 'Петров^Олег', id: 'A7' },
    date: '20240305',
    description: 'Колено',
    tags: privateBlock('0009', 'MAKER', { '01': { vr: 'LO', value: 'kept' } }),
    series: [
      { slices: 3, rows: 128 },
      { slices: 2, modality: 'CT' },
    ],
  });
  // Paths that haven't gone through `files.allow` are left out, so nothing remains to be sent.
  expect(await api.pacs.send('p', files)).toEqual({ ok: false, error: 'Нечего отправлять' });
  // Each of the five paths is given twice, yet five files are sent and counted.
  expect(await api.pacs.send('p', program.files.allow([...files, ...files]))).toMatchObject({
    ok: true,
    done: 5,
    total: 5,
  });

  // A comma and the first letter of the given name are enough, and the study of 5 March lies after
  // the start date.
  const found = await api.pacs.find('p', { patientName: 'Петров, О', dateFrom: '20240301' });
  expect(found).toMatchObject({
    error: '',
    studies: [{ studyUid: '1.2', patient: 'Петров^Олег', patientId: 'A7', desc: 'Колено' }],
  });
  // Here the asterisks stand for letters, and the same study is found.
  expect(await api.pacs.find('p', { nameLike: 'П*тров*Ол*г' })).toMatchObject(found);
  // The end date lies four days before the study. Finding nothing is a valid answer, so the error
  // stays empty.
  expect(await api.pacs.find('p', { patientName: 'Петров', dateTo: '20240301' })).toMatchObject({
    studies: [],
    error: '',
  });

  for (const retrieveMethod of ['C-Move', 'C-Get'] as const) {
    // Without this the second method could pass on the files that the first one brought.
    rmSync(join(inbox, '1.2'), { recursive: true, force: true });
    await api.pacs.saveNode({ ...node, retrieveMethod });
    const result = await api.pacs.retrieve('p', '1.2');
    expect(result, retrieveMethod).toMatchObject({ ok: true, files: 5, expected: 5, failed: 0, missingSeries: [] });
    expect(contents(await api.net.openStudy(result.folder!))).toEqual(contents(files));
  }
  // Both retrievals end in one entry of the list, with five files rather than ten.
  expect(await api.db.list()).toMatchObject([
    { source: 'pacs', count: 5, transfer: { expected: 5, got: 5, nodeId: 'p' } },
  ]);
  expect(heard.batches.map(({ pacs }) => pacs)).toEqual([true, true]);

  // The loop left the node at C-GET. The next two errors belong to C-MOVE, where the PACS opens a
  // connection of its own to the receiver.
  await api.pacs.saveNode(node);
  // The archive's host table knows just QUILLORA, so it can't tell where to send the images for
  // this title.
  await api.net.setConfig({ enabled: true, aeTitle: 'STRANGER', port });
  expect((await api.pacs.retrieve('p', '1.2', 9)).error).toMatch(/^PACS не знает узел STRANGER:/);
  // With the receiver off, the images of a C-MOVE would have nowhere to arrive.
  await api.net.setConfig({ enabled: false });
  expect((await api.pacs.retrieve('p', '1.2')).error).toMatch(/^Включите приём DICOM/);
  await api.pacs.saveNode({ ...node, aeTitle: 'OTHER' });
  expect((await api.pacs.echo('p')).error).toMatch(/^Неверный AE Title узла/);
});

test('files go to storescp bit for bit in their own syntax; what it refuses or what is unreadable is counted', async () => {
  // The limit of 4096 bytes makes the sender cut longer data sets into pieces.
  const { port, folder } = await startStorescp('--max-pdu', '4096');
  const series = [{ syntax: 'implicit', rows: 1024 }, { syntax: 'explicit' }, { syntax: 'RLE' }] as const;
  const { files } = await writeStudy(testFolder(), { series: [...series] });
  const junk = join(testFolder(), 'junk');
  writeFileSync(junk, 'no DICOM');
  const sendFiles = (paths: string[]) => send({ ...NODE, port }, 'QUILLORA', paths, () => {});

  // Two good files surround one that is no DICOM and one that doesn't exist: 2 done and 2 failed
  // out of 4. The bad ones don't keep the last file from going out.
  const unread = await sendFiles([files[0]!, junk, '/gone', files[1]!]);
  expect(unread).toEqual({ ok: false, done: 2, failed: 2, total: 4, error: 'Не удалось прочитать файлов: 2' });
  expect(contents(readdirSync(folder).map((name) => join(folder, name)))).toEqual(contents(files.slice(0, 2)));
  const refused = { ok: false, done: 0, failed: 1, error: expect.stringMatching(/^PACS не принял часть снимков/) };
  // Without further options storescp takes uncompressed images, so the RLE file is refused.
  expect(await sendFiles([files[2]!])).toMatchObject(refused);
  // Status codes that begin with 0xB are warnings: the image was stored, so it counts as done.
  const warning = await scriptedPacs(async () => ({ status: 0xb007 }));
  expect(await send(warning, 'QUILLORA', [files[1]!], () => {})).toMatchObject({ ok: true, done: 1 });
});

test('a file of odd length is filled up; those at which the PACS ends the association are named, and the others go on', async () => {
  // `+xa` makes storescp accept compressed syntaxes too, which the deflated series need.
  const { port, folder } = await startStorescp('+xa');
  const { files } = await writeStudy(testFolder(), {
    uid: '1.2',
    series: [{ number: 4, slices: 3 }, ...[5, 6, 7].map((number) => ({ number, syntax: 'deflated' as const }))],
  });
  // One more byte makes the length of this data set odd, while DICOM wants even lengths.
  appendFileSync(files[1]!, 'x');
  // Guards the test itself: at least one of the deflated files, at index 3 to 5, must really have
  // an odd length, or that case would go untested.
  expect(files.some((file, i) => i > 2 && dataSetOf(file).length % 2)).toBe(true);
  expect(await send({ ...NODE, port }, 'QUILLORA', files, () => {})).toMatchObject({ ok: true, done: 6 });
  expect(readdirSync(folder)).toHaveLength(6);

  // More in a row than a PACS may break off that takes nothing at all.
  const odd = ['1.2.1.3', '1.2.1.4', '1.2.1.5', '1.2.1.6'];
  const { files: some } = await writeStudy(testFolder(), { uid: '1.2', series: [{ number: 4, slices: 9 }] });
  const stored: string[] = [];
  // Breaks the association at images 3 to 6 and takes the others. Each break costs the connection,
  // so the sender has to open a new one to go on.
  const fussy = await scriptedPacs(async ({ message, association }) => {
    const { sopInstance = '' } = message.command;
    if (odd.includes(sopInstance)) association.abort();
    else stored.push(sopInstance);
    return undefined;
  });
  // Five of nine arrive. The message names each lost image by series and number, as in 4/3 for
  // image 3 of series 4.
  expect(await send(fussy, 'QUILLORA', some, () => {})).toEqual({
    ok: false,
    done: 5,
    failed: 4,
    total: 9,
    error: 'PACS прерывает связь на снимках (серия/номер): 4/3, 4/4, 4/5, 4/6',
  });
  // Images 7 to 9 came after four breaks in a row, and 1 and 2 are there once, so nothing that was
  // already stored is sent again.
  expect(stored.sort()).toEqual(['1.2.1.1', '1.2.1.2', '1.2.1.7', '1.2.1.8', '1.2.1.9']);
});

test('a sending that the doctor stops ends after the image on its way', async () => {
  const { api, program } = await openNetworkRig();
  const { files } = await writeStudy(testFolder(), { series: [{ slices: 9 }] });
  let taken = 0;
  // The stop comes while the third image still waits for its answer. That image is finished and
  // counts as done; the six not yet sent count as failed.
  const node = await scriptedPacs(async () => {
    if (++taken === 3) await api.pacs.stopSending('p');
    return undefined;
  });
  await api.pacs.saveNode({ ...node, id: 'p' });
  const stopped = { ok: false, done: 3, failed: 6, total: 9, error: 'остановлено' };
  expect(await api.pacs.send('p', program.files.allow(files))).toEqual(stopped);
});

test('a search answer without an end is cut', async () => {
  // The loop has no exit of its own, so the search has to end it. It keeps 5000 studies and
  // reports the cut as a flag, not as an error.
  const endless = await scriptedPacs(async ({ match }) => {
    for (let n = 1; ; n++) await match({ studyUid: `1.2.${n}` });
  });
  const { studies, cut, error } = await find(endless, 'QUILLORA', {});
  expect([studies.length, cut, error]).toEqual([5000, true, '']);
});

test('a node that takes only Implicit VR Little Endian gets uncompressed files without loss', async () => {
  const { port, folder } = await startStorescp('--implicit');
  // The nested sequence, its empty item and the private element of unknown type are the parts that
  // a change of syntax has to rewrite or carry over with care.
  const content = {
    rows: 1024,
    tags: {
      '00081140': {
        vr: 'SQ',
        value: [{ '00081150': { vr: 'UI', value: '1.2.3' }, '00400275': { vr: 'SQ', value: [{}] } }],
      },
      ...privateBlock('0009', 'MAKER', { '01': { vr: 'UN', value: Uint8Array.of(1, 2, 3, 4) } }),
    },
  };
  // Writes the same content in any syntax, so that a file written as implicit can serve as the
  // expected result of converting an explicit one.
  const write = async (syntax: 'implicit' | 'explicit' | 'RLE', openSequences: boolean, more = {}) => {
    const series = [{ ...content, tags: { ...content.tags, ...more }, syntax, openSequences, uid: '1.2.3' }];
    return (await writeStudy(testFolder(), { uid: '1.2', series })).files[0]!;
  };
  // It would be wrong in the other syntax.
  const groupLength = { '00080000': { vr: 'UL', value: 400 } };
  for (const open of [false, true]) {
    const files = [await write('explicit', open, groupLength), await write('RLE', open)];
    // The explicit file is converted and stored. The RLE file would have to be decompressed first,
    // and it is counted as failed.
    expect(await send({ ...NODE, port }, 'QUILLORA', files, () => {})).toMatchObject({ done: 1, failed: 1 });
    const [received] = readdirSync(folder).map((name) => dataSetOf(join(folder, name)));
    // The expected file is written without the group length, so the comparison also proves that
    // the sender drops it.
    expect(received!.equals(dataSetOf(await write('implicit', open)))).toBe(true);
  }
});

test('a series that comes short is asked for twice more and named; saved maps do not fill the gap; a refresh does', async () => {
  const { api, program, inbox } = await openNetworkRig();
  // Of three series with 100 images each, the second delivers 60, which makes 260 of 300.
  const { node, retrieves, delivered } = await studyPacs(100, [100, 60, 100]);
  await api.pacs.saveNode(node);
  mkdirSync(join(inbox, '1.2', 'quillora-adc-1'), { recursive: true });
  // There are exactly as many saved maps as missing images. If they counted, 260 + 40 would make
  // the study look complete.
  for (let i = 0; i < 40; i++) writeFileSync(join(inbox, '1.2', 'quillora-adc-1', `${i}.dcm`), '');
  const told: PacsProgress[] = [];
  api.pacs.onProgress((progress) => told.push(progress));

  // Two requests for one study start together; one does the work and the other is turned away.
  const results = await Promise.all([api.pacs.retrieve('p', '1.2', 300), api.pacs.retrieve('p', '1.2', 300)]);
  // False sorts before true, so the refused request comes first, whichever of the two it was.
  const [second, first] = results.sort((a, b) => Number(a.ok) - Number(b.ok));
  expect(second).toEqual({ ok: false, error: 'Исследование уже загружается из PACS' });
  expect(first).toMatchObject({ ok: true, files: 260, expected: 300, failed: 40, lost: 0, missingSeries: ['T2 AX'] });
  // The whole study is asked for once, then just the short series, twice.
  expect(retrieves).toEqual(['study', '1.2.2', '1.2.2']);
  const again = { kind: 'retrieve', studyUid: '1.2', again: true, completed: 260, remaining: 40 };
  expect(told.filter((progress) => 'again' in progress)).toEqual([again, again]);
  expect(await api.db.list()).toMatchObject([{ source: 'pacs', transfer: { expected: 300, got: 260, from: 'Архив' } }]);

  const [asking, other] = [0, 1].map(() => openFakePage(program.windows.createViewer() as FakeWindow).api);
  const appended: number[] = [];
  // The window hasn't reported the study as open yet, so no source is found for it.
  expect((await asking!.pacs.refresh('1.2')).error).toBe('Источник PACS для исследования не найден');
  for (const viewer of [asking!, other!]) {
    viewer.pacs.onFiles((_, files) => appended.push(files.length));
    await viewer.viewer.report(['1.2', '9.9']);
  }
  expect(await asking!.pacs.sources()).toEqual({ '1.2': 'Архив' });
  // Nothing listens on this port. The failed refresh must leave the stored numbers of the transfer
  // as they were.
  await api.pacs.saveNode({ ...node, port: await freePort() });
  expect((await asking!.pacs.refresh('1.2')).error).toMatch(/^Нет ответа на этом адресе/);
  expect(program.studies.get('1.2')?.transfer).toMatchObject({ expected: 300, got: 260 });

  await api.pacs.saveNode(node);
  // The scripted PACS reads this array while it runs, so from here on it delivers the missing 40
  // images.
  delivered[1] = 100;
  // Both refreshes return 300 files, but the PACS is asked just once, and for the short series
  // alone. The second one finds nothing missing.
  for (const _ of [1, 2]) expect(await asking!.pacs.refresh('1.2')).toMatchObject({ ok: true, files: { length: 300 } });
  expect(retrieves.slice(3)).toEqual(['1.2.2']);
  // Both windows write into the same list, so it shows what either of them was told.
  await vi.waitFor(() => expect(appended).toEqual([260, 300, 300]));
  expect(program.studies.get('1.2')?.transfer).toMatchObject({ expected: 300, got: 300 });
  await api.pacs.deleteNode('p');
  expect(await asking!.pacs.sources()).toEqual({});
});

test('what was corrected in the PACS takes the place of the old data, with marks, too, which still let nothing new in', async () => {
  const { api, program } = await openNetworkRig();
  // The PACS holds back one of six images. That gap would be a reason to fetch more, which the
  // marks must later prevent.
  const { node, retrieves, delivered, told } = await studyPacs(2, [2, 1, 2]);
  await api.pacs.saveNode(node);
  await api.pacs.retrieve('p', '1.2');
  const viewer = openFakePage(program.windows.createViewer() as FakeWindow).api;
  await viewer.viewer.report(['1.2']);
  const listed = async () => (await api.db.list()).map(({ patientName, desc, count }) => [patientName, desc, count]);

  // The scripted PACS answers from `told`, so changing it corrects the patient's data there.
  told.patient = { name: 'Сидоров^Пётр', id: '5005', birth: '19500101' };
  expect(await viewer.pacs.refresh('1.2')).toMatchObject({ files: { length: 5 } });
  expect(await listed()).toEqual([['Сидоров Пётр', 'Голова', 5]]);

  await api.notes.save('1.2', { measures: { 'a|axial': [{ type: 'length', slice: 1, pts: [] }] } } as never);
  // This moves the date and leaves the timers running, so the connections go on as usual. The real
  // clock has to return for the tests that follow.
  vi.setSystemTime(Date.now() + 3_600_000);
  onTestFinished(() => void vi.useRealTimers());
  delivered[1] = 2;
  // Emptied in place, because the scripted PACS keeps adding to this same array.
  retrieves.length = 0;
  // The sixth image could be had now, but the study has marks. It is refused before anything is
  // asked of the PACS.
  expect(await viewer.pacs.refresh('1.2')).toMatchObject({ error: STUDY_HAS_MARKS });
  expect(retrieves).toEqual([]);
  told.patient.name = 'Сидорова^Вера';
  await api.pacs.retrieve('p', '1.2');
  // The corrected name is taken over, while the number of images stays at five.
  expect(await listed()).toEqual([['Сидорова Вера', 'Голова', 5]]);
  expect([await api.db.doubts(), (await api.db.list())[0]!.summary]).toMatchObject([[], { measures: 1 }]);
});

test('a PACS that falls silent is stopped, and can be asked again at once', async () => {
  const { api } = await openNetworkRig();
  const whole = await studyPacs(4, [4, 4, 4]);
  const asked = vi.fn();
  // Answers other requests as usual, but leaves a C-GET open without an end.
  const silent = await scriptedPacs(async ({ field }) => {
    if (field !== COMMAND.get) return undefined;
    asked();
    return new Promise<undefined>(() => {});
  });
  await api.pacs.saveNode(silent);
  const first = api.pacs.retrieve('p', '1.2', 12);
  // Stopping earlier could hit the retrieval before it reached the PACS, and the silence would go
  // untested.
  await vi.waitFor(() => expect(asked).toHaveBeenCalled(), { timeout: WAIT_MS });
  await api.pacs.stop('1.2');
  expect(await first).toMatchObject({ ok: false, error: 'Загрузка остановлена' });
  await api.pacs.saveNode(whole.node);
  // The stopped retrieval must have given up its hold on the study, or this would be refused as
  // already loading.
  expect(await api.pacs.retrieve('p', '1.2', 12)).toMatchObject({ ok: true, files: 12 });
});

test.each<[string, (association: Association) => unknown]>([
  ['stopped', () => new Promise(() => {})],
  ['cut off', (association) => association.abort()],
])(
  'a study whose retrieval was %s half way is listed as incomplete, and completed when asked again',
  async (_, end) => {
    const { api } = await openNetworkRig();
    // The end comes at the fifth image: the first series is whole with four, and the second has
    // one. At other counts the callback gives false.
    const broken = await studyPacs(4, [4, 4, 4], true, (completed, association) => completed === 5 && end(association));
    await api.pacs.saveNode(broken.node);
    // The search didn't say how many images there are.
    const first = api.pacs.retrieve('p', '1.2');
    // The five images are listed while the retrieval still runs, so they are safely stored before
    // it is stopped.
    await vi.waitFor(async () => expect(await api.db.list()).toMatchObject([{ count: 5 }]), { timeout: WAIT_MS });
    await api.pacs.stop('1.2');
    expect(await first).toMatchObject({ ok: false, files: 5 });
    // The expected 12 come from the exchange with the PACS, three series of four, since the caller
    // gave no number.
    await vi.waitFor(async () => expect(await api.db.list()).toMatchObject([{ transfer: { got: 5, expected: 12 } }]));
    const whole = await studyPacs(4, [4, 4, 4]);
    await api.pacs.saveNode(whole.node);
    expect(await api.pacs.retrieve('p', '1.2')).toMatchObject({ ok: true, files: 12 });
    expect(await api.db.list()).toMatchObject([{ count: 12, transfer: { got: 12, expected: 12 } }]);
  },
);

test('a study of unknown size that was stopped is incomplete; what a PACS leaves out may come on a disc', async () => {
  const { api, inbox } = await openNetworkRig();
  const disc = testFolder();
  const { files } = await writeStudy(disc, { uid: '1.2', series: [{ slices: 3, rows: 8 }] });
  const asked = vi.fn();
  const silent = await scriptedPacs(async ({ field, association }) => {
    if (field !== COMMAND.get) return undefined;
    asked();
    // The image travels on the association that the program opened for its C-GET. After it the
    // PACS says nothing more.
    const context = association.contextFor(MR_IMAGE, SYNTAXES.explicit)!;
    await association.request(context, { field: COMMAND.store, sopInstance: '1' }, [dataSetOf(files[0]!)]);
    return new Promise<undefined>(() => {});
  });
  await api.pacs.saveNode(silent);
  const first = api.pacs.retrieve('p', '1.2');
  await vi.waitFor(async () => expect(await api.db.list()).toMatchObject([{ count: 1 }]), { timeout: WAIT_MS });
  await api.pacs.stop('1.2');
  await first;
  // Nobody has told how many images there are, so the study is marked as partial instead of being
  // given an expected number.
  await vi.waitFor(async () => expect(await api.db.list()).toMatchObject([{ partialFiles: true }]));

  const second = api.pacs.retrieve('p', '1.2', 3);
  // The list already shows one image from the first try, so the wait counts requests instead.
  await vi.waitFor(() => expect(asked).toHaveBeenCalledTimes(2), { timeout: WAIT_MS });
  await api.pacs.stop('1.2');
  await second;
  expect(await api.db.list()).toMatchObject([{ transfer: { got: 1, expected: 3 } }]);
  // The disc holds all three images, including the one that has already arrived. They add up to
  // three, not four, and the study is no longer partial.
  await api.db.importDrop([disc]);
  expect(await api.db.list()).toMatchObject([{ count: 3, transfer: { got: 3 }, partialFiles: false }]);
  // Opening the received folder gives three files, though the PACS sent one.
  expect(await api.net.openStudy(join(inbox, '1.2'))).toHaveLength(3);
});

test('a study that is being fetched when the program quits or is killed is listed as incomplete', async () => {
  const { api, program, root, inbox } = await openNetworkRig();
  const endless = await studyPacs(4, [4, 4, 4], true, (completed) => completed === 5 && new Promise(() => {}));
  await api.pacs.saveNode(endless.node);
  const first = api.pacs.retrieve('p', '1.2');
  await vi.waitFor(async () => expect(await api.db.list()).toMatchObject([{ count: 5 }]), { timeout: WAIT_MS });
  // A second program opens the same data while the first is still at work. It sees what a killed
  // program leaves behind, since the first had no chance to finish its records.
  const afterKilling = await openDatabaseRig(root);
  await afterKilling.program.studies.syncFolders([{ root: inbox, source: 'received' }]);
  expect(await afterKilling.api.db.list()).toMatchObject([{ count: 5, partialFiles: true }]);

  // Quitting stops the receiver, which also ends the running retrieval. Its promise still
  // resolves, with the five files that came.
  await program.receiver.stop();
  expect(await first).toMatchObject({ ok: false, files: 5 });
  expect(await api.db.list()).toMatchObject([{ transfer: { got: 5, expected: 12 } }]);
});

test('without a list of series the whole study is asked for once more; with marks the saved copy is the answer', async () => {
  const { api, inbox } = await openNetworkRig();
  // With `false` the PACS gives no list of series, so the program can't tell which one is short
  // and repeats the request for the whole study.
  const { node, retrieves } = await studyPacs(2, [2, 1, 2], false);
  await api.pacs.saveNode(node);
  // Its images belong to another study than the one that is asked for.
  expect(await api.pacs.retrieve('p', '7.7')).toMatchObject({ ok: false, error: 'PACS не прислал снимков' });
  // Images of a study that wasn't asked for must leave no file behind, not even a hidden one.
  expect(filesBelow(inbox)).toEqual([]);
  retrieves.length = 0;
  expect(await api.pacs.retrieve('p', '1.2')).toMatchObject({ ok: true, files: 5, expected: 6, failed: 1 });
  await api.notes.save('1.2', { measures: { 'a|axial': [{ type: 'length', slice: 1, pts: [] }] } } as never);
  expect(await api.pacs.retrieve('p', '1.2')).toMatchObject({ ok: true, files: 5, protectedStudy: true });
  // Both entries stem from the retrieval before the marks. The one after them asked the PACS for
  // nothing.
  expect(retrieves).toEqual(['study', 'study']);
  // The UID becomes a folder name, so one that would lead out of the inbox is refused.
  expect(await api.pacs.retrieve('p', '../1.2')).toEqual({ ok: false, error: 'Неверный запрос' });
});

// In the first row the typed wildcards are removed, the space becomes the separator of name parts
// and an asterisk is added at the end. `ISO_IR 192` declares UTF-8, which Cyrillic needs. In the
// second row a start date alone becomes a range with an open end.
test.each([
  [{ patientName: 'Иван*ов? Пётр' }, { patientName: 'Иванов^Пётр*', studyDate: '', characterSet: 'ISO_IR 192' }],
  [
    { dateFrom: '20240131', modality: ' mr' },
    { patientName: '', studyDate: '20240131-', modalitiesInStudy: 'MR' },
  ],
  [
    { dateTo: '2024-01-31', patientId: ' 7 ' },
    { studyDate: '-202401', patientId: '7' },
  ],
])('the search for %j asks for %j', async (query, keys) => {
  const asked: unknown[] = [];
  // `void` drops the new length that `push` returns, so the script answers with nothing of its
  // own.
  await find(await scriptedPacs(async (request) => void asked.push(request.keys)), 'QUILLORA', query);
  expect(asked).toMatchObject([keys]);
});

test('studies that came before a broken link or a failure count, except in the search for all studies of a patient', async () => {
  const node = await scriptedPacs(async ({ keys, match }) => {
    if (keys.patientId !== 'none') {
      await match(
        { studyUid: '1', studyDate: '20200101', patientName: '=Иванов', modalitiesInStudy: 'MR\\SR' },
        0xff01,
      );
      await match({ studyUid: '2', studyDate: '20210101', imagesInStudy: '12' });
      // Without a study UID there is nothing to retrieve by, so this answer is left out.
      await match({ studyDate: '20220101' });
    }
    if (keys.patientId === 'break') throw new Error('The link breaks');
    return { status: 0xc00a };
  });
  // The newer study comes first, although it arrived second. A missing number of images reads as
  // 0.
  const studies = [
    { studyUid: '2', images: 12 },
    { studyUid: '1', patient: 'Иванов', modalities: 'MR, SR', images: 0 },
  ];
  const failure = 'PACS ответил ошибкой поиска (код 0xc00a)';
  const search = (patientId: string, history = false) => find(node, 'QUILLORA', { patientId, history });
  // An ordinary search keeps what came before the break and says just that it is limited. In the
  // history of a patient a gap could mislead, so there the error is told along with the studies.
  expect(await search('break')).toMatchObject({ studies, limited: true, error: '' });
  expect(await search('break', true)).toMatchObject({ studies, error: 'Соединение прервано другой стороной' });
  expect(await search('fail', true)).toMatchObject({ studies, error: failure });
  // With no studies to show, the failure is reported in an ordinary search as well.
  expect(await search('none')).toMatchObject({ studies: [], error: failure });
  expect((await echo(node, 'QUILLORA')).error).toBe('PACS не подтвердил Echo');
});

test('series of another study, with a UID that is a path, or told twice are not listed', async () => {
  // Series 6 names another study and `../7` is a path, so both are dropped. An answer without a
  // study UID is accepted. Series 5 comes twice and is listed once, with the number and the 4
  // images of its second answer; the count of -3 becomes 0.
  const node = await scriptedPacs(async ({ match }) => {
    await match({ seriesUid: '5', imagesInSeries: '1' });
    await match({ seriesUid: '6', studyUid: '9' });
    await match({ seriesUid: '../7' });
    await match({ seriesUid: '8', studyUid: '1', imagesInSeries: '-3' });
    await match({ seriesUid: '5', imagesInSeries: '4', seriesNumber: '2' });
    return undefined;
  });
  expect(await findSeries(node, 'QUILLORA', '1')).toMatchObject([
    { uid: '5', number: 2, images: 4 },
    { uid: '8', images: 0 },
  ]);
});
