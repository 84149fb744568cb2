/*
 * Writes small DICOM files with known patient data, anonymizes them and checks both what is gone
 * and what must survive. Most tests build a file with file(), pass it through run() and open the
 * result again to read single elements; a few compare raw bytes, where decoding could hide a
 * leftover or a change. UIDs are mapped through a session, so tests that compare them between
 * files must choose whether to share one. The rest covers code pages, private blocks, screens,
 * unreadable input and overlays hidden in pixel bits.
 */
import { describe, expect, test } from 'vitest';
import { type DataSet, encodeDataSet, joinBytes, privateBlock } from '../../../../test/studies/elements.ts';
import { dicomFile, type FileOptions } from '../../../../test/studies/file.ts';
import { openDataSet } from '../../file/dataSet.ts';
import { dicomText } from '../../file/dicomText.ts';
import { items, text } from '../../file/fields.ts';
import { bValueOf, flowTags } from '../../header/privateFields.ts';
import { type AnonymizeOptions, anonymize, session } from './anonymize.ts';

/**
 * A prefix shared by all instance UIDs of the source, so that one search for 3680043 shows whether
 * an old UID is left.
 */
const ROOT = '1.2.826.0.1.3680043.9.77';
const STORAGE = '1.2.840.10008.5.1.4.1.1';
const PIXELS = Uint8Array.from({ length: 32 }, (_, i) => i * 7);

/**
 * Tags in `more` are spread last and override the defaults; the tests with compressed frames set
 * PixelData to undefined this way.
 */
const file = (more: DataSet = {}, options?: FileOptions) =>
  Buffer.from(
    dicomFile(
      {
        SOPClassUID: `${STORAGE}.4`,
        SOPInstanceUID: `${ROOT}.3`,
        StudyInstanceUID: `${ROOT}.1`,
        SeriesInstanceUID: `${ROOT}.2`,
        StudyDate: '20240305',
        Modality: 'MR',
        PatientName: 'IVANOV^IVAN',
        PatientID: 'P-778899',
        PatientBirthDate: '19610412',
        PatientSex: 'M',
        SeriesDescription: 'Knee ivanov',
        PixelData: { vr: 'OW', value: PIXELS },
        ...more,
      },
      options,
    ),
  );
/**
 * Without a mapper each call starts its own session, so two plain runs of the same file give
 * different UIDs. The output comes as pieces and is joined here.
 */
const run = (bytes: Uint8Array, options: AnonymizeOptions = {}, mapper = session()) =>
  Buffer.concat(anonymize(bytes, options, mapper));
const read = (bytes: Uint8Array, options?: AnonymizeOptions) => openDataSet(run(bytes, options), 'whole');

