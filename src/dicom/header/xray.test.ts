/*
 * Checks what is read from the header of radiographs and mammograms, and how their pixel values
 * become grey. Each test passes a few tags to readImage and looks at the resulting image record.
 * The first group covers view, side and fitness as a mammogram; the others cover windows and
 * lookup tables, first as options on the record and then as the function that xrayTone makes of
 * them.
 */
import { expect, test } from 'vitest';
import type { DataSet } from '../../../test/studies/elements.ts';
import { readImage } from '../../../test/studies/images.ts';
import type { RadiographInfo } from '../../base/records/images.ts';
import { xrayDisplay, xrayTone } from './xrayDisplay.ts';

/**
 * The further tags go inside the code item, where a view modifier belongs, and not beside the
 * sequence.
 */
const view = (scheme: string, value: string, further: DataSet = {}): DataSet => ({
  ViewCodeSequence: [{ CodingSchemeDesignator: scheme, CodeValue: value, ...further }],
});
const AP = view('SCT', '399348003');
const RIGHT_CC = { ...view('SCT', '399162004'), ImageLaterality: 'R' };

test.each<['DX' | 'MG', DataSet, Partial<RadiographInfo>]>([
  ['DX', AP, { view: 'AP', laterality: '', forProcessing: false }],
  ['DX', { ...AP, ViewPosition: 'LAT' }, { view: '' }],
  ['DX', { ViewPosition: 'PA', Laterality: 'L' }, { view: 'PA', laterality: 'L', sideConflict: false }],
  ['DX', { ViewPosition: 'PA', ...view('99LOCAL', '399348003') }, { view: '' }],
  ['DX', { ImageLaterality: 'R', Laterality: 'L' }, { laterality: 'R', sideConflict: true }],
  ['DX', { ImageLaterality: 'X' }, { laterality: '', sideConflict: true }],
  ['DX', { PresentationIntentType: 'FOR PROCESSING' }, { forProcessing: true }],
  ['MG', RIGHT_CC, { view: 'CC', laterality: 'R', mammo: true, mammography: true, modified: false }],
  ['MG', { ...RIGHT_CC, ImageType: 'ORIGINAL\\PRIMARY\\POST_PROCESSED' }, { mammo: false }],
  ['MG', { ...RIGHT_CC, PartialView: 'YES' }, { mammo: false, partial: true }],
  [
    'MG',
    { ...view('SRT', 'R-10226', { ViewModifierCodeSequence: [{ CodeValue: 'x' }] }) },
    { view: 'MLO', modified: true, mammo: false },
  ],
])('%s with %j', async (modality, tags, expected) => {
  // Only the fields named in a row are compared, so a row can leave out what it isn't about.
  expect((await readImage({ modality, tags })).radiograph).toMatchObject(expected);
});

// With centre 40 and width 80, LINEAR spans 0 to 79 and its middle, 39.5, gives 127.5, rounded to
// 128. SIGMOID at 80 gives 255 / (1 + e^-2), about 224.6, so 225. LINEAR_EXACT at 20 gives a
// quarter, 63.75, so 64.
test.each<[fn: string | undefined, ids: string[], greys: [value: number, grey: number][]]>([
  [
    undefined,
    ['xw:0'],
    [
      [0, 0],
      [79, 255],
      [39.5, 128],
    ],
  ],
  [
    'SIGMOID',
    ['xw:0', 'xw:1'],
    [
      [40, 128],
      [80, 225],
    ],
  ],
  [
    'LINEAR_EXACT',
    ['xw:0', 'xw:1'],
    [
      [0, 0],
      [80, 255],
      [20, 64],
    ],
  ],
  ['OTHER', [], []],
])('windows of the function %s', async (fn, ids, greys) => {
  const image = await readImage({
    modality: 'DX',
    tags: {
      WindowCenter: [40, 400],
      WindowWidth: [80, 0.5],
      VOILUTFunction: fn,
      WindowCenterWidthExplanation: 'Кость',
    },
  });
  // The second window, 0.5 wide, is too narrow for LINEAR but valid for the other two functions.
  expect(image.xrayDisplayOptions!.map(({ id }) => id)).toEqual(ids);
  expect(image.windowFromFile).toBe(ids.length > 0);
  if (ids.length) expect(xrayDisplay(image, 'file')).toMatchObject({ id: 'xw:0', name: 'Кость' });
  for (const [value, grey] of greys) expect(xrayTone(image, 'file')!(value)).toBe(grey);
  expect(xrayTone(image, 'xw:7')).toBeUndefined();
});

test('a window of width 1 is a threshold', async () => {
  const tone = xrayTone(await readImage({ modality: 'CR', tags: { WindowCenter: 40, WindowWidth: 1 } }), 'file')!;
  // The threshold lies at 40 - 0.5, and the value 39.5 itself is still black.
  expect([tone(40), tone(39.5)]).toEqual([255, 0]);
});

test.each(['explicit', 'implicit', 'big endian'] as const)('tables in syntax "%s"', async (syntax) => {
  const table = (descriptor: number[], data: DataSet[string], vr = 'US'): DataSet => ({
    LUTDescriptor: { vr, value: descriptor },
    LUTExplanation: 'Лёгкие',
    LUTData: data,
  });
  // The values 0 to 4095 just fill 12 bits. The second table declares 11 bits and fails at entry
  // 2048; the third declares 4095 entries for 4096 words.
  const rising = Array.from({ length: 4096 }, (_, i) => i);
  const image = await readImage({
    modality: 'DX',
    syntax,
    tags: {
      SpecificCharacterSet: 'ISO_IR 144',
      // Values reach below zero, so a table may begin there too.
      RescaleIntercept: -100,
      RescaleSlope: 1,
      VOILUTSequence: [
        table([4096, 0, 12], { vr: 'OW', value: rising }),
        table([4096, 0, 11], { vr: 'OW', value: rising }),
        table([4095, 0, 12], { vr: 'OW', value: rising }),
        table([3, 65436, 8], { vr: 'OW', value: [0x8000, 0x00ff] }),
      ],
    },
  });
  // Only the first and fourth tables survive, and the fourth keeps the id of its place, xl:3.
  const [whole, bytes] = image.xrayDisplayOptions!;
  expect(image.xrayDisplayOptions!.length).toBe(2);
  expect(whole).toMatchObject({ id: 'xl:0', center: 2047.5, width: 4095, name: 'Лёгкие' });
  expect(image.windowFromFile).toBe(false);
  const tone = xrayTone(image, 'xl:0')!;
  // Values outside the table take its end entries; 2048 gives 2048 * 255 / 4095, about 127.5,
  // rounded to 128.
  expect([tone(-5), tone(2048), tone(5000)]).toEqual([0, 128, 255]);
  expect(bytes).toMatchObject({
    id: 'xl:3',
    first: syntax === 'implicit' ? -100 : 65436,
    lut: Uint8Array.of(0, 128, 255),
  });
});
