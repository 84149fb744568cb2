/*
 * Checks what a reader learns from image headers, by building small studies in memory, reading
 * them back and comparing the resulting records. Plain tables cover single attributes, where a row
 * overrides a few tags of a default series and names the fields that must follow. The later tests
 * take whole files: enhanced ones with frame groups, copies, wrong or missing syntax, and bytes
 * that hold no picture. Most go through `readImage` or `readImages`; tests about phases use
 * `grouped`, because series exist only after images were put together. The tests share constants
 * but no changing state, so their order doesn't matter.
 */
import { expect, test } from 'vitest';
import { type DataSet, encodeDataSet, privateBlock } from '../../../test/studies/elements.ts';
import { SYNTAXES } from '../../../test/studies/file.ts';
import { grouped } from '../../../test/studies/grouped.ts';
import { noDecoder, readImage, readImages } from '../../../test/studies/images.ts';
import { makeStudy, type SeriesDescription } from '../../../test/studies/study.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import { parseDicom } from '../parseDicom.ts';
import { isDsc } from '../recognising/dynamics.ts';
import { hasRecordedName } from '../recognising/recordedName.ts';

/**
 * Spread into a series to mark its file as written by the program itself. It touches the file's
 * meta group and nothing else, which the digest test below relies on.
 */
const OWN = { meta: { ImplementationVersionName: 'QUILLORA' } };
/**
 * Stored in thousandths: with a slope of 1 in the file, the record must come out with slope 0.001,
 * centre 500 / 1000 = 0.5 and width 1000 / 1000 = 1.
 */
const OWN_EADC = {
  ImageType: ['DERIVED', 'SECONDARY', 'EADC'],
  RescaleType: 'x1000',
  WindowCenter: 500,
  WindowWidth: 1000,
};

/** Centimetres for each pixel. */
const REGION: DataSet = {
  RegionSpatialFormat: 1,
  PhysicalUnitsXDirection: 3,
  PhysicalUnitsYDirection: 3,
  PhysicalDeltaX: 0.01,
  PhysicalDeltaY: 0.02,
};
/**
 * Takes the ordinary pixel spacing away, so that a spacing in the record can come from the regions
 * alone. X gives the column spacing and Y the row spacing, in millimetres: 0.01 cm becomes 0.1 and
 * 0.02 cm becomes 0.2. The two deltas differ so that swapped axes would show.
 */
const scanned = (...regions: DataSet[]): SeriesDescription => ({
  tags: { PixelSpacing: undefined, SequenceOfUltrasoundRegions: regions },
});