describe.each<FileOptions>([{}, { syntax: 'implicit' }, { syntax: 'implicit', openSequences: true }])(
  '%o',
  (coding) => {
    // The same patient data is placed at three depths: in a nested public sequence, in a private
    // sequence, and in a private element whose VR is UN.
    const hidden: DataSet = {
      PatientName: 'IVANOV^IVAN',
      ReferencedSOPInstanceUID: `${ROOT}.9`,
      CodeMeaning: 'born 12.04.1961',
      EchoTime: 12,
    };
    // Encoded as implicit whatever the file's own syntax is, since this item goes into the UN
    // element as ready bytes.
    const item = encodeDataSet(hidden, { implicit: true });
    // Covers many hiding places at once, among them the file meta group, a private group, text of
    // two bytes a letter and bytes after the last element. The item header in element 15 writes
    // its length in a single byte, so the encoded `hidden` must stay below 256 bytes.
    const source = Buffer.concat([
      file(
        {
          ReferringPhysicianName: 'PETROV',
          EvaluatorName: 'PETROV',
          PaletteColorLookupTableUID: `${ROOT}.7`,
          SoftwareVersions: '2.6.3.5.1',
          ContrastBolusAgent: 'for P-778899',
          PatientIdentityRemoved: 'NO',
          SharedFunctionalGroupsSequence: [{ MREchoSequence: [hidden] }],
          ...privateBlock('0029', 'VENDOR', { '10': { vr: 'LO', value: 'secret' } }),
          ...privateBlock('0019', 'VENDOR', {
            '0C': { vr: 'IS', value: 1000 },
            '10': { vr: 'LO', value: `Ivanov ${ROOT}.2` },
            '11': { vr: 'UI', value: `${ROOT}.8` },
            '12': { vr: 'DA', value: '19610412' },
            '13': { vr: 'OB', value: Buffer.from('\x01\x02Ivanov', 'utf16le') },
            '14': { vr: 'SQ', value: [hidden] },
            '15': { vr: 'UN', value: joinBytes([Uint8Array.of(0xfe, 0xff, 0, 0xe0, item.length, 0, 0, 0), item]) },
          }),
        },
        { ...coding, meta: { SourceApplicationEntityTitle: 'secret' } },
      ),
      Buffer.from('IVANOV, left over'),
    ]);
    // Overwrites the first bytes of the preamble, which belong to no element and would be missed
    // by a walk over the data set.
    source.write('IVANOV');

    // Zero bytes are taken out before the search so that names stored with two bytes a letter show
    // up as plain Latin text.
    test('nothing of the patient is left in the bytes', () => {
      // The digits of a new UID are random, and may hold any year.
      const left = run(source)
        .toString('latin1')
        .replaceAll(/\0|2\.25\.\d+/g, '');
      expect(left).not.toMatch(/ivan|petrov|778899|19610412|1961|3680043|secret/i);
    });

    test('the study still reads', async () => {
      // The new name is CASE, but a name found inside free text is replaced by ANON. The software
      // version looks like a UID and still has to stay, and the mark that the identity was removed
      // turns from NO to YES.
      const set = await read(source, { name: 'CASE', id: 'C-1' });
      const tags = ['00100010', '00100020', '0008103e', '00080020', '00181020', '0019100c', '00120062', '00080016'];
      expect(tags.map((tag) => text(set, `x${tag}`))).toEqual([
        'CASE',
        'C-1',
        'Knee ANON',
        '20240305',
        '2.6.3.5.1',
        '1000',
        'YES',
        `${STORAGE}.4`,
      ]);
      // A person's name at the top level is emptied and its element stays, so it is present with
      // length 0.
      expect(set.elements.x00080090!.length).toBe(0);
      expect(text(set, 'x00080018')).toMatch(/^2\.25\.\d+$/);
      // The file meta group repeats the instance UID, and both copies must be given the same new
      // one.
      expect(text(set, 'x00020003')).toBe(text(set, 'x00080018'));
      // The echo time sits two sequences deep beside patient data, which shows that items are
      // cleaned inside and not thrown away whole.
      expect(text(items(items(set, 'x52009229')[0], 'x00189114')[0]!, 'x00180081')).toBe('12');
      expect(Object.keys(set.elements)).toEqual(expect.arrayContaining(['x00191014', 'x00191015']));
      // Reading the last 32 bytes also proves that the text left over after the pixels is gone.
      expect(set.byteArray.subarray(-32)).toEqual(Buffer.from(PIXELS));
      // The vendor's group 0019 stays by default, and goes as a whole when private elements aren't
      // kept.
      expect(Object.keys((await read(source, { keepPrivate: false })).elements).join()).not.toContain('x0019');
    });
  },
);

// The rows need more than a plain comparison: Ё matches е, SS matches ß, and a name between other
// characters is found without spaces around it. The two-letter part LI is not taken out of "li.".
test.each([
  ['ISO_IR 144', 'ИВАНОВ^ПЁТР', 'Колено Иванов Петр', 'Колено ANON'],
  ['\\ISO 2022 IR 144', 'ИВАНОВ', 'Колено Иванов', 'Колено ANON'],
  ['ISO_IR 192', 'ИВАНОВ', 'иванов: колено', 'ANON: колено'],
  [undefined, 'ИВАНОВ', 'Колено Иванов', 'Колено ANON'],
  ['ISO_IR 100', 'STRAUSS^LI', 'Knie Strauß li.', 'Knie ANON li.'],
  ['GB18030', '欧阳修', '膝欧阳修膝', '膝ANON膝'],
])('under %s the name %s leaves "%s"', async (SpecificCharacterSet, PatientName, SeriesDescription, expected) => {
  const set = await read(file({ SpecificCharacterSet, PatientName, SeriesDescription }));
  expect(dicomText(set, 'x0008103e')).toBe(expected);
});

