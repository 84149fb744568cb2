/*
 * Tests the list of elements and the protocol on whole files that makeStudy builds in memory, so
 * reading, lookup and wording are tested together. fileOf makes the bytes; listed passes them to
 * listElements and keys the entries by tag, while protocolOf passes them to readProtocol and
 * writes each row as one line of text. Most expectations name only the entries or rows in
 * question, because the files also hold elements that the tests didn't ask for.
 */
import { expect, test } from 'vitest';
import { type DataSet, joinBytes } from '../../../../test/studies/elements.ts';
import { makeStudy, type SeriesDescription } from '../../../../test/studies/study.ts';
import type { TagEntry } from '../../../base/records/headers.ts';
import { listElements } from './listElements.ts';
import { readProtocol, type SeriesFacts } from './readProtocol.ts';

/**
 * Builds a study of one series and takes its first file. The tags come last and replace any in the
 * series description.
 */
async function fileOf(tags: DataSet, series: SeriesDescription = {}): Promise<Uint8Array> {
  const [file] = await makeStudy({ series: [{ ...series, tags }] });
  return file!.bytes;
}

/**
 * Only the outermost elements get a key; those in sequences stay in the items of their entry.
 */
const byTag = (entries: TagEntry[]) => Object.fromEntries(entries.map((entry) => [entry.tag, entry]));
const listed = async (...of: Parameters<typeof fileOf>) => byTag(await listElements(await fileOf(...of)));
/**
 * More than the 32 numbers that a value shows, so the list must be cut and end in "…".
 */
const counted = Array.from({ length: 40 }, (_, i) => i);

// The same values must come out of each syntax. The implicit one stores no types, so there they
// have to come from the dictionary.
test.each(['explicit', 'implicit', 'big endian', 'deflated'] as const)(
  'elements have readable values in syntax "%s"',
  async (syntax) => {
    // Picks the edges: a date of only a year, times with and without seconds, and 0.1 + 0.2, which
    // needs rounding to become 0.3. The pixels are declared signed, or −7 would be read as a large
    // positive number. The bytes 24 and 129 are 0018 and 0081 in hexadecimal; big endian swaps
    // each pair.
    const tags: DataSet = {
      SpecificCharacterSet: 'ISO_IR 144',
      StudyDate: '20240305',
      SeriesDate: '2024',
      StudyTime: '0930',
      SeriesTime: '093015.5',
      PatientName: 'Ёлкин^Пётр',
      EchoTime: 90.5,
      DiffusionBValue: 0.1 + 0.2,
      PixelRepresentation: 1,
      SmallestImagePixelValue: -7,
      LargestImagePixelValue: 1200,
      RegionFlags: 4294967295,
      RedPaletteColorLookupTableDescriptor: counted,
      SelectorAttribute: {
        vr: 'AT',
        value: Uint8Array.of(...(syntax === 'big endian' ? [0, 24, 0, 129] : [24, 0, 129, 0])),
      },
    };
    const found = await listed(tags, { syntax });
    // Keeps the values alone, to compare them in one go.
    const values = Object.fromEntries(Object.entries(found).map(([tag, { value }]) => [tag, value]));
    expect(values).toMatchObject({
      '0008,0020': '05.03.2024  (20240305)',
      '0008,0021': '2024',
      '0008,0030': '09:30  (0930)',
      '0008,0031': '09:30:15  (093015.5)',
      '0010,0010': 'Ёлкин^Пётр',
      '0018,6016': '4294967295',
      '0018,9087': '0.3',
      '0028,0106': '-7',
      '0028,1101': `${counted.slice(0, 32).join(' \\ ')} …`,
      '0072,0026': '(0018,0081)',
      '7FE0,0010': 'данные, 8192 байт',
    });
    expect(found['0018,0081']).toMatchObject({ name: 'EchoTime', ru: 'TE (время эха)', vr: 'DS', value: '90.5' });
    expect(found['0002,0010']).toMatchObject({ name: 'TransferSyntaxUID', ru: 'Синтаксис передачи' });
  },
);