// A row holds its title, what differs from the default series, and the part of the record that
// must result. Rows that expect 0, `undefined` or an empty text matter as much as the others: they
// keep half-given or foreign values from being taken for real ones.
test.each<[string, SeriesDescription, Partial<ImageRecord>]>([
  ['a name', { tags: { PatientName: 'IVANOV^IVAN^^^' } }, { patientName: 'IVANOV IVAN' }],
  [
    'numbers with letters of the declared set',
    { tags: { SpecificCharacterSet: 'ISO_IR 144', PatientID: 'МР-7', AccessionNumber: 'А12/3' } },
    { patientId: 'МР-7', accession: 'А12/3' },
  ],
  [
    'no UIDs',
    { tags: { StudyInstanceUID: null, SeriesInstanceUID: undefined } },
    { studyUid: 'unknown', seriesUid: 'unknown' },
  ],
  ['ultrasound', scanned(REGION), { rowSpacing: 0.2, colSpacing: 0.1 }],
  ['ultrasound beside its Doppler curve', scanned(REGION, { ...REGION, RegionSpatialFormat: 3 }), { colSpacing: 0 }],
  ['one spacing', { tags: { PixelSpacing: '0.5' } }, { rowSpacing: 0, colSpacing: 0 }],
  ['a decimal comma', { tags: { PixelSpacing: ['1,5', '1,5'] } }, { rowSpacing: 0, colSpacing: 0 }],
  [
    'half a place',
    { tags: { ImagePositionPatient: ['1', '2'], ImageOrientationPatient: [1, 0, 0, 0, 1] } },
    { position: undefined, rowDir: undefined, colDir: undefined },
  ],
  [
    'a projection with its magnification',
    { modality: 'CR', spacing: 0.15, tags: { EstimatedRadiographicMagnificationFactor: 1.1 } },
    { rowSpacing: 0.15 / 1.1, onDetector: false },
  ],
  ['a projection without', { modality: 'CR', spacing: 0.15 }, { colSpacing: 0.15, onDetector: true }],
  [
    'a calibrated projection',
    { modality: 'DX', spacing: 0.15, tags: { PixelSpacing: [0.15, 0.15], PixelSpacingCalibrationType: 'FIDUCIAL' } },
    { colSpacing: 0.15, onDetector: false },
  ],
  [
    'GE b-value',
    { tags: privateBlock('0043', 'GEMS_PARM_01', { 39: { vr: 'IS', value: [1000001000, 8, 0, 0] } }) },
    { bValue: 1000 },
  ],
  [
    'Philips b-value',
    { syntax: 'big endian', tags: privateBlock('2001', 'Philips Imaging DD 001', { '03': { vr: 'FL', value: 800 } }) },
    { bValue: 800 },
  ],
  ['Siemens b-value without private elements', { tags: { SequenceName: '*ep_b1000#3' } }, { bValue: 1000 }],
  [
    'no b-value of a map',
    { tags: { SequenceName: '*ep_b1000t', ImageType: ['DERIVED', 'PRIMARY', 'DIFFUSION', 'ADC'] } },
    { bValue: undefined },
  ],
  [
    'UIH b-value',
    { tags: { Manufacturer: 'UIH', ...privateBlock('0065', 'UIH', { '09': { vr: 'FD', value: 600 } }) } },
    { bValue: 600 },
  ],
  [
    'nothing in what another maker keeps under the same numbers',
    {
      tags: {
        ...privateBlock('0019', 'HMC', { '0C': { vr: 'LO', value: '2DFSE' }, '8A': { vr: 'LO', value: '7' } }),
        ...privateBlock('0043', 'HMC', { '39': { vr: 'IS', value: 500 } }),
      },
    },
    { bValue: undefined, gain: '' },
  ],
  ['a field in gauss', { tags: { MagneticFieldStrength: 15000 } }, { field: 1.5 }],
  [
    'GE private blocks wherever they lie',
    {
      tags: {
        Manufacturer: 'GE MEDICAL SYSTEMS',
        ...privateBlock('0019', 'GEMS_ACQU_01', { '9E': { vr: 'LO', value: 'EFGRE3D' } }, '11'),
        ...privateBlock('0043', 'GEMS_PARM_01', { '2F': { vr: 'SS', value: 3 } }, '12'),
      },
    },
    { pulseSequenceName: 'EFGRE3D', geComponent: 3 },
  ],
  [
    'a slow flow that looks like a text when it has no type',
    {
      syntax: 'implicit',
      tags: { Manufacturer: 'GE', ...privateBlock('0019', 'GEMS_ACQU_01', { CC: { vr: 'SS', value: 50 } }) },
    },
    { flow: { geVenc: 50 } },
  ],
  [
    'the velocity encoding of an enhanced file, also for the magnitudes that lack it',
    {
      layout: 'enhanced',
      phases: 2,
      // Phase 0 gets no encoding of its own, like a magnitude. `withVenc` takes the larger
      // absolute end, 120 of -120 and 120, and `frameRecords` then hands that flow to siblings
      // that have none.
      frameGroups: ({ phase }) => ({
        MRVelocityEncodingSequence: phase
          ? [{ VelocityEncodingMinimumValue: -120, VelocityEncodingMaximumValue: 120 }]
          : undefined,
      }),
    },
    { flow: { venc: 120 } },
  ],
  [
    'the clock of a series without a time of its own',
    { tags: { SeriesTime: undefined, SeriesDate: undefined, AcquisitionTime: '143012.5' } },
    { seriesClock: { date: '20240131', time: '143012.5' }, acquisitionTime: 143012.5 },
  ],
  [
    'half a window, which is none',
    { tags: { WindowCenter: undefined, WindowWidth: 300 } },
    { windowFromFile: false, windowWidth: 1 },
  ],
  ['ADC map', { description: 'ADC map' }, { isAdc: true, isEadc: false }],
  ['Apparent Diffusion Coefficient', { description: 'Apparent Diffusion Coefficient' }, { isAdc: true, isEadc: false }],
  ['HEADCOIL', { description: 'HEADCOIL' }, { isAdc: false, isEadc: false }],
  ['DWI_EADC', { description: 'DWI_EADC' }, { isAdc: false, isEadc: true }],
  ['EXP ADC', { description: 'EXP ADC' }, { isAdc: false, isEadc: true }],
  ['diffusion in expiration', { description: 'DWI_exp' }, { isAdc: false, isEadc: false }],
  [
    'the exponential map by its whole name',
    { description: 'Exponential Apparent Diffusion Coefficient' },
    { isAdc: false, isEadc: true },
  ],
  [
    'an ADC map without the word',
    { description: 'dDWI_3b', tags: { ImageType: ['DERIVED', 'PRIMARY', 'ADC_SE', 'ADC', 'SE'] } },
    { isAdc: true, isEadc: false },
  ],
  [
    'an exponential map that an earlier version saved',
    { ...OWN, tags: { ...OWN_EADC, RescaleSlope: 1, RescaleIntercept: 0 } },
    { isEadc: true, isAdc: false, slope: 0.001, windowCenter: 0.5, windowWidth: 1, padding: 0 },
  ],
  [
    'an ADC map that the program saved',
    { ...OWN, description: 'x', tags: { ImageType: ['DERIVED', 'SECONDARY', 'ADC'], RescaleType: '10-6 mm2/s' } },
    { isAdc: true, adcCalculated: true, padding: 0 },
  ],
  [
    'a saved subtraction',
    {
      description: 'SUB S-3 x',
      tags: {
        ImageType: ['DERIVED', 'SECONDARY', 'MODULUS SUBTRACT', 'SUB'],
        NumberOfTemporalPositions: 4,
        DerivationDescription: 'Quillora pixel-by-pixel subtraction; 2-1',
        SourceImageSequence: [
          { ReferencedSOPInstanceUID: '1.1' },
          { ReferencedSOPInstanceUID: '1.2', PurposeOfReferenceCodeSequence: [{ CodeValue: '121321' }] },
        ],
      },
    },
    {
      subtractionPhases: 4,
      subtractionMask: '1.2#',
      subtractionDerivation: 'Quillora pixel-by-pixel subtraction; 2-1',
    },
  ],
])('the header tells %s', async (_, series, expected) => {
  // Fields that a row doesn't name are not compared, so a new field in the record breaks no row
  // here.
  expect(await readImage(series)).toMatchObject(expected);
});