test('a name is found in a Cyrillic code page that the file does not declare', async () => {
  // The name's bytes return in the description each 0x20 higher, as lower case, so comparing bytes
  // directly would miss them.
  const [upper, lower] = [Buffer.from('c8c2c0cdcec2', 'hex'), Buffer.from('5432b7e8e2e0edeee220', 'hex')];
  const set = await read(file({ PatientName: upper, SeriesDescription: lower }));
  expect(text(set, 'x0008103e')).toBe('T2·ANON');
});

test.each([
  ['ISO_IR 192', 'utf8'],
  ['ISO_IR 144', 'iso-8859-5'],
  ['ISO_IR 100', 'windows-1251'],
])('under %s a name in %s takes nothing out of a finding', async (SpecificCharacterSet, written) => {
  // The distance from a letter's Unicode number to its byte: А is 0x410, which gives 0xB0 in
  // iso-8859-5 and 0xC0 in windows-1251. This holds for А to я but not for Ё in windows-1251, so
  // the test strings avoid that letter. For utf8 there is no offset.
  const offset = { 'iso-8859-5': 0x360, 'windows-1251': 0x350 }[written];
  const encoded = (text: string) =>
    offset ? Buffer.from([...text].map((one) => one.charCodeAt(0) - (one > 'z' ? offset : 0))) : Buffer.from(text);
  // "слева" ends with the letters of the given name Ева, so a search that ignores word boundaries
  // would cut into the finding.
  const description = encoded('ПОЛОСТЬ, контур, слева, СКЛЕРОЗ');
  const set = await read(
    file({ SpecificCharacterSet, PatientName: encoded('Чижова^Ева'), SeriesDescription: description }),
  );
  // The raw bytes are compared because the declared character set doesn't always match the one
  // used for writing, and decoded text would then differ from the original.
  const { dataOffset, length } = set.elements.x0008103e!;
  expect(Buffer.from(set.byteArray.subarray(dataOffset, dataOffset + length)).includes(description)).toBe(true);
});

// Without a declared character set the Cyrillic letters can't be written, and each of the four
// becomes a question mark.
test.each([
  ['ISO_IR 192', 'Ёжик'],
  ['ISO_IR 144', 'Ёжик'],
  [undefined, '????'],
])('a Cyrillic new name under %s', async (SpecificCharacterSet, expected) => {
  expect(dicomText(await read(file({ SpecificCharacterSet }), { name: 'Ёжик' }), 'x00100010')).toBe(expected);
});

test.each<[string, DataSet]>([
  ['UIH', privateBlock('0065', 'Image Private Header', { '09': { vr: 'FD', value: 800 } })],
  ['SIEMENS', privateBlock('0019', 'SIEMENS MR HEADER', { '0C': { vr: 'IS', value: 800 } })],
  ['SIEMENS', privateBlock('0051', 'SIEMENS MR HEADER', { '14': { vr: 'LO', value: 'v150in' } })],
  ['GE MEDICAL SYSTEMS', privateBlock('0019', 'GEMS_ACQU_01', { CC: { vr: 'SS', value: 1500 } })],
  ['Philips', privateBlock('2001', 'PHILIPS IMAGING DD 001', { '03': { vr: 'FL', value: 800 } })],
])('the b-value or velocity of %s stays', async (Manufacturer, block) => {
  const source = file({ Manufacturer, ...block });
  const values = (set: Awaited<ReturnType<typeof read>>) => [bValueOf(set), flowTags(set)];
  const before = values(await openDataSet(source, 'whole'));
  // Without this check the test would also pass if neither value could be read before and after.
  expect(before.some((value) => value !== undefined)).toBe(true);
  expect(values(await read(source))).toEqual(before);
});

