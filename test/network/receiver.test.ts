/*
 * Drives a running DICOM receiver over the network and checks what it answers, stores, lists and
 * reports. Each test opens a rig of its own, with a port, an inbox folder and a database. Images
 * come in through DCMTK's storescu, through storeFiles, or as raw bytes on a socket when a
 * transfer has to stop half way or break the protocol. The list and the announcements follow some
 * time after the answer to an image, so checks on them mostly poll with vi.waitFor. The images
 * share one study and, unless a test overrides it, one series, so the number alone decides which
 * file an image becomes.
 */
import { once } from 'node:events';
import { mkdirSync, readFileSync, rmSync, statSync, truncateSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { basename, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { STUDY_HAS_MARKS } from '../../src/base/records/network.ts';
import type { StudyGaps } from '../../src/base/records/studies.ts';
import { COMMAND, encodeCommand } from '../../src/network/main/dimse/command.ts';
import { encodeFragment, PDU } from '../../src/network/main/dimse/pdu.ts';
import { openDatabaseRig } from '../databaseRig.ts';
import { openFakePage } from '../fakePage.ts';
import type { FakeWindow } from '../fakePlatform.ts';
import { WAIT_MS } from '../limits.ts';
import { openProgramRig, testFolder } from '../programRig.ts';
import { privateBlock } from '../studies/elements.ts';
import { dicomFile, SYNTAXES, type Syntax } from '../studies/file.ts';
import { writeStudy } from '../studies/study.ts';
import { dataSetOf, scu } from './dcmtk.ts';
import { freePort } from './freePort.ts';
import { dataUnit, filesBelow, MR_IMAGE, openNetworkRig, rawCall, storeFiles, storeOpening } from './networkRig.ts';

const WAIT = { timeout: WAIT_MS, interval: 20 };
/**
 * The DICOM status for a processing failure. storeFiles gives one status for each image in the
 * order sent, with 0 for an image that was taken.
 */
const FAILURE = 0x0110;

/**
 * Only the instance UID depends on the number. The extra elements are spread last, so a test can
 * also replace the UIDs themselves, as the ones with unusable UIDs do.
 */
const elements = (number: number, more = {}) => ({
  SOPClassUID: MR_IMAGE,
  SOPInstanceUID: `1.2.3.${number}`,
  StudyInstanceUID: '1.2',
  SeriesInstanceUID: '1.2.3',
  ...more,
});
const image = (number: number, more = {}) => dicomFile(elements(number, more));
/**
 * Relative to the inbox, as study, series and instance: number 2 gives 1.2/1.2.3/1.2.3.2.dcm.
 */
const pathOf = (number: number) => join('1.2', '1.2.3', `1.2.3.${number}.dcm`);

test('a study from storescu lands in the inbox unchanged, is announced and listed once, and is not written twice', async () => {
  const { api, port, inbox, heard, status } = await openNetworkRig();
  // A Cyrillic character set and a private element would both show in the comparison below if the
  // receiver recoded the text or dropped what it does not know.
  const tags = {
    SpecificCharacterSet: 'ISO_IR 144',
    ...privateBlock('0009', 'MAKER', { '01': { vr: 'LO', value: 'secret' } }),
  };
  const study = { uid: '1.2', patient: { name: 'Иванов^Иван' }, description: 'Голова', date: '20240305', tags };
  // Slices count from 0 and image numbers from 1, so slice 0 becomes the file of pathOf(1). The
  // elements put the UIDs in that the expected paths are built from.
  const { files } = await writeStudy(testFolder(), {
    ...study,
    series: [{ uid: '1.2.3', slices: 3, rows: 300, tags: ({ slice }) => elements(slice + 1) }],
  });
  expect((await scu('echoscu', port)).ok).toBe(true);
  expect((await scu('storescu', port, ['-aet', 'MR1'], files)).ok).toBe(true);

  await vi.waitFor(() => expect(heard.batches).toHaveLength(1), WAIT);
  const stored = [1, 2, 3].map((number) => join(inbox, pathOf(number)));
  expect(filesBelow(inbox)).toEqual([pathOf(1), pathOf(2), pathOf(3), 'received.json']);
  // Only the data sets are compared. The file header is not part of what travels over the network,
  // so it may differ from the sender's.
  expect(stored.map((file, i) => dataSetOf(file).equals(dataSetOf(files[i]!)))).toEqual([true, true, true]);
  const told = { patient: 'Иванов^Иван', desc: 'Голова', from: 'MR1', count: 3 };
  expect(heard.batches).toMatchObject([{ ...told, files: stored, direct: false, pacs: false }]);
  expect(heard.progress.at(-1)).toMatchObject(told);
  expect(await api.net.inbox()).toMatchObject([{ ...told, date: '20240305', folder: join(inbox, '1.2') }]);
  expect(await api.db.list()).toMatchObject([{ patientName: 'Иванов Иван', source: 'received', count: 3 }]);
  expect(await api.net.openStudy(join(inbox, '1.2'))).toEqual(stored);
  // A folder outside the inbox gives an empty list instead of its files.
  expect(await api.net.openStudy(join(inbox, '..'))).toEqual([]);

  const written = statSync(stored[0]!);
  // What a power cut may leave.
  truncateSync(stored[2]!);
  expect((await scu('storescu', port, [], files)).ok).toBe(true);
  // The same inode and modification time show that the file was neither replaced nor written
  // again, which equal contents alone would not prove.
  expect(statSync(stored[0]!)).toMatchObject({ ino: written.ino, mtimeMs: written.mtimeMs });
  expect(dataSetOf(stored[2]!).equals(dataSetOf(files[2]!))).toBe(true);
  // Three images from the first run and the emptied one from the second. The two that were already
  // there whole are answered with success but not counted.
  expect((await status()).received).toBe(4);
});

test('a corrected study takes the place of the stored one, with marks, after a deletion, and over a copied one', async () => {
  const { api, port, inbox, root } = await openNetworkRig();
  // Both versions keep the UIDs, patient ID and birth date. Only the name and the description
  // change, so the receiver has to see a correction and not another study.
  const version = (name: string, desc: string) =>
    [1, 2].map((n) =>
      image(n, { PatientName: name, PatientID: '7', PatientBirthDate: '19700101', StudyDescription: desc }),
    );
  const row = async () => (await api.db.list()).map(({ patientName, desc, count }) => [patientName, desc, count]);
  const send = async (name: string, desc: string) => {
    const files = version(name, desc);
    expect(await storeFiles(port, files)).toEqual([0, 0]);
    // Exactly one row with a count of 2 means that the new version replaced the old one. A second
    // row, or a count of 4, would mean that it was added beside it.
    await vi.waitFor(async () => expect(await row()).toEqual([[name, desc, 2]]), WAIT);
    return files;
  };
  await send('Ivanova', 'Right knee');
  const measures = { 'a|axial': [{ type: 'length', slice: 0, pts: [] }] };
  // From here on the study has marks. The next version is taken all the same, because it brings
  // images that the study already holds and no new ones.
  await api.notes.save('1.2', { partial: true, measures, updated: 1 } as never);
  const [first] = await send('Ivanova', 'Left knee');
  expect(dataSetOf(join(inbox, pathOf(1))).equals(dataSetOf(first!))).toBe(true);
  await api.db.remove('1.2');
  await send('Petrova', 'Left knee');

  // The same from a disc, which the scanner corrects once more.
  const disc = join(root, 'disc');
  mkdirSync(disc);
  for (const [i, file] of version('Petrova', 'Left hip').entries()) writeFileSync(join(disc, `${i}`), file);
  expect(await api.db.importDrop([disc])).toMatchObject({ copied: 2 });
  expect(await row()).toEqual([['Petrova', 'Left hip', 2]]);
  const [last] = await send('Petrova', 'Right hip');
  const [opened] = (await api.db.open('1.2')).files;
  // After the copy from the disc, the study must open the file that came last from the network,
  // not the copy.
  expect(dataSetOf(opened!).equals(dataSetOf(last!))).toBe(true);
  for (const [i, file] of version('Sidorova', 'Right hip').entries()) writeFileSync(join(disc, `${i}`), file);
  expect(await api.db.importDrop([disc])).toMatchObject({ copied: 2 });
  expect(await row()).toEqual([['Sidorova', 'Right hip', 2]]);

  // Taken back either way: the same images are there already, but not the last that came.
  await send('Petrova', 'Right hip');
  expect(await api.db.importDrop([disc])).toMatchObject({ copied: 2 });
  expect(await row()).toEqual([['Sidorova', 'Right hip', 2]]);
});

test('a study is the same whether its patient is named in one alphabet or in two', async () => {
  const { api, port } = await openNetworkRig();
  const named = (PatientName: string) => ({ SpecificCharacterSet: 'ISO_IR 192', PatientID: 'P5', PatientName });
  // A DICOM name holds its alphabetic and its ideographic form with "=" between them. The third
  // name leaves the first form empty, so it has no letters in common with the second. All three
  // must still join one row, whose count grows from 1 to 3.
  const names = ['Wang^XiaoDong=王^小东', 'Wang^XiaoDong', '=王^小东'];
  for (const [i, name] of names.entries()) {
    expect(await storeFiles(port, [image(i + 1, named(name))])).toEqual([0]);
    await vi.waitFor(async () => expect(await api.db.list()).toMatchObject([{ studyUid: '1.2', count: i + 1 }]), WAIT);
  }
  expect(await api.db.doubts()).toEqual([]);
});

test('a study that was copied and measured takes corrected images from the scanner, and still no new ones', async () => {
  const { api, port, root } = await openNetworkRig();
  const disc = join(root, 'disc');
  mkdirSync(disc);
  writeFileSync(join(disc, '1'), image(1, { PatientID: '7', PatientBirthDate: '19700101', PatientName: 'Ivanova' }));
  await api.db.importDrop([disc]);
  const measures = { 'a|axial': [{ type: 'length', slice: 0, pts: [] }] };
  await api.notes.save('1.2', { partial: true, measures, updated: 1 } as never);
  const corrected = { PatientID: '7', PatientBirthDate: '19700101', PatientName: 'Petrova' };
  // Image 1 is in the study already, so its corrected version is taken. Image 2 would add to a
  // study with marks and is refused, which keeps the count at 1.
  expect(await storeFiles(port, [image(1, corrected), image(2, corrected)])).toEqual([0, FAILURE]);
  await vi.waitFor(async () => expect(await api.db.list()).toMatchObject([{ patientName: 'Petrova', count: 1 }]), WAIT);
});

test('a link that breaks in the middle of an image leaves the study incomplete until the image has come', async () => {
  const { api, port, inbox } = await openNetworkRig();
  const half = dataSetOf(image(2, { PixelData: new Uint8Array(2_000_000) }));
  // The fragment is not marked as the last one, and 1,500,000 bytes are less than the pixel data
  // alone. The receiver therefore has to keep the image open in its .part file.
  const call = rawCall(port, storeOpening(), dataUnit(half.subarray(0, 1_500_000), false));
  await vi.waitFor(() => expect(filesBelow(inbox).join()).toContain('.part'), WAIT);
  await storeFiles(port, [image(1)]);
  call.socket.destroy();
  await vi.waitFor(async () => expect(await api.db.list()).toMatchObject([{ count: 1, partialFiles: true }]), WAIT);
  // Sending an image that is already there must not clear the mark of an incomplete study. Only
  // image 2, the one that was cut off, may do that.
  await storeFiles(port, [image(1)]);
  expect(await api.db.list()).toMatchObject([{ partialFiles: true }]);
  await storeFiles(port, [image(2)]);
  await vi.waitFor(async () => expect(await api.db.list()).toMatchObject([{ count: 2, partialFiles: false }]), WAIT);
});

test('a link that breaks at the very beginning of an image leaves the study incomplete until that one has come', async () => {
  const { api, port } = await openNetworkRig();
  const call = rawCall(port, storeOpening(), dataUnit(dataSetOf(image(1)), true));
  // The answer to the first image: without it the link would break there.
  await vi.waitFor(() => expect(call.pduTypes()).toHaveLength(2), WAIT);
  // The second store command on the same association is built by hand. A dataSetType of 0 says
  // that a data set follows, so the receiver is left waiting for one.
  const next = encodeCommand({
    field: COMMAND.store,
    sopClass: MR_IMAGE,
    sopInstance: '1.2.3.2',
    messageId: 2,
    dataSetType: 0,
  });
  call.socket.write(Buffer.concat(encodeFragment({ contextId: 1, isCommand: true, isLast: true, bytes: next })));
  // Twenty bytes can not hold the study, series and instance UIDs with their headers. The data
  // alone does not tell where this image belongs, yet the study must become incomplete.
  call.socket.end(dataUnit(dataSetOf(image(2)).subarray(0, 20), false));
  await vi.waitFor(async () => expect(await api.db.list()).toMatchObject([{ count: 1, partialFiles: true }]), WAIT);
  await storeFiles(port, [image(2)]);
  await vi.waitFor(async () => expect(await api.db.list()).toMatchObject([{ count: 2, partialFiles: false }]), WAIT);
});

/** A profile for storescu that offers each of these syntaxes by itself. */
function offering(...syntaxes: string[]): string[] {
  // Each syntax gets a presentation context of its own: the first is PresentationContext1 with S0,
  // the second PresentationContext2 with S1. In a shared context the receiver would pick one
  // syntax, and a refusal of the others would not show.
  const lines = [
    '[[TransferSyntaxes]]',
    ...syntaxes.map((syntax, i) => `[S${i}]\nTransferSyntax1 = ${syntax}`),
    '[[PresentationContexts]]\n[Contexts]',
    ...syntaxes.map((_, i) => `PresentationContext${i + 1} = ${MR_IMAGE}\\S${i}`),
    '[[Profiles]]\n[Test]\nPresentationContexts = Contexts\n',
  ];
  const file = join(testFolder(), 'profile');
  writeFileSync(file, lines.join('\n'));
  return ['-xf', file, 'Test'];
}

test('every syntax that the viewer reads is kept as it came; big endian alone is refused', async () => {
  const { port, inbox } = await openNetworkRig();
  const accepted = (Object.keys(SYNTAXES) as Syntax[]).filter((name) => name !== 'big endian' && name !== 'deflated');
  const sent = accepted.map((syntax, i) => {
    // The implicit and explicit syntaxes keep their plain pixels. The others get one frame filled
    // with the image's index, which is no real compressed picture, so this works only while the
    // receiver stores frames without decoding them.
    const frames = syntax.endsWith('plicit') ? undefined : [[new Uint8Array(70_000).fill(i)]];
    return dicomFile(elements(i, privateBlock('0029', 'MAKER', { '10': { vr: 'OB', value: Uint8Array.of(1, 2) } })), {
      syntax,
      frames,
    });
  });
  // High-throughput JPEG 2000 is newer than some versions of storescu.
  const known = accepted.flatMap((name, i) => (name.startsWith('HTJ2K') ? [] : i));
  const folder = testFolder();
  for (const i of known) writeFileSync(join(folder, `${i}`), sent[i]!);
  const profile = offering(...accepted.map((name) => SYNTAXES[name]));
  const { output } = await scu(
    'storescu',
    port,
    ['-d', ...profile],
    known.map((i) => join(folder, `${i}`)),
  );
  // The profile offers every syntax in the accepted list, also those for which no file is sent, so
  // the count is that of the list and not of the known ones.
  expect(output.match(/\(Accepted\)/g)).toHaveLength(accepted.length);
  for (const i of known) {
    const stored = readFileSync(join(inbox, pathOf(i)));
    expect(dataSetOf(stored).equals(dataSetOf(sent[i]!)), accepted[i]).toBe(true);
    // The preamble and the DICM prefix take 132 bytes. The pattern then looks for the transfer
    // syntax element: its number, the type UI, two length bytes, the UID with a zero byte if its
    // length is odd, and the start of the next header element. The s flag lets a length byte be a
    // line break.
    expect(stored.toString('latin1', 132, 400)).toMatch(new RegExp(`\x10\0UI..${SYNTAXES[accepted[i]!]}\0?\x02`, 's'));
  }

  const refused = await scu('storescu', port, ['-d', ...offering(SYNTAXES['big endian'])], [join(folder, '0')]);
  // The association itself is accepted; only the context in it is refused.
  expect(refused.output).toMatch(/A-ASSOCIATE-AC[\s\S]*Transfer Syntaxes Not Supported/);
});

test('marks stop no transfer that runs; what is sent later is not taken, and said', async () => {
  const { api, port, inbox, status, program } = await openNetworkRig();
  await storeFiles(port, [image(1)]);
  await vi.waitFor(async () => expect(await api.db.list()).toHaveLength(1), WAIT);
  const viewer = openFakePage(program.windows.createViewer() as FakeWindow).api;
  const gaps: StudyGaps[] = [];
  viewer.db.onGaps((_, found) => gaps.push(found));
  // The viewer reports that it shows this study, and the gaps expected further down arrive on this
  // page.
  await viewer.viewer.report(['1.2']);
  const half = dataSetOf(image(2, { PixelData: new Uint8Array(2_000_000) }));
  const call = rawCall(port, storeOpening(), dataUnit(half.subarray(0, 1_500_000), false));
  await vi.waitFor(() => expect(filesBelow(inbox).join()).toContain('.part'), WAIT);
  const measures = { 'a|axial': [{ type: 'length', slice: 1, pts: [] }] };
  // The marks are saved while image 2 is half way in. The rest of it must still be taken.
  expect(await api.notes.save('1.2', { partial: true, measures, updated: 1 } as never)).toBe(true);
  call.socket.write(dataUnit(half.subarray(1_500_000), true));
  // The exact list also shows that no .part file is left in the study's folder.
  await vi.waitFor(
    () => expect(filesBelow(join(inbox, '1.2'))).toEqual([1, 2].map((n) => join('1.2.3', `1.2.3.${n}.dcm`))),
    WAIT,
  );
  // A scanner opens an association for each series.
  expect(await storeFiles(port, [image(3)])).toEqual([0]);

  // Moves the date one hour on while timers keep running as usual. After such a pause the study no
  // longer counts as arriving, so its marks now hold: new images 4 and 5 are refused, while image
  // 1 is there already and gets 0.
  vi.setSystemTime(Date.now() + 3_600_000);
  onTestFinished(() => void vi.useRealTimers());
  expect(await storeFiles(port, [image(4), image(1), image(5)])).toEqual([FAILURE, 0, FAILURE]);
  expect((await status()).error).toBe(STUDY_HAS_MARKS);
  // The doctor who reads the study hears of it, and its row says so until the images are taken.
  await vi.waitFor(() => expect(gaps.at(-1)).toMatchObject({ refused: 2 }), WAIT);
  expect(await api.db.list()).toMatchObject([{ refused: 2 }]);
  await api.db.remove('1.2');
  expect(
    await storeFiles(
      port,
      [1, 2, 3, 4, 5].map((n) => image(n)),
    ),
  ).toEqual([0, 0, 0, 0, 0]);
  await vi.waitFor(async () => expect(await api.db.list()).toMatchObject([{ count: 5 }]), WAIT);
  // The property has to be gone from the row, not merely 0.
  expect((await api.db.list())[0]).not.toHaveProperty('refused');
});

test('a program that is started anew takes the rest of a study that is measured already', async () => {
  const { api, port, heard, root, base, program } = await openNetworkRig();
  await storeFiles(port, [image(1)]);
  await vi.waitFor(() => expect(heard.batches).toHaveLength(1), WAIT);
  const measures = { 'a|axial': [{ type: 'length', slice: 0, pts: [] }] };
  await api.notes.save('1.2', { partial: true, measures, updated: 1 } as never);
  // Stops the first receiver before the second starts, since both use the same settings and so the
  // same port.
  await program.receiver.stop();

  // The second program shares only the root folder with the first. That the study was still
  // arriving when it was marked can reach it only through the disk.
  const next = openProgramRig({ root });
  await next.program.studies.init(next.platform.paths.userData, base);
  onTestFinished(() => next.program.receiver.stop());
  await next.program.receiver.start(await next.program.receiver.settings());
  expect(await storeFiles(port, [image(2)])).toEqual([0]);
});

test('images that the disk did not take are told in the row of their study until they have come', async () => {
  const { api, port, inbox, status, heard } = await openNetworkRig();
  // Nobody can make a folder where a file lies, whoever runs the test.
  mkdirSync(join(inbox, '1.2'), { recursive: true });
  writeFileSync(join(inbox, '1.2', '1.2.4'), '');
  const others = [4, 5].map((number) => image(number, { SeriesInstanceUID: '1.2.4' }));
  // Images 4 and 5 need a folder where the file lies and fail. Images 1 and 2 go to the other
  // series on the same association and must not suffer from that.
  expect(await storeFiles(port, [others[0]!, image(1), others[1]!, image(2)])).toEqual([FAILURE, 0, FAILURE, 0]);
  await vi.waitFor(async () => expect(await api.db.list()).toMatchObject([{ count: 2, refused: 2 }]), WAIT);
  expect((await status()).error).toContain('Не удалось сохранить снимок');

  rmSync(join(inbox, '1.2', '1.2.4'));
  expect(await storeFiles(port, [others[0]!, image(1)])).toEqual([0, 0]);
  // Image 4 has come and image 5 has not, so one refusal remains. Image 1 was never refused, and
  // sending it again changes neither number.
  await vi.waitFor(async () => expect(await api.db.list()).toMatchObject([{ count: 3, refused: 1 }]), WAIT);
  expect(await storeFiles(port, [others[1]!])).toEqual([0]);
  await vi.waitFor(async () => expect(await api.db.list()).toMatchObject([{ count: 4 }]), WAIT);
  expect((await api.db.list())[0]).not.toHaveProperty('refused');
  // A batch without the property counts as not refused. The three batches left two, one and no
  // images outstanding, hence true, true, false.
  const announced = () => heard.batches.map(({ refused = false }) => refused);
  await vi.waitFor(() => expect(announced()).toEqual([true, true, false]), WAIT);
});

test('whatever a caller does wrong, nothing is written and the next one is served', async () => {
  const { port, inbox, root, status } = await openNetworkRig();
  // The program's own settings are written whenever they change.
  const filesElsewhere = () => filesBelow(root).filter((file) => !file.startsWith('appData'));
  const before = filesElsewhere();
  const accepted = [PDU.associateAccept, PDU.abort];
  // Each call has its bytes and the PDU types expected before the link closes. In the third, the
  // length 0x48 is 72: 68 fixed bytes and a 4-byte item header that claims 0xffff bytes more. In
  // the last, a PDU of 6 bytes holds a fragment that claims 0xffff. Calls that open an association
  // first see it accepted and then aborted.
  const calls: [name: string, bytes: Buffer[], answers: number[]][] = [
    ['garbage', [Buffer.from('GET / HTTP/1.1\r\n\r\n')], [PDU.abort]],
    ['a PDU of 4 GB', [Buffer.from('0100ffffffff', 'hex')], [PDU.abort]],
    ['a request that ends in its items', [Buffer.from(`010000000048${'00'.repeat(68)}2000ffff`, 'hex')], [PDU.abort]],
    ['data without an association', [dataUnit(dataSetOf(image(1)), true)], [PDU.abort]],
    ['data in another context', [storeOpening(), dataUnit(dataSetOf(image(1)), true, 3)], accepted],
    ['a fragment longer than its PDU', [storeOpening(), Buffer.from('0400000000060000ffff0100', 'hex')], accepted],
  ];
  for (const [name, bytes, answers] of calls) expect(await rawCall(port, ...bytes).closed, name).toEqual(answers);
  expect((await status()).error).toContain('не соответствуют протоколу DICOM');

  // The UIDs become folder and file names. These would climb out of the inbox, name an absolute
  // path, exceed the 64 characters that DICOM allows, or leave the study and series unnamed.
  const unusable = [
    image(1, { StudyInstanceUID: '../../out' }),
    image(1, { SeriesInstanceUID: '..' }),
    image(1, { SOPInstanceUID: '/tmp/1' }),
    image(1, { SOPInstanceUID: '1'.repeat(66) }),
    dicomFile({ SOPClassUID: MR_IMAGE, SOPInstanceUID: '1' }),
  ];
  expect(await storeFiles(port, unusable)).toEqual(unusable.map(() => FAILURE));

  const half = rawCall(
    port,
    storeOpening(),
    dataUnit(dataSetOf(image(1, { PixelData: new Uint8Array(2_000_000) })), false),
  );
  await vi.waitFor(
    () => expect(filesBelow(inbox).map((file) => basename(file))).toEqual([expect.stringMatching(/^\..{36}\.part$/)]),
    WAIT,
  );
  half.socket.destroy();
  await vi.waitFor(async () => expect((await status()).error).toBe('Соединение оборвалось'), WAIT);
  // The .part file seen above must be gone once the link has broken, or it would show up here.
  expect(filesElsewhere()).toEqual(before);
  expect(await storeFiles(port, [image(1)])).toEqual([0]);
});

test('a large image behind a long private header, sent by two callers at once, is stored once and whole', async () => {
  const { port, inbox, status } = await openNetworkRig();
  // Elements are sorted by group, so group 0019 comes before the study and series UIDs in group
  // 0020. The receiver gets 300,000 bytes before it can tell which folder the image belongs to.
  const header = privateBlock('0019', 'MAKER', { '01': { vr: 'OB', value: new Uint8Array(300_000).fill(7) } });
  // The text repeats every 21 bytes, so a lost or swapped piece would show in the comparison, as
  // it would not with equal bytes.
  const large = image(1, { ...header, PixelData: Buffer.alloc(9_000_000, 'pixels, not all alike') });
  // Both callers are told that the image was taken, though just one file remains and only one
  // image is counted.
  expect(await Promise.all([storeFiles(port, [large]), storeFiles(port, [large])])).toEqual([[0], [0]]);
  expect(filesBelow(join(inbox, '1.2'))).toHaveLength(1);
  expect(dataSetOf(join(inbox, pathOf(1))).equals(dataSetOf(large))).toBe(true);
  expect((await status()).received).toBe(1);
});

test('a folder that can not be written and a port that is taken are told, and pass', async () => {
  const { api, port, inbox, status } = await openNetworkRig();
  mkdirSync(join(inbox, '1.2'));
  writeFileSync(join(inbox, '1.2', '1.2.3'), 'in the way');
  expect(await storeFiles(port, [image(1)])).toEqual([FAILURE]);
  // The message ends in the system's error code, which starts with E and differs between
  // platforms.
  expect((await status()).error).toMatch(/^Не удалось сохранить снимок: E/);
  rmSync(join(inbox, '1.2', '1.2.3'));
  expect(await storeFiles(port, [image(1)])).toEqual([0]);

  const taken = await freePort();
  const other = createServer().listen(taken, '127.0.0.1');
  onTestFinished(() => void other.close());
  // The port is taken only once the other server listens. Without this wait the receiver might get
  // it first.
  await once(other, 'listening');
  const error = `Порт ${taken} уже занят другой программой`;
  expect(await api.net.setConfig({ enabled: true, port: taken })).toMatchObject({ running: false, error });
  expect(await api.net.echo()).toEqual({ ok: false, error: 'Приём выключен' });
  expect(await api.net.setConfig({ enabled: true, port })).toMatchObject({ running: true, error: '' });
  expect(await api.net.echo()).toEqual({ ok: true, error: '' });
});

test('a receiver whose folder or port was not there at first opens once it is', async () => {
  const { api, program, root, status } = await openNetworkRig();
  // A file lies where the folder should be, so the inbox below it can not be made. The route fails
  // for a reason of its own, a taken port, and both have to recover.
  const share = join(root, 'share');
  writeFileSync(share, 'not mounted yet');
  const [port, routePort] = [await freePort(), await freePort()];
  const other = createServer().listen(routePort, '127.0.0.1');
  await once(other, 'listening');
  // Faked before the start, so that the timer for the next attempt belongs to the fake clock.
  // Sockets and file access keep running for real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const config = { ...(await program.receiver.settings()), port, folder: join(share, 'inbox') };
  const scanner = { enabled: true, aeTitle: 'MR', senderAe: 'C', port: routePort };
  await program.receiver.start({ ...config, scanner });
  expect(await status()).toMatchObject({ running: false, error: expect.stringContaining(share) });
  rmSync(share);
  // The port must be free before the clock moves on, or the next attempt would find it still
  // taken.
  await once(other.close(), 'close');
  vi.advanceTimersByTime(20_000);
  vi.useRealTimers();
  await vi.waitFor(async () => {
    expect(await status()).toMatchObject({ running: true, error: '', direct: { running: true, error: '' } });
  }, WAIT);
  expect(await api.net.echo()).toEqual({ ok: true, error: '' });
});

test('the console route lets one caller in, outlives the general port, and feeds the viewers that show the study', async () => {
  const { api, program, port, inbox, status } = await openNetworkRig();
  const viewer = openFakePage(program.windows.createViewer() as FakeWindow).api;
  const appended: string[][] = [];
  viewer.pacs.onFiles((_, files) => appended.push(files));
  await viewer.viewer.report(['1.2']);
  // The spaces, the small letters and the exclamation mark are there to be tidied up: the settings
  // at the end of the test hold Console and MR.
  const route = { enabled: true, senderAe: ' Console ', aeTitle: 'mr!', port: await freePort() };
  expect((await api.net.setScanner({ ...route, port }))?.inputError).toMatch(/отдельный порт/);
  expect((await api.net.setScanner({ ...route, senderAe: 'консоль' }))?.inputError).toBe('Укажите AE Title консоли');
  await api.net.setScanner(route);

  // The first caller differs from the console only in the case of its letters, the second calls
  // another title. Both are rejected, and the image they send along gets no answer.
  for (const [calling, called] of [
    ['CONSOLE', 'MR'],
    ['Console', 'QUILLORA'],
  ]) {
    const stubborn = rawCall(route.port, storeOpening(calling, called), dataUnit(dataSetOf(image(9)), true));
    expect(await stubborn.closed).toEqual([PDU.associateReject]);
  }
  // This association is open before the general port closes, and its image is sent only
  // afterwards. Both it and a new call to the route must still be served.
  const open = rawCall(route.port, storeOpening('Console', 'MR'));
  await vi.waitFor(() => expect(open.pduTypes()).toEqual([PDU.associateAccept]), WAIT);
  await api.net.setConfig({ enabled: false });
  open.socket.write(dataUnit(dataSetOf(image(1)), true));
  await vi.waitFor(() => expect(open.pduTypes()).toHaveLength(2), WAIT);
  expect(await storeFiles(route.port, [image(2)], 'Console', 'MR')).toEqual([0]);
  await vi.waitFor(() => expect(appended.flat()).toEqual([1, 2].map((n) => join(inbox, pathOf(n)))), WAIT);
  expect(await status()).toMatchObject({ running: false, direct: { running: true, received: 2 } });

  const { config, direct } = (await api.net.setScanner({ enabled: false }))!;
  expect([direct.running, config.scanner]).toEqual([
    false,
    { enabled: false, senderAe: 'Console', aeTitle: 'MR', port: route.port },
  ]);
});

test('stopping waits until the open batch is in the list and in the index', async () => {
  const { program, port, inbox, indexFile } = await openNetworkRig();
  const call = rawCall(port, storeOpening(), dataUnit(dataSetOf(image(1)), true));
  // The second PDU is the answer to the image. The caller keeps its link open, so the batch is
  // still open when the receiver is stopped.
  await vi.waitFor(() => expect(call.pduTypes()).toHaveLength(2), WAIT);
  await program.receiver.stop();
  // Read at once and without polling, because both files must be complete by the time stop
  // resolves.
  expect(JSON.parse(readFileSync(join(inbox, 'received.json'), 'utf8'))).toMatchObject([{ count: 1 }]);
  expect(JSON.parse(readFileSync(indexFile, 'utf8')).studies).toMatchObject([{ studyUid: '1.2' }]);
});

test('images that came just before a crash are counted at the next start', async () => {
  const { port, root, heard, platform, inbox } = await openNetworkRig();
  await storeFiles(port, [image(1)]);
  await vi.waitFor(() => expect(heard.batches).toHaveLength(1), WAIT);
  // This run never gets to the end of its batch.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  rawCall(port, storeOpening(), dataUnit(dataSetOf(image(2)), true));
  const list = join(platform.paths.userData, 'receiving.json');
  // Waits until the folder of the study is on the list. The loop uses setImmediate, which is not
  // faked; vi.waitFor would move the fake clock on and could bring the batch to its end.
  while (!readFileSync(list, 'utf8').includes('1.2"')) await new Promise(setImmediate);
  vi.useRealTimers();

  const next = await openDatabaseRig(root);
  // Stopping first lets the new run finish what it found on the list, so the count can be checked
  // without polling.
  await next.program.receiver.stop();
  expect(await next.api.db.list()).toMatchObject([{ count: 2 }]);

  // The power was cut, too.
  writeFileSync(list, JSON.stringify({ folders: [join(inbox, '1.2')] }));
  truncateSync(join(inbox, pathOf(2)));
  const after = await openDatabaseRig(root);
  await after.program.receiver.stop();
  expect(await after.api.db.list()).toMatchObject([{ count: 1, partialFiles: true }]);
  expect(await after.api.db.open('1.2')).toMatchObject({ missing: 1 });
});

test('an image that a power cut left empty is missing until it is sent again', async () => {
  const { api, port, inbox, heard } = await openNetworkRig();
  await storeFiles(port, [image(1), image(2), image(3)]);
  await vi.waitFor(() => expect(heard.batches).toHaveLength(1), WAIT);
  truncateSync(join(inbox, pathOf(2)));
  // The emptied file is left out of the files to open and is counted as missing, although it still
  // exists on the disk.
  expect(await api.db.open('1.2')).toMatchObject({ files: [1, 3].map((n) => join(inbox, pathOf(n))), missing: 1 });
  expect(await storeFiles(port, [image(1), image(2), image(3)])).toEqual([0, 0, 0]);
  await vi.waitFor(async () => expect(await api.db.open('1.2')).toMatchObject({ missing: 0 }), WAIT);
});
