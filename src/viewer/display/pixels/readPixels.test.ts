/*
 * Checks that images read through `readPixels` get the same pixels as a direct decode of the file,
 * and that the slices of an ADC map end up in one unit. Each test makes a small study, parses only
 * its headers and puts the main process's own `imagePixels` behind the global `api`. That stub has
 * to stand before the first read. For whole maps `adcUnits` sees all headers together before any
 * slice is read, and the reads then settle what the headers left open.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { testFolder } from '../../../../test/programRig.ts';
import { noDecoder } from '../../../../test/studies/images.ts';
import { grain } from '../../../../test/studies/phantoms.ts';
import { makeStudy, type SeriesDescription, writeStudy } from '../../../../test/studies/study.ts';
import type { DecodableImage, ImageRecord } from '../../../base/records/images.ts';
import { adcUnits } from '../../../dicom/header/adc.ts';
import { decodeFrame } from '../../../dicom/main/frames/decodeFrame.ts';
import { imagePixels } from '../../../dicom/main/imagePixels.ts';
import { parseDicom } from '../../../dicom/parseDicom.ts';
import { loadPixels } from '../../../dicom/pixels/pixels.ts';
import { readPixels } from './readPixels.ts';

/**
 * A DICOM overlay of 3 rows by 5 columns: its 15 one-bit pixels fit in two bytes.
 */
const OVERLAY = {
  '60000010': { vr: 'US', value: 3 },
  '60000011': { vr: 'US', value: 5 },
  '60003000': { vr: 'OW', value: Uint8Array.of(6, 0) },
};

// The optional third entry holds what the header of one file alone doesn't tell, such as a unit
// found for the whole map.
test.each<[string, SeriesDescription, Partial<ImageRecord>?]>([
  ['a CT with fillers', { modality: 'CT', pixels: { signed: true, stored: 16, intercept: 0, padding: -2000 } }],
  ['a compressed slice', { syntax: 'JPEG 2000 lossless' }],
  ['colours', { phantom: [10, 20, 30] }],
  ['text over the image', { tags: OVERLAY }],
  ['a map in another unit', { description: 'ADC', phantom: 800, pixels: { padding: 0 } }, { slope: 10, adcScaled: 10 }],
  ['the first of many frames', { layout: 'multi-frame', slices: 3 }],
  ['a damaged frame', { tags: { BitsAllocated: 12 } }],
])('a thread decodes as the page would: %s', async (_, series, known = {}) => {
  // The case is spread last, so its own phantom replaces the grain.
  const [file] = await makeStudy({ series: [{ rows: 20, phantom: grain(500, 400), ...series }] });
  const path = join(testFolder(), 'image.dcm');
  writeFileSync(path, file!.bytes);
  const header = async () => {
    const image = (await parseDicom(file!.bytes, path, noDecoder, { pixels: false })) as ImageRecord;
    return Object.assign(image, known);
  };
  // A message between processes carries a copy. The clone keeps the decoder from filling the
  // page's record directly: whatever it finds has to come back in its answer.
  const inThread = (from: string, image: DecodableImage) => imagePixels(from, structuredClone(image));
  vi.stubGlobal('api', { imagePixels: inThread });
  // Two separate records, since loading writes into the one it is given.
  const [here, there] = [await header(), await header()];
  await loadPixels(here, file!.bytes, decodeFrame);
  expect(await readPixels(there)).toEqual([here]);
  // Two records without pixels would be equal too, so pixels must be there exactly when the image
  // counts as supported.
  expect(Boolean(there.pixels ?? there.rgb)).toBe(there.supported);
});

// Stored values, expected values and expected window width. In the last case one factor of 10
// applies to all slices and to the window: 90 becomes 900, 500 becomes 5000 and the width 1000
// becomes 10,000.
test.each<[string, SeriesDescription['layout'], number[], number[], number]>([
  ['a narrow window over the right unit', undefined, [300, 900, 900, 900, 900], [300, 900, 900, 900, 900], 1000],
  ['low values in a narrow window', undefined, [420, 420, 420, 420, 420], [420, 420, 420, 420, 420], 1000],
  ['the same in one file', 'enhanced', [300, 900, 900, 900, 900], [300, 900, 900, 900, 900], 1000],
  ['a coarser unit with one bright slice', undefined, [500, 90, 90, 90, 90], [5000, 900, 900, 900, 900], 10_000],
])('all slices of an ADC map are in one unit: %s', async (_, layout, stored, values, width) => {
  const tags = { WindowCenter: 500, WindowWidth: 1000 };
  const phantom: SeriesDescription['phantom'] = ({ slice }) => stored[slice]!;
  const { files } = await writeStudy(testFolder(), {
    series: [{ description: 'ADC', slices: 5, layout, phantom, tags }],
  });
  const headers = files.map((file) => parseDicom(readFileSync(file), file, noDecoder, { pixels: false }));
  const images = (await Promise.all(headers)).flat() as ImageRecord[];
  // `readPixels` fetches the whole file for an image with siblings, so the layout with one file
  // needs `readFile` as well.
  vi.stubGlobal('api', { imagePixels, readFile: async (file: string) => readFileSync(file) });
  adcUnits({ images });
  for (const image of images) await readPixels(image);
  // The phantom depends on the slice alone, so one pixel speaks for all.
  expect(images.map(({ pixels }) => pixels![0])).toEqual(values);
  expect(images.map(({ windowWidth }) => windowWidth)).toEqual(values.map(() => width));
});

test.each([
  [1, 0],
  [0.1, 10],
  [0.001, 1000],
  [1e-6, 1e6],
])('an ADC map without a window, in units of %f: its values tell', async (unit, factor) => {
  // For a unit of 0.1 the map holds 80, which the factor 10 brings to 800. A factor of 0 means
  // that nothing was scaled.
  const pixels = { stored: 16, slope: unit, intercept: 0 };
  const { files } = await writeStudy(testFolder(), {
    series: [{ description: 'ADC', slices: 4, phantom: 800 * unit, pixels }],
  });
  const headers = files.map((file) => parseDicom(readFileSync(file), file, noDecoder, { pixels: false }));
  const images = (await Promise.all(headers)).flat() as ImageRecord[];
  vi.stubGlobal('api', { imagePixels });
  adcUnits({ images });
  for (const image of images) await readPixels(image);
  // Rounded, because slopes such as 0.1 have no exact binary form.
  expect(images.map((image) => Math.round(image.pixels![0]!))).toEqual([800, 800, 800, 800]);
  expect(images[0]!.adcScaled).toBe(factor);
});