test('UIDs agree within one export and differ between two', async () => {
  const mapper = session();
  const studyOf = async (bytes: Buffer) => text(await openDataSet(bytes), 'x0020000d');
  // Sharing the mapper keeps two files of one study together; the last run gets a fresh session
  // and so another study UID.
  const first = await studyOf(run(file(), {}, mapper));
  expect(await studyOf(run(file({ SOPInstanceUID: `${ROOT}.4` }), {}, mapper))).toBe(first);
  expect(await studyOf(run(file()))).not.toBe(first);
});

test('compressed pixels stay byte for byte', () => {
  const source = file({ PixelData: undefined }, { syntax: 'JPEG 2000', frames: [[PIXELS, PIXELS]] });
  // These are the bytes of the tag 7FE0,0010 in little endian. The comparison runs from there to
  // the end of the file, so it includes the element's header and the frame items as well as the
  // frames.
  const pixels = source.subarray(source.indexOf(Buffer.from('e07f1000', 'hex')));
  expect(run(source).subarray(-pixels.length)).toEqual(pixels);
});

test('the strict profile leaves no date, sex or study name', async () => {
  const more = { StudyDescription: 'Knee', AcquisitionDateTime: '20240305101010', PatientAge: '062Y' };
  const set = await read(file(more, { syntax: 'implicit' }), { strict: true, study: 'Demo' });
  const tags = ['x00080020', 'x0008002a', 'x00081030', 'x00100040', 'x00101010'];
  // The study date is replaced by a fixed one, 20200101, while the acquisition time, sex and age
  // read as empty. The description comes from the `study` option.
  expect(tags.map((tag) => text(set, tag))).toEqual(['20200101', '', 'Demo', '', '']);
});

// BurnedInAnnotation NO overrules the secondary capture class and the ultrasound modality, and a
// position in the patient overrules colour and conversion. PROT must be a whole word, so PROTON
// passes.
test.each<[DataSet, boolean]>([
  [{ BurnedInAnnotation: 'YES' }, true],
  [{ SOPClassUID: `${STORAGE}.88.22` }, true],
  [{ SOPClassUID: `${STORAGE}.7` }, true],
  [{ SOPClassUID: `${STORAGE}.7`, BurnedInAnnotation: 'NO' }, false],
  [{ ImageType: ['DERIVED', 'SECONDARY', 'PROT'] }, true],
  [{ ImageType: ['DERIVED', 'SECONDARY', 'PROTON'] }, false],
  [{ ProtocolName: 'Screen Save' }, true],
  [{ Modality: 'US' }, true],
  [{ SOPClassUID: `${STORAGE}.3.1` }, true],
  [{ Modality: 'US', BurnedInAnnotation: 'NO' }, false],
  [{ ConversionType: 'SD' }, true],
  [{ ConversionType: 'WSD', ImagePositionPatient: [0, 0, 0] }, false],
  [{ PhotometricInterpretation: 'RGB' }, true],
  [{ PhotometricInterpretation: 'RGB', ImagePositionPatient: [0, 0, 0] }, false],
])('%o is refused as a screen: %s', (more, refused) => {
  if (refused) expect(() => run(file(more))).toThrow(expect.objectContaining({ code: 'SCREEN' }));
  // A refused file must still go through once the caller allows screens; the others pass with the
  // option turned off.
  expect(run(file(more), { screens: refused }).length).toBeGreaterThan(0);
});

test.each([
  [Buffer.from('short'), 'нет заголовка DICOM'],
  [file({}, { syntax: 'big endian' }), 'формат Big Endian не поддерживается'],
  [file({}, { syntax: 'deflated' }), 'сжатый формат Deflate не поддерживается'],
  [file().subarray(0, -5), 'файл не разобран: '],
])('unreadable file %#', (bytes, message) => {
  // Only a part of the message has to match, which is why the row for the cut file gives just the
  // beginning. That file lacks its last 5 bytes, so its pixel data is shorter than its declared
  // length.
  expect(() => run(bytes)).toThrow(message);
});