test('sequences, private elements and bytes show what can be shown of them', async () => {
  // Longer than the 2000 characters that a text may show.
  const long = 'a'.repeat(3000);
  // Of the two private values of type "UN", the letters pass for a text, while the bytes 1 to 4
  // are control characters and are only described. The empty EchoTime and the single byte for a
  // two-byte number must not stop the listing.
  const found = await listed({
    SpecificCharacterSet: 'ISO_IR 144',
    AdditionalPatientHistory: long,
    ReferencedStudySequence: [{ PatientComments: 'Жалоб нет' }, {}],
    '00190010': 'GEMS_ACQU',
    '0019109C': { vr: 'UN', value: new TextEncoder().encode('fse ') },
    '0019109D': { vr: 'UN', value: Uint8Array.of(1, 2, 3, 4) },
    EchoTime: { vr: 'FD', value: null },
    PixelSpacing: { vr: 'US', value: Uint8Array.of(9) },
  });
  const { items, value } = found['0008,1110']!;
  // An opened sequence has items in place of a value, and its empty item stays as an empty list,
  // so the positions still match the file.
  expect([value, items?.length, items?.[0]?.[0]?.value, items?.[1]]).toEqual([undefined, 2, 'Жалоб нет', []]);
  expect(found['0010,21B0']!.value).toBe(long.slice(0, 2000));
  expect(found['0019,109C']).toMatchObject({ name: 'частный тег', ru: '', vr: 'UN', value: 'fse' });
  expect(found['0019,109D']).toMatchObject({ value: 'двоичные данные, 4 байт', described: true });
  expect(found['0018,0081']!.value).toBe('');
});

test('an empty text before the next item of a sequence is no sequence', async () => {
  // Without types, the reader can take an empty value for a sequence when the mark of an item
  // follows. The type from the dictionary decides: "LT" with length 0 is an empty text.
  const found = await listed({ ReferencedStudySequence: [{ PatientComments: null }, {}] }, { syntax: 'implicit' });
  expect(found['0008,1110']!.items![0]).toMatchObject([{ vr: 'LT', value: '' }]);
});

test('what fills a file up after its pixels hides none of its elements', async () => {
  // Zeros behind the pixels must change nothing, so the padded file is compared with the same file
  // as it was.
  const file = await fileOf({});
  expect(await listElements(joinBytes([file, new Uint8Array(512)]))).toEqual(await listElements(file));
});

/**
 * Leaves out the rows for the slices and the b-values.
 */
const NO_SERIES: SeriesFacts = { slices: 0, bValues: [] };

/** "label: value" of each row, and nothing that the other rows of a plain file say. */
async function protocolOf(tags: DataSet, series: SeriesDescription = {}, facts = NO_SERIES): Promise<string[]> {
  const rows = await readProtocol(await fileOf(tags, series), facts);
  return rows.map(({ section, label, value }) => `${section} / ${label}: ${value}`);
}

test('the protocol gives sizes, gaps and times as the doctor reads them', async () => {
  // 119.7 s must round up to a full minute, and 5.5 mm between slices of 5 mm leaves a gap of 0.5
  // mm.
  const tags = { SpacingBetweenSlices: 5.5, AcquisitionDuration: 119.7, PixelSpacing: [0.4688, 0.4688] };
  const facts = { slices: 20, bValues: [0, 1000] };
  const rows = await protocolOf(tags, { rows: 512, thickness: 5 }, facts);
  expect(rows).toEqual(
    expect.arrayContaining([
      'Время и контраст / Время сбора: 2:00 мин',
      'Геометрия / Промежуток (Spacing): 0,5 мм',
      'Геометрия / Срезов в серии: 20',
      'Геометрия / Размер пикселя: 0,469 × 0,469 мм',
      'Геометрия / FOV: 24 × 24 см',
      'Геометрия / Воксель: 0,469 × 0,469 × 5 мм',
      'Диффузия / b-факторы серии: 0, 1000 с/мм²',
    ]),
  );
  // A difference of 0.004 mm is under the limit of 0.005 and counts as no gap.
  const close = await protocolOf({ SpacingBetweenSlices: 5.004 }, { thickness: 5 });
  expect(close.join()).not.toMatch(/Промежуток|b-факторы|Срезов/);
});