/**
 * Declares a compressed transfer syntax. The rows that use it look at the image type alone, not at
 * pixels.
 */
const PACKED = { meta: { TransferSyntaxUID: SYNTAXES.RLE } };

// The last column is the image type after reading. The first three rows turn back into originals,
// and further values such as M and NORM stay. The rest carry one sign each that must keep them
// derived: a telling name, a type value, a derivation text, a lossy mark or the class of a
// captured screen.
test.each<[string, SeriesDescription, string]>([
  [
    'compressed by an archive',
    { ...PACKED, tags: { ImageType: 'DERIVED\\SECONDARY\\M\\NORM' } },
    'ORIGINAL\\PRIMARY\\M\\NORM',
  ],
  [
    'unpacked again',
    { tags: { ImageType: 'DERIVED\\PRIMARY', DerivationDescription: 'Lossless JPEG compression, selection value 1' } },
    'ORIGINAL\\PRIMARY',
  ],
  ['unpacked again without a word', { tags: { ImageType: 'DERIVED\\SECONDARY' } }, 'ORIGINAL\\PRIMARY'],
  [
    'a sum that only its name tells',
    { description: 'MIP cor', tags: { ImageType: 'DERIVED\\SECONDARY' } },
    'DERIVED\\SECONDARY',
  ],
  ['a reformat', { ...PACKED, tags: { ImageType: 'DERIVED\\SECONDARY\\MPR' } }, 'DERIVED\\SECONDARY\\MPR'],
  [
    'a mean that was compressed later',
    { ...PACKED, tags: { ImageType: 'DERIVED\\SECONDARY', DerivationDescription: 'Lossless compression [Mean of 3]' } },
    'DERIVED\\SECONDARY',
  ],
  [
    'changed by its compression',
    { ...PACKED, tags: { ImageType: 'DERIVED\\SECONDARY', LossyImageCompression: '01' } },
    'DERIVED\\SECONDARY',
  ],
  [
    'a captured screen',
    { ...PACKED, tags: { ImageType: 'DERIVED\\SECONDARY', SOPClassUID: '1.2.840.10008.5.1.4.1.1.7' } },
    'DERIVED\\SECONDARY',
  ],
])('only an image that was computed from others is derived: %s', async (_, series, imageType) => {
  expect((await readImage(series)).imageType).toBe(imageType);
});