test('an overlay in the free bits of the pixels goes with its description', async () => {
  // Pixels use bits 0 to 11 of 16, which leaves bits 12 to 15 for an overlay.
  const layout = { BitsAllocated: 16, BitsStored: 12, HighBit: 11 };
  const pixels = { vr: 'OW', value: Uint8Array.of(0x34, 0x12, 0xff, 0xff) };
  const bitsOf = async (overlay: DataSet) => {
    const set = await read(file({ ...layout, ...overlay, PixelData: pixels }));
    const { dataOffset, length } = set.elements.x7fe00010!;
    return [...set.byteArray.subarray(dataOffset, dataOffset + length)];
  };
  // The overlay sits in bit 12, so the free bits are cleared: 0x1234 becomes 0x0234 and 0xFFFF
  // becomes 0x0FFF, low byte first.
  expect(await bitsOf({ '60000100': { vr: 'US', value: 16 }, '60000102': { vr: 'US', value: 12 } })).toEqual([
    0x34, 0x02, 0xff, 0x0f,
  ]);
  // An overlay of 1 allocated bit isn't stored among the pixel bits, so the pixels must stay
  // untouched.
  expect(await bitsOf({ '60000100': { vr: 'US', value: 1 } })).toEqual([0x34, 0x12, 0xff, 0xff]);
});

test('a name of two bytes a letter is found where its letters have no zeros', async () => {
  // In UTF-16 these Cyrillic letters have 0x04 as their high byte, unlike Latin ones with 0x00, so
  // looking for zeros wouldn't reveal the encoding.
  const wide = Buffer.from('Тростянецкая', 'utf16le');
  const set = await read(
    file({
      SpecificCharacterSet: 'ISO_IR 192',
      PatientName: 'Тростянецкая^Агриппина',
      ...privateBlock('0019', 'VENDOR', {
        '10': { vr: 'UN', value: wide },
        '11': { vr: 'LO', value: wide },
        '12': { vr: 'LO', value: 'Катушка' },
      }),
    }),
  );
  // Both elements with the wide name go, whatever their VR, and the harmless text beside them
  // stays. The prefix leaves out the block's creator, x00190010.
  expect(Object.keys(set.elements).filter((tag) => tag.startsWith('x00191'))).toEqual(['x00191012']);
});

test.each([
  ['run lengths', '1.2.840.10008.1.2.5', Uint8Array.of(1, 0, 0, 0), true],
  [
    'a picture of 16 bits',
    '1.2.840.10008.1.2.4.70',
    Uint8Array.of(0xff, 0xd8, 0xff, 0xc3, 0, 11, 16, 0, 1, 0, 1, 1),
    true,
  ],
  [
    'a picture of 12 bits',
    '1.2.840.10008.1.2.4.70',
    Uint8Array.of(0xff, 0xd8, 0xff, 0xc3, 0, 11, 12, 0, 1, 0, 1, 1),
    false,
  ],
])('an overlay that was compressed with the pixels can’t be cleared: %s', (_, TransferSyntaxUID, frame, refused) => {
  // The overlay claims 16 allocated bits and so lies among the pixel bits, which can't be masked
  // once they are compressed.
  const layout = { BitsAllocated: 16, BitsStored: 12, HighBit: 11, '60000100': { vr: 'US', value: 16 } };
  const bytes = file({ ...layout, PixelData: undefined }, { frames: [[frame]], meta: { TransferSyntaxUID } });
  // A picture coded with 12 bits has no room for the overlay's bits, so its frame passes
  // unchanged.
  if (refused) expect(() => run(bytes)).toThrow('снимок экрана');
  else expect(run(bytes).includes(Buffer.from(frame))).toBe(true);
});
