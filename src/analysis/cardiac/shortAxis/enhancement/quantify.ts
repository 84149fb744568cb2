/** Thresholds, classes and totals of late enhancement over a stack. */
import type { Point } from '../../shared/view.ts';
import { CELLS, cellAt, cellCentre, DENSITY, LBL, type Slice } from '../core/labels.ts';
import { rayAngle } from '../core/segments.ts';
import type { LgeSettings } from './settings.ts';
import {
  isInterior,
  type LgeSliceImage,
  peakOf,
  type RemoteStats,
  remoteStats,
  unmarked,
  type WallPixel,
  wallPixels,
} from './wallPixels.ts';

/** 0 is no myocardium. */
export const CLASS = { healthy: 1, enhanced: 2, noReflow: 3, excluded: 4 } as const;

export interface LgeSlice {
  z: number;
  slice: Slice;
  image: LgeSliceImage;
  /** Millimetres that it stands for. */
  thickness: number;
}

/** Square millimetres. `mvoLost` lies in no-reflow outlines of a slice without a threshold. */
type Areas = Record<'myo' | 'scar' | 'mvo' | 'excluded' | 'mvoLost', number>;

export interface LgeSliceResult extends LgeSlice, Areas {
  remote: RemoteStats;
  /** Absent when there is none; infinite when half the maximum gives none. */
  threshold: number | undefined;
  /** The class of each pixel of the image. */
  cls: Uint8Array;
}

/**
 * Why half the maximum gives no threshold: nothing is enhanced, the brightest myocardium lies at a contour, or half of
 * it is within the healthy range.
 */
type Refusal = 'none' | 'edge' | 'weak';

export interface LgeStackResult {
  per: LgeSliceResult[];
  refusal?: Refusal;
  myoMl: number;
  myoG: number;
  /** With the no-reflow cores. */
  scarMl: number;
  scarG: number;
  scarPct: number;
  mvoG: number;
  excludedG: number;
}

interface Measured extends LgeSlice {
  pixels: WallPixel[];
  remote: RemoteStats;
}

/** Where the healthy wall has no noise at all, such as one that was nulled to 0, its own signal is no enhancement. */
const aboveRemote = ({ mean, sd }: RemoteStats, n: number): number =>
  mean + Math.max(n * sd, 1e-6 * Math.max(1, Math.abs(mean)));

const isUsable = ({ mean, n }: RemoteStats) => Number.isFinite(mean) && n >= 10;

function halfMaximum(slices: readonly Measured[]): { threshold: number; refusal?: Refusal } {
  const peaks = slices.map(({ slice, image, pixels, remote }) => {
    const wall = unmarked(pixels);
    const interior = wall.filter((pixel) => isInterior(slice, pixel));
    return { ...remote, interior: peakOf(interior, image), full: peakOf(wall, image) };
  });
  const peak = Math.max(...peaks.map(({ interior }) => interior));
  const judged = peaks.filter(isUsable);
  const refused = (refusal: Refusal) => ({ threshold: Number.POSITIVE_INFINITY, refusal });
  if (judged.some(({ full, mean, sd }) => full >= mean + 5 * sd && full > peak + 3 * sd)) return refused('edge');
  if (!judged.some(({ interior, mean, sd }) => interior >= mean + 5 * sd)) return refused('none');
  const weak = judged.some(({ interior, mean, sd }) => Number.isFinite(interior) && peak / 2 <= mean + 2 * sd);
  return weak ? refused('weak') : { threshold: peak / 2 };
}

function classify({ pixels, ...measured }: Measured, threshold: number | undefined): LgeSliceResult {
  const { w, h, cs, rs } = measured.image;
  const usable = Number.isFinite(threshold);
  const cls = new Uint8Array(w * h);
  for (const { k, value, excluded, inNoReflow } of pixels) {
    if (excluded) cls[k] = CLASS.excluded;
    else if (usable && value >= threshold!) cls[k] = CLASS.enhanced;
    else cls[k] = usable && inNoReflow ? CLASS.noReflow : CLASS.healthy;
  }
  const area = (test: (pixel: WallPixel) => boolean) => pixels.filter(test).length * cs * rs;
  return {
    ...measured,
    ...{ threshold, cls },
    myo: area(() => true),
    scar: area(({ k }) => cls[k] === CLASS.enhanced),
    mvo: area(({ k }) => cls[k] === CLASS.noReflow),
    excluded: area(({ excluded }) => excluded),
    mvoLost: area(({ k, inNoReflow }) => inNoReflow && cls[k] === CLASS.healthy),
  };
}

