/** The change map: where two pictures of one grid differ, once their brightness has been matched. */

/** The changes that are shown: all, or those that are brighter or darker in the current picture. */
export type Direction = 'any' | 'up' | 'down';

/** Grey levels from 0 to 255, row by row. */
export interface PicturePair {
  width: number;
  height: number;
  base: Uint8Array;
  overlay: Uint8Array;
  /** Not 0 where the overlay reaches. */
  covered: Uint8Array;
  /** Equal levels are equal tissue, whatever else the pictures hold. */
  absolute?: boolean;
}

/** Brighter than this in one picture, a pixel counts for matching the brightness. */
const TISSUE = 10;
/** Darker than this in both pictures, a pixel is never a change. */
const DARK = 12;

/** The values between `lo` and `hi` as grey levels. */
export function levelsOf(values: ArrayLike<number>, lo: number, hi: number, inverted: boolean): Uint8Array {
  const levels = new Uint8Array(values.length);
  const range = Math.max(1, hi - lo);
  for (let i = 0; i < levels.length; i++) {
    const scaled = (255 * (values[i]! - lo)) / range;
    const level = scaled >= 255 ? 255 : scaled > 0 ? scaled | 0 : 0;
    levels[i] = inverted ? 255 - level : level;
  }
  return levels;
}

function cumulativeShares(levels: Uint8Array, { base, overlay, covered }: PicturePair): Float64Array {
  const counts = new Float64Array(256);
  for (let i = 0; i < levels.length; i++)
    if (covered[i] && (base[i]! > TISSUE || overlay[i]! > TISSUE)) counts[levels[i]!]!++;
  for (let level = 1; level < 256; level++) counts[level]! += counts[level - 1]!;
  const total = counts[255] || 1;
  return counts.map((count) => count / total);
}

/** The overlay with the histogram of the base: two scans never have the same brightness. */
function matchedOverlay(pair: PicturePair): Uint8Array {
  const wanted = cumulativeShares(pair.base, pair);
  let level = 0;
  const table = Uint8Array.from(cumulativeShares(pair.overlay, pair), (share) => {
    while (level < 255 && wanted[level]! < share) level++;
    return level;
  });
  const matched = new Uint8Array(pair.overlay.length);
  for (let i = 0; i < matched.length; i++) matched[i] = table[pair.overlay[i]!]!;
  return matched;
}

/** In grey levels. Each pixel is compared with the most like of nine, so that an edge moved by one pixel is no change. */
function differences(pair: PicturePair, sign: 1 | -1, dir: Direction): Uint8Array {
  const { width, height, base, covered } = pair;
  const overlay = pair.absolute ? pair.overlay : matchedOverlay(pair);
  const found = new Uint8Array(base.length);
  const wanted = dir === 'down' ? -sign : sign;
  for (let y = 1; y < height - 1; y++) {
    for (let at = y * width + 1, end = at + width - 2; at < end; at++) {
      const own = base[at]!;
      if (!covered[at] || (own < DARK && overlay[at]! < DARK)) continue;
      let least = 256;
      for (let row = at - width; row <= at + width; row += width) {
        for (let other = row - 1; other <= row + 1; other++) {
          const difference = own - overlay[other]!;
          if (Math.abs(difference) < Math.abs(least)) least = difference;
        }
      }
      found[at] = dir === 'any' ? Math.abs(least) : Math.max(0, wanted * least);
    }
  }
  return found;
}

/**
 * Fills `rgba` with red where the pictures differ, and clears the rest. `sign` is 1 when the base is the current
 * picture; `sens` runs from 0 to 100.
 */
export function paintChanges(
  rgba: Uint8ClampedArray,
  pair: PicturePair,
  { sign, dir, sens }: { sign: 1 | -1; dir: Direction; sens: number },
): void {
  const { width, height } = pair;
  const found = differences(pair, sign, dir);
  const threshold = 0.42 - (0.34 * sens) / 100;
  rgba.fill(0);
  for (let y = 1; y < height - 1; y++) {
    for (let at = y * width + 1, end = at + width - 2; at < end; at++) {
      // The mean of nine: single noisy pixels stay dark, a focus lights up.
      let sum = 0;
      for (let row = at - width; row <= at + width; row += width)
        sum += found[row - 1]! + found[row]! + found[row + 1]!;
      const mean = sum / (9 * 255);
      if (mean <= threshold) continue;
      rgba[4 * at] = 255;
      rgba[4 * at + 1] = 20;
      rgba[4 * at + 2] = 20;
      rgba[4 * at + 3] = Math.round(150 + (160 * (mean - threshold)) / threshold);
    }
  }
}