// Two slices with two b-values make four frames, slices running fastest: frames 0 and 1 have b =
// 0, frames 2 and 3 have b = 1000.
test('every frame of an enhanced file is an image with values of its own', async () => {
  const series: SeriesDescription = {
    layout: 'enhanced',
    slices: 2,
    bValues: [0, 1000],
    number: 3,
    spacing: [2, 3],
    // Gives frames the values 0, 10, 20 and 30, so that pixels cut from the wrong frame are
    // noticed.
    phantom: ({ index }) => index * 10,
    tags: { InstanceNumber: 7 },
    // The index sets both groups. Frames 2 and 3 are typed as ADC maps. The number of contrast
    // items equals the index: none leaves the file's own empty phase, one gives its text, and two
    // or three are ambiguous.
    frameGroups: ({ index }) => ({
      MRImageFrameTypeSequence: [{ FrameType: ['DERIVED', 'PRIMARY', 'DIFFUSION', index > 1 ? 'ADC' : 'NONE'] }],
      ContrastBolusUsageSequence: Array.from({ length: index }, () => ({ ContrastBolusAgentPhase: 'PORTAL' })),
    }),
  };
  // Implicit files don't store value types, so there the reader depends on the types it assumes
  // for a tag; explicit files state them. Both must give equal records.
  for (const syntax of ['explicit', 'implicit'] as const) {
    const images = await readImages({ ...series, syntax });
    // The file's number 7 is multiplied by 100000 and the frame's place, counted from 1, is added:
    // 7 * 100000 + 1 = 700001.
    expect(images.map((image) => image.instanceNumber)).toEqual([700001, 700002, 700003, 700004]);
    expect(images.map((image) => image.bValue)).toEqual([0, 0, 1000, 1000]);
    expect(images.map((image) => image.position?.[2])).toEqual([-2.5, 2.5, -2.5, 2.5]);
    expect(images.map((image) => image.pixels?.[0])).toEqual([0, 10, 20, 30]);
    expect(images.map((image) => image.isAdc)).toEqual([false, false, true, true]);
    expect(images.map((image) => image.contrastPhase)).toEqual(['', 'PORTAL', 'AMBIGUOUS', 'AMBIGUOUS']);
    // Compares identity, not content: the frames share one array.
    for (const image of images) expect(image.siblings).toBe(images[0]!.siblings);
    // The acquisition time is a clock reading written as a number, so 100000 means 10:00:00 and
    // not a count of seconds.
    expect(images[3]).toMatchObject({
      rowSpacing: 2,
      colSpacing: 3,
      sliceThickness: 5,
      temporalPosition: 1,
      frameAcquisitionDate: '20240131',
      acquisitionTime: 100000,
      rowDir: [1, 0, 0],
    });
  }
  // One frame is not described: the file shows its first frame and says how many it has.
  const images = await readImages({ ...series, tags: { NumberOfFrames: 5 } });
  // Four described frames against a declared five make `frameRecords` give up, which leaves one
  // record without siblings.
  expect(images.map(({ frames, frameIndex, siblings }) => [frames, frameIndex, siblings])).toEqual([[5, 0, undefined]]);
});

