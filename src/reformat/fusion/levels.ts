/** What two series show at the same levels of the body, on the small grid that they are compared on. */
import { distance } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { ImagePoint } from '../../base/records/points.ts';
import type { SliceStack } from '../../base/records/volumes.ts';
import { isCt } from '../../dicom/header/imageTypes.ts';
import type { OverlayWindow } from '../../viewer/display/overlay.ts';
import { ensurePixels } from '../../viewer/display/pixels/pixelCache.ts';
import { placeOf } from '../../viewer/display/spaces.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { greyPicture, sample, windowFor } from './pictures.ts';
import { mapping, matchingIndex, shifted, turned } from './placing.ts';
import { type Grid, ncc, type Pair } from './similarity.ts';
import type { FusionOverlay } from './state.ts';

const GRID_COLUMNS = 112;
const FEWEST_GRID_ROWS = 16;
/** From the shown slice to those that are compared beside it: one slice alone resembles many levels. */
const WITNESS_MM = 30;
/** Between slices without a place. */
const USUAL_STEP = 5;

/** A slice of the base series. */
interface Witness {
  image: ImageRecord;
  grid: Grid;
  /** The overlay's slice of its level by the scanner's coordinates. */
  index: number;
}

export interface Levels {
  stack: SliceStack;
  /** Millimetres from one slice of the overlay to the next. */
  sliceMm: number;
  /** Grid points for each pixel of the base. */
  k: number;
  shown: Witness;
  /** The shown slice and its companions above and below. */
  witnesses: Witness[];
  has(witness: Witness, offset: number): boolean;
  /** Those witnesses that the overlay has a slice for, so many slices from the scanner's answer. */
  pairsAt(offset: number, witnesses?: readonly Witness[]): Promise<Pair[]>;
  /** Compares them after a shift in pixels of the base, and a turn by so many degrees. */
  scorer(offset: number): Promise<(dx: number, dy: number, turn?: number) => number>;
}

function stepMm(stack: SliceStack | null, index: number): number | undefined {
  const neighbour = index > 0 ? index - 1 : 1;
  if (!stack || neighbour >= stack.count) return undefined;
  const [a, b] = [placeOf(stack, index), placeOf(stack, neighbour)];
  return (a && b && distance(a, b)) || undefined;
}

/** The shown image first. */
function basesOf({ image, stack, index }: Viewport): { image: ImageRecord; index: number }[] {
  const away = Math.round(WITNESS_MM / (stepMm(stack, index) ?? Number.POSITIVE_INFINITY));
  const companions = [index - away, index + away].flatMap((at) => {
    const other = away > 0 && at >= 0 && at < stack!.count && stack!.get(at);
    return other && other.cols === image!.cols && other.rows === image!.rows ? [{ image: other, index: at }] : [];
  });
  return [{ image: image!, index }, ...companions];
}

/** Nothing for an image without grey values. */
export async function levelsOf(overlay: FusionOverlay, stack: SliceStack): Promise<Levels | undefined> {
  const { vp } = overlay;
  const base = vp.image;
  if (!base || !(await ensurePixels(base)).pixels) return undefined;
  const k = GRID_COLUMNS / base.cols;
  const rows = Math.max(FEWEST_GRID_ROWS, Math.round(base.rows * k));
  // Densities are compared as such. The brightness of other images means something within their series only.
  const densities = isCt(base) ? windowFor(base) : undefined;
  const windowOf = (slice: ImageRecord): OverlayWindow =>
    (isCt(slice) && densities) || (overlay.win ?? windowFor(slice));
  const middle: ImagePoint = [GRID_COLUMNS / 2, rows / 2];
  const witnesses: Witness[] = [];
  for (const { image, index } of basesOf(vp)) {
    if (!(await ensurePixels(image)).pixels) continue;
    const grid = sample(greyPicture(image, densities ?? vp.view), [k, 0, 0, k, 0, 0], GRID_COLUMNS, rows);
    witnesses.push({ image, grid, index: matchingIndex(stack, image, { index, stack: vp.stack }) });
  }

  const has = ({ index }: Witness, offset: number) => index + offset >= 0 && index + offset < stack.count;
  /** Draws the overlay beside each witness as often as it is asked to. */
  const drawnAt = async (offset: number, chosen: readonly Witness[]) => {
    const drawn: ((dx: number, dy: number, turn?: number) => Pair)[] = [];
    for (const witness of chosen.filter((one) => has(one, offset))) {
      const slice = await ensurePixels(stack.get(witness.index + offset));
      if (!slice?.pixels) continue;
      const picture = greyPicture(slice, windowOf(slice));
      const place = mapping(witness.image, slice);
      drawn.push((dx, dy, turn = 0) => ({
        base: witness.grid,
        overlay: sample(picture, turned(shifted(place, dx, dy, k), turn, middle), GRID_COLUMNS, rows),
      }));
    }
    return drawn;
  };
  return {
    stack,
    sliceMm: stepMm(stack, 0) ?? USUAL_STEP,
    k,
    shown: witnesses[0]!,
    witnesses,
    has,
    pairsAt: async (offset, chosen = witnesses) => (await drawnAt(offset, chosen)).map((draw) => draw(0, 0)),
    async scorer(offset) {
      const drawn = await drawnAt(offset, witnesses);
      return (dx, dy, turn) =>
        ncc(
          drawn.map((draw) => draw(dx, dy, turn)),
          0,
          0,
        );
    },
  };
}
