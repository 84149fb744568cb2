/** The results as the requests of one batch save. */
import {
  type DerivedSeriesRecord,
  type DerivedSliceRecord,
  derivedSlice,
  frameNumber,
  type SliceTag,
} from '../../base/records/derived.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import { seriesTitle } from '../../viewer/display/names.ts';
import { PAD, storeShift, toStored } from './core/arithmetic.ts';
import { identity, type SeriesPair } from './names.ts';
import type { Result } from './state.ts';

/**
 * The escaped backslash is a single character in the string, the one that separates multiple
 * values in DICOM.
 */
export const SUBTRACTION_KIND = 'MODULUS SUBTRACT\\SUB';
/** Keeps a request small, whatever the size of the series. */
const SLICES_PER_REQUEST = 24;

export interface SaveRequest {
  record: DerivedSeriesRecord;
  /** Index of the result that its slices belong to. */
  result: number;
  /**
   * True for one request of the whole save, not for one of each result.
   */
  last: boolean;
}

/**
 * The minus sign has to become a hyphen before everything outside printable ASCII is removed, or
 * it would vanish too. Removed words leave gaps, so spaces are joined last: "печень t1" becomes
 * "t1".
 */
const ascii = (text: string) =>
  text
    .replaceAll('−', '-')
    .replace(/[^\x20-\x7e]/g, '')
    .replace(/\s{2,}/g, ' ')
    .trim();

/** When the files are read again, their sources are named from this text. */
function derivation({ contrast, mask }: SeriesPair, scale: number): string {
  // The sources stand before the notes on values, so that the cut at 1024 characters takes the
  // notes first.
  const sources = `source ${identity(contrast)} ${seriesTitle(contrast)}; mask ${identity(mask)} ${seriesTitle(mask)}`;
  const values = `values after Rescale, arbitrary units; no registration; negatives kept; scale ${scale}`;
  return ascii(`Quillora pixel-by-pixel subtraction; ${sources}; ${values}`).slice(0, 1024);
}

/**
 * Ten significant digits drop the noise of floating point: 0.1 + 0.2 is written as 0.3. Several
 * values are joined by a backslash, as DICOM expects.
 */
const decimalText = (...values: number[]) => values.map((value) => Number(value.toPrecision(10))).join('\\');

/**
 * The time is a number in the form HHMMSS.ffffff, which has lost its leading zeros. 93005.5 is
 * padded to 093005.500000 and trimmed to 093005.5. Zeros before the point stay: 100020 gives
 * 100020.
 */
const timeText = (time: number) =>
  time
    .toFixed(6)
    .padStart(13, '0')
    .replace(/\.?0{1,6}$/, '');

/** What a file of many frames says of this frame only. */
function frameTags(image: ImageRecord): SliceTag[] {
  const { frameAcquisitionDate = '', acquisitionTime, sliceThickness } = image;
  const tags: SliceTag[] = [
    ['0008,0022', 'DA', /^\d{8}$/.test(frameAcquisitionDate) ? frameAcquisitionDate : ''],
    ['0008,0032', 'TM', acquisitionTime === undefined ? '' : timeText(acquisitionTime)],
    ['0020,0032', 'DS', decimalText(...image.position!)],
    ['0020,0037', 'DS', decimalText(...image.rowDir!, ...image.colDir!)],
    ['0028,0030', 'DS', decimalText(image.rowSpacing, image.colSpacing)],
    ['0018,0050', 'DS', sliceThickness === undefined ? '' : decimalText(sliceThickness)],
    ['0020,0052', 'UI', image.frameOfReference],
  ];
  // Tags without a value are left out instead of being written empty.
  return tags.filter(([, , value]) => value);
}

/**
 * `check.pairs` and `images` run in parallel: one index gives the sources and their difference.
 * `k` must be the one behind the shared `slope`, or the stored numbers would be scaled back
 * wrongly.
 */
function sliceRecord(result: Result, index: number, k: number): DerivedSliceRecord {
  const [contrast, mask] = result.check.pairs[index]!;
  if (!contrast.filePath || !mask.filePath) throw new Error('Нет исходных файлов');
  const { pixels, validMask } = result.images[index]!;
  const slice = derivedSlice(contrast, toStored(pixels, k, validMask));
  const tags = slice.sourceFrame ? frameTags(contrast) : [];
  return { ...slice, mask: mask.filePath, maskFrame: frameNumber(mask), description: derivation(result, 2 ** k), tags };
}

/**
 * As phases, all results take number and name from the first one and differ only in `phase`.
 * Otherwise each forms a group of its own, with its preview's number and name.
 */
function naming(results: readonly Result[], index: number, asPhases: boolean) {
  const { contrast, mask, preview } = results[asPhases ? 0 : index]!;
  const { number, desc } = preview;
  if (!asPhases) return { group: String(index), number, desc, descLatin: ascii(desc).slice(0, 64) };
  const name = `SUB S${contrast.number} - M ${identity(mask)}`;
  return { group: '0', number, desc: name, descLatin: name, phase: index + 1, phases: results.length };
}

/** One scale and one window serve the whole save. `asPhases`: the results form one series. */
export function* saveRequests(results: readonly Result[], asPhases: boolean): Generator<SaveRequest> {
  const images = results.flatMap((result) => result.images);
  // Negative values count by their size: a minimum of -300 and a maximum of 200 give 300.
  const maxAbs = images.reduce((most, { min, max }) => Math.max(most, -min, max), 0);
  const k = storeShift(
    maxAbs,
    images.some(({ pixels }) => pixels instanceof Float32Array),
  );
  // The widest window of the results, centred at half its width, so that it begins at zero.
  // Negative values are stored, but lie below it.
  const ww = Math.max(...results.map(({ window }) => window.ww));
  const padding = images.some(({ validMask }) => validMask) ? PAD : undefined;
  const shared = { kind: SUBTRACTION_KIND, dirKind: 'subtract', wc: ww / 2, ww, units: 'US', slope: 2 ** k, padding };
  let sent = 0;
  for (const [j, result] of results.entries())
    for (let start = 0; start < result.images.length; start += SLICES_PER_REQUEST) {
      // Phases number their slices on through the whole save, separate results from 1. After 25
      // slices the second phase begins at 26.
      const first = (asPhases ? sent : start) + 1;
      const slices = result.images
        .slice(start, start + SLICES_PER_REQUEST)
        .map((_, i) => ({ ...sliceRecord(result, start + i, k), instance: first + i }));
      // Counted before the yield, as `last` compares the sum with all images. Slices are made only
      // when the next request is asked for, so a missing file path can throw after earlier
      // requests were sent.
      sent += slices.length;
      yield { record: { ...shared, ...naming(results, j, asPhases), slices }, result: j, last: sent === images.length };
    }
}