// The same numbers in two forms. Inversion time, frequency and echo time have other tags in the
// first row than in the second, binary there and texts here. `scanValues` searches the items of
// whatever sequence holds them, so the sequence names don't matter.
test.each<[string, SeriesDescription['sharedGroups']]>([
  [
    'groups of their own',
    {
      MRTimingAndRelatedParametersSequence: [{ RepetitionTime: 1500, FlipAngle: 60 }],
      MRModifierSequence: [{ InversionTimes: 900 }],
      MRImagingModifierSequence: [{ TransmitterFrequency: 123.2 }],
      MREchoSequence: [{ EffectiveEchoTime: 30 }],
    },
  ],
  [
    'the attributes that a conversion kept',
    {
      UnassignedSharedConvertedAttributesSequence: [
        { RepetitionTime: 1500, FlipAngle: 60, InversionTime: 900, ImagingFrequency: 123.2, EchoTime: 30 },
      ],
    },
  ],
])('an enhanced file tells how it was scanned in %s', async (_, sharedGroups) => {
  const series = await grouped([{ layout: 'enhanced', slices: 2, phases: 20, phaseSeconds: 1.5, sharedGroups }]);
  expect(series[0]!.images[0]).toMatchObject({
    repetitionTime: 1500,
    flipAngle: 60,
    inversionTime: 900,
    imagingFrequency: 123.2,
    echoTime: 30,
  });
  // An empty list would pass this line, but the check above has already read the first series.
  expect(series.every(isDsc)).toBe(true);
});

test('phases are told apart by their offsets when an enhanced file gives all frames one time', async () => {
  const series = await grouped([
    {
      layout: 'enhanced',
      slices: 2,
      phases: 4,
      phaseSeconds: 0,
      // The offset is in seconds. `describedFrame` keeps it as a trigger time in milliseconds, 0,
      // 1500, 3000 and 4500, unless the frame has a trigger time already.
      frameGroups: ({ phase }) => ({ TemporalPositionSequence: [{ TemporalPositionTimeOffset: phase * 1.5 }] }),
    },
  ]);
  // Times count from the second phase: 0 - 1.5 = -1.5 for the first, 4.5 - 1.5 = 3 for the last.
  expect(series.map(({ phaseTime }) => phaseTime)).toEqual([-1.5, 0, 1.5, 3]);
});

// With fewer than two frames `frameRecords` returns nothing, so the number stays 7 instead of
// becoming 700001, while the frame's groups still fill the record.
test('a file that describes its only frame is one image with the values of that frame', async () => {
  const image = await readImage({
    layout: 'enhanced',
    modality: 'CT',
    phantom: 40,
    spacing: 2,
    tags: { InstanceNumber: 7 },
    // The width is needed along with the centre: `readWindow` ignores a centre without a positive
    // width.
    frameGroups: () => ({ FrameVOILUTSequence: [{ WindowCenter: 50, WindowWidth: 400 }] }),
  });
  expect(image).toMatchObject({ instanceNumber: 7, frames: 1, intercept: -1024, rowSpacing: 2, windowCenter: 50 });
  expect([image.pixels![0], image.position?.[2], image.siblings]).toEqual([40, 0, undefined]);
});