/**
 * The owners' names have a suffix here, since owned looks for the name anywhere in the text of
 * element 0010 of the group.
 */
const GE: DataSet = { Manufacturer: 'GE MEDICAL SYSTEMS', '00190010': 'GEMS_ACQU_01', '00430010': 'GEMS_PARM_01' };

// A text must occur somewhere in the protocol. The patterns with "(?!" demand the opposite: they
// match only if the word occurs nowhere.
test.each<[string, DataSet, string | RegExp]>([
  ['codes with their meaning', { ScanningSequence: ['SE', 'IR'] }, 'Тип: спин-эхо (SE), инверсия-восстановление (IR)'],
  ['an unknown code', { ScanOptions: ['FS', 'NEW'] }, 'Опции: Fat Sat (FS), NEW'],
  ['no variant', { SequenceVariant: 'NONE' }, /^(?!.*Вариант)/],
  ['acceleration of a GE scanner', { ...GE, '00431083': { vr: 'DS', value: [0.5, 1] } }, 'ASSET / ARC (GE): 2 × 1'],
  ['none', { ...GE, '00431083': { vr: 'DS', value: 1 } }, /^(?!.*ASSET)/],
  ['its own sequence', { ...GE, '0019109C': { vr: 'LO', value: 'fse-xl' } }, 'последовательность GE: fse-xl'],
  ['its duration', { ...GE, '0019105A': { vr: 'FL', value: 125e6 } }, 'Время сбора: 2:05 мин'],
  [
    "another maker's element",
    { ...GE, '00190010': 'OTHER', '0019109C': { vr: 'LO', value: 'x' } },
    /^(?!.*последовательность GE)/,
  ],
  [
    'the time of a Siemens scanner',
    { Manufacturer: 'SIEMENS', '00510010': 'SIEMENS MR HEADER', '0051100A': { vr: 'LO', value: 'TA 01:54' } },
    'Время сбора: 01:54',
  ],
  [
    "the image's own thickness, not that of its source",
    { SliceThickness: 5, SourceImageSequence: [{ SliceThickness: 1 }] },
    'Толщина среза: 5 мм',
  ],
])('the protocol tells %s', async (_, tags, expected) => {
  // One line for all rows, because the dot in the patterns doesn't go past a line break.
  const text = (await protocolOf(tags)).join('; ');
  // Only brackets are escaped; an expected text with other signs special to patterns would need
  // more.
  expect(text).toMatch(expected instanceof RegExp ? expected : new RegExp(expected.replace(/[()]/g, '\\$&')));
});

test('the duration that a GE scanner keeps for itself is read without its type too', async () => {
  // The implicit syntax drops the "FL", so the type must come from the call in duration; 125000000
  // microseconds are 2:05.
  const rows = await protocolOf({ ...GE, '0019105A': { vr: 'FL', value: 125e6 } }, { syntax: 'implicit' });
  expect(rows).toContain('Время и контраст / Время сбора: 2:05 мин');
});

test('the protocol of an enhanced file is found in its functional groups, that of a CT has its tube', async () => {
  expect(await protocolOf({ KVP: 120 }, { modality: 'CT' })).toContain('Сканирование / Напряжение: 120 кВ');
  // These values stand two sequences deep, within the depth that scanValues searches.
  const timing = { MRTimingAndRelatedParametersSequence: [{ RepetitionTime: 3000 }] };
  const modifier = { MRModifierSequence: [{ ParallelAcquisition: 'YES', ParallelAcquisitionTechnique: 'SENSE' }] };
  const rows = await protocolOf({}, { layout: 'enhanced', slices: 2, sharedGroups: { ...timing, ...modifier } });
  expect(rows).toContain('Время и контраст / TR: 3000 мс');
  expect(rows).toContain('Ускорение / Параллельный сбор: SENSE');
});