export function quantify(slices: readonly LgeSlice[], settings: LgeSettings): LgeStackResult {
  const measured = slices.map((one): Measured => {
    const pixels = wallPixels(one.slice, one.image, settings, one.z);
    return { ...one, pixels, remote: remoteStats(one.slice, one.image, pixels, settings.roi[one.z]) };
  });
  const half = settings.method === 'fwhm' ? halfMaximum(measured) : undefined;
  function thresholdOf({ remote }: Measured): number | undefined {
    if (settings.method === 'nsd') return isUsable(remote) ? aboveRemote(remote, settings.n) : undefined;
    return half?.threshold ?? settings.manual ?? undefined;
  }
  const per = measured.map((one) => classify(one, thresholdOf(one)));
  const ml = (name: keyof Areas) => per.reduce((sum, row) => sum + row[name] * row.thickness, 0) / 1000;
  const [myoMl, scarMl] = [ml('myo'), ml('scar') + ml('mvo')];
  return {
    ...{ per, myoMl, scarMl },
    refusal: half?.refusal,
    myoG: myoMl * DENSITY,
    scarG: scarMl * DENSITY,
    scarPct: (scarMl / myoMl) * 100,
    mvoG: ml('mvo') * DENSITY,
    excludedG: ml('excluded') * DENSITY,
  };
}

/** Half the maximum found enhancement, but no sound threshold for it. */
export const isRefused = ({ refusal }: LgeStackResult): boolean => refusal === 'edge' || refusal === 'weak';

/** The slices whose wall was not judged, for want of a threshold. */
export const unjudged = ({ per }: LgeStackResult): LgeSliceResult[] =>
  per.filter(({ threshold, myo }) => threshold === undefined && myo > 0);

/** There may be enhancement, but nothing measured it. A zone of 0 g would read as a finding. */
export const isUndecided = (result: LgeStackResult): boolean =>
  isRefused(result) || !result.per.some(({ threshold, myo }) => threshold !== undefined && myo > 0);

export const isEnhanced = (cls: number): boolean => cls === CLASS.enhanced || cls === CLASS.noReflow;

/** The class of each cell of the wall: that of the nearest pixel of the wall. */
export function gridClasses({ slice, image, cls }: LgeSliceResult): Uint8Array {
  const { w, h, cs, rs, ox, oy } = image;
  const classAt = (column: number, row: number) => (column >= 0 && column < w && row < h && cls[row * w + column]) || 0;
  const grid = new Uint8Array(CELLS);
  for (let cell = 0; cell < CELLS; cell++) {
    if (slice[cell] !== LBL.myo) continue;
    const [x, y] = cellCentre(cell);
    const [column, row] = [Math.floor((x + ox) / cs), Math.floor((y + oy) / rs)];
    let found = classAt(column, row);
    for (let i = 0; i < 9 && !found; i++) found = classAt(column + (i % 3) - 1, row + Math.floor(i / 3) - 1);
    grid[cell] = found || CLASS.healthy;
  }
  return grid;
}

/** For each ray, the enhanced share of the wall's depth; NaN where it meets no wall. */
export function rayExtent(grid: Uint8Array, [x, y]: Point, rays: number): number[] {
  return Array.from({ length: rays }, (_, ray) => {
    const [cos, sin] = [Math.cos(rayAngle(ray, rays)), Math.sin(rayAngle(ray, rays))];
    let [wall, enhanced] = [0, 0];
    for (let radius = 0; radius < 80; radius += 0.25) {
      const cls = grid[cellAt([x + cos * radius, y + sin * radius])];
      if (cls) wall++;
      if (cls && isEnhanced(cls)) enhanced++;
    }
    return enhanced / wall;
  });
}

/** 0 for no enhancement, then the quarters of the wall's depth. */
export const extentClass = (percent: number): number | undefined =>
  Number.isFinite(percent) ? Math.min(4, Math.max(0, Math.ceil(percent / 25))) : undefined;