test('exact copies of a spine slice are told by their digest', async () => {
  // The given tags are spread last and so replace the common ones. The fixed `uid` is the same in
  // all calls, which leaves the arguments as the difference between two files.
  const digest = async (tags: SeriesDescription['tags'], rest: SeriesDescription = {}) => {
    const same = { BodyPartExamined: 'LSPINE', '00091010': { vr: 'LO', value: 'x' } };
    const image = await readImage({ rows: 8, ...rest, tags: { ...same, ...tags } }, { uid: '1.2' });
    return image.axialCopyDigest;
  };
  const first = await digest({});
  // SHA-256 gives 32 bytes, two hexadecimal digits each. This also rules out the empty digest,
  // with which the next comparison would prove nothing.
  expect(first).toMatch(/^[0-9a-f]{64}$/);
  // Both UIDs are among those a copy gets anew, and the changed meta element lies in group 0002,
  // of which the digest takes the transfer syntax alone.
  expect(await digest({ SOPInstanceUID: '1.2.3', FrameOfReferenceUID: '1.2.4' }, OWN)).toBe(first);
  expect(await digest({ '00091010': { vr: 'LO', value: 'y' } })).not.toBe(first);
  expect(await digest({}, { phantom: 1 })).not.toBe(first);
  expect(await digest({ BodyPartExamined: 'KNEE' })).toBe('');
  // A sagittal slice has a headward share of 0, below the limit of about 0.707, so it is refused
  // before its bytes are compared.
  expect(await digest({}, { plane: 'sagittal' })).toBe('');
});

test('a file whose head is silent or wrong about its syntax is read as it is written', async () => {
  const { pixels } = await readImage({ phantom: 7 });
  // Two ways of writing times three claims in the head give six files, and most of the claims are
  // missing or false.
  for (const syntax of ['implicit', 'explicit'] as const)
    for (const TransferSyntaxUID of [undefined, SYNTAXES.implicit, SYNTAXES.explicit])
      expect((await readImage({ syntax, phantom: 7, meta: { TransferSyntaxUID } })).pixels).toEqual(pixels);
});

test('frames are described by a sequence that an archive stored without its type', async () => {
  const frames = [0, 5].map((z) => ({ PlanePositionSequence: [{ ImagePositionPatient: [0, 0, z] }] }));
  // An implicit element starts with four bytes of tag and four of length. Cutting these eight off
  // leaves the bare items, which then go in as a value of unknown type.
  const value = encodeDataSet({ PerFrameFunctionalGroupsSequence: frames }, { implicit: true }).subarray(8);
  const images = await readImages({ layout: 'multi-frame', slices: 2, tags: { '52009230': { vr: 'UN', value } } });
  expect(images.map(({ position }) => position)).toEqual([
    [0, 0, 0],
    [0, 0, 5],
  ]);
});

test('a deflated file shows its header and says that its pixels can not be shown', async () => {
  const image = await readImage({ syntax: 'deflated', description: 'T2' });
  expect([image.seriesDesc, image.supported, image.pixels]).toEqual(['T2', false, undefined]);
});

test('files without a picture are left out', async () => {
  const [file] = await makeStudy({ series: [{ tags: { Rows: undefined } }] });
  const [floats] = await makeStudy({ series: [{ pixels: { float: true, allocated: 32 } }] });
  // Four kinds of input: no rows, floating-point pixels, no bytes at all, and plain text. The
  // parser must answer `undefined` for them and not throw, or the test fails.
  for (const bytes of [file!.bytes, floats!.bytes, new Uint8Array(0), new TextEncoder().encode('not DICOM')])
    expect(await parseDicom(bytes, 'file', noDecoder)).toBeUndefined();
});

test('names that stand for a removed identity are none', () => {
  // Case, outer spaces and a space within the word make no difference, but a further word or
  // number does: "Anon 5" counts as a name.
  expect(['', ' anonymized ', 'DE IDENTIFIED', 'deidentified', 'T2 TSE', 'Anon 5'].map(hasRecordedName)).toEqual([
    false,
    false,
    false,
    false,
    true,
    true,
  ]);
});

// Pixel spacing is treated otherwise: in the table above "1,5" gives a spacing of 0.
test('slope and intercept are read with a decimal comma too', async () => {
  const tags = { RescaleIntercept: '-1024,0', RescaleSlope: '0,5' };
  expect(await readImage({ modality: 'CT', tags })).toMatchObject({ intercept: -1024, slope: 0.5 });
});
