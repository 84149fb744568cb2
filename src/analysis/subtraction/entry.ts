/** Subtracts one mask series from one contrast series. */
import type { ImageRecord } from '../../base/records/images.ts';
import { timeSlicer } from '../../base/yielding.ts';
import { withPinned } from '../../viewer/display/pixels/pixelCache.ts';
import { type DerivedMapImage, mapImage } from '../derivedMaps/records.ts';
import { type Pixels, subtractPair } from './core/arithmetic.ts';
import type { Comparable, SlicePair } from './core/compare.ts';
import { motionOf, type SubtractionMotion } from './core/motion.ts';
import {
  bodyThreshold,
  earlyContrast,
  type SubtractedSlice,
  type SubtractionWindow,
  windowOf,
} from './core/statistics.ts';
import { pairName, type SeriesPair } from './names.ts';
import { SUBTRACTION_KIND } from './saveRecords.ts';

export interface ChosenPair extends SeriesPair {
  check: Comparable;
}

/**
 * The pair it was computed from, with its results. The images stand in the order of `check.pairs`.
 */
export interface SubtractionEntry extends ChosenPair {
  /** One for each of the check's pairs. */
  images: DerivedMapImage<Pixels>[];
  motion: SubtractionMotion | null;
  window: SubtractionWindow;
  /** Almost nothing enhances. */
  early: boolean;
}

const RESULT = {
  imageType: `DERIVED\\SECONDARY\\${SUBTRACTION_KIND}`,
  subtraction: true,
  isAdc: false,
  // Until all results are there and get one window.
  windowCenter: 0,
  windowWidth: 1,
} satisfies Partial<ImageRecord>;

/**
 * The pair comes contrast first, mask second. The result is derived from the contrast image.
 */
function subtractSlice([contrast, mask]: SlicePair, seriesDesc: string) {
  // The order of the spreads matters: what subtractPair returns replaces the defaults of RESULT,
  // and the pair's name wins over both.
  const image = mapImage(contrast, { ...RESULT, ...subtractPair(contrast, mask), seriesDesc });
  const { rows, cols, rowSpacing, colSpacing, pixels: difference } = image;
  // The difference is the very array that the image holds, not a copy: changing it for the
  // statistics would change the picture.
  const pixels = { mask: mask.pixels!, contrast: contrast.pixels!, difference };
  const slice: SubtractedSlice = { rows, cols, rowSpacing, colSpacing, ...pixels, body: bodyThreshold(pixels.mask) };
  return { image, slice };
}

/** Null once it is no longer wanted. */
export function computeEntry(pair: ChosenPair, stillWanted: () => boolean): Promise<SubtractionEntry | null> {
  // The callback reads the pixels of both images without a check, so the whole run, pauses
  // included, stays inside withPinned.
  return withPinned(pair.check.pairs.flat(), async () => {
    const name = pairName(pair);
    const pause = timeSlicer();
    const results: ReturnType<typeof subtractSlice>[] = [];
    for (const slicePair of pair.check.pairs) {
      await pause();
      // Asked after the pause, because the wish can change while other code runs, and before the
      // costly subtraction.
      if (!stillWanted()) return null;
      results.push(subtractSlice(slicePair, name));
    }
    const slices = results.map(({ slice }) => slice);
    const motion = await motionOf(slices, pause);
    await pause();
    const images = results.map(({ image }) => image);
    // The window and the early sign need all slices, so they come last. The window is returned
    // beside the images, not written into them.
    return { ...pair, images, motion, window: windowOf(slices), early: earlyContrast(slices) };
  });
}
