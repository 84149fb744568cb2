/** Where the lumen lies in a cross-section, and how bright it and the tissue around it are. A level may be NaN: unknown. */
import type { PlaneSampler } from '../sampling.ts';
import { atFraction, BONE_HU, compass, discPoints, median, type PlanePoint, sortedFinite } from './values.ts';

/** On CT a lumen is at least so much brighter than what surrounds it. */
export const LEAST_CONTRAST_HU = 100;
/** What is this much brighter than a level is something else. */
const BRIGHTER = 1.15;

const RING = compass(64);
const WIDE_DISC = discPoints(6, 0.5);
const FLAT_DISC = discPoints(1, 0.25);
const SEARCH_DISC = discPoints(2.5, 0.25);
const CORE_DISC = discPoints(0.5, 0.25);
const ORIGIN: PlanePoint = [0, 0];

export interface LumenMiddle {
  /** From the point of the centre line. */
  at: PlanePoint;
  /** The tissue 10 to 14 mm out. */
  tissue: number;
  /** The whole vessel's level, if it was accepted. */
  known: number;
  /** The middle's brightness without bone, and without calcium too. */
  probe: number;
  core: number;
  /** What the edges are measured against; NaN when the middle is too dim for a lumen. */
  lumen: number;
}

export const withoutBone = (read: PlaneSampler, ct: boolean): PlaneSampler => (ct ? upTo(read, BONE_HU) : read);

/** Brighter values count as missing. */
function upTo(read: PlaneSampler, brightest: number): PlaneSampler {
  return (x, y) => {
    const value = read(x, y);
    return value > brightest ? Number.NaN : value;
  };
}

const valuesOn = (read: PlaneSampler, disc: readonly PlanePoint[], [cx, cy] = ORIGIN) =>
  disc.map(([x, y]) => read(cx + x, cy + y));

const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
const coreMean = (read: PlaneSampler, at: PlanePoint) => mean(valuesOn(read, CORE_DISC, at).filter(Number.isFinite));

export function tissueLevel(read: PlaneSampler, [cx, cy]: PlanePoint, inner: number, outer: number): number {
  const radii = [inner, (inner + outer) / 2, outer];
  return median(radii.flatMap((mm) => RING.map(([x, y]) => read(cx + x * mm, cy + y * mm))));
}

/** The contrast level of a CT section by itself, such that plaque of 500 to 700 HU does not decide it. */
function ownLevel(read: PlaneSampler): number {
  const all = sortedFinite(valuesOn(read, WIDE_DISC));
  const [low, high] = [atFraction(all, 0.25), atFraction(all, 0.95)];
  const bright = all.filter((value) => value > low + 0.4 * (high - low));
  const own = atFraction(bright, 0.75);
  const near = sortedFinite(valuesOn(read, FLAT_DISC));
  const middle = atFraction(near, 0.5);
  const isFlat = atFraction(near, 0.1) > 0.75 * middle;
  // Much calcium in the wall pushes the level above a middle that is plainly lumen.
  return middle > 150 && isFlat && own > BRIGHTER * middle && own - middle > 60 ? middle : own;
}

const withoutCalcium = (read: PlaneSampler, level: number) => (Number.isNaN(level) ? read : upTo(read, 1.35 * level));

function middleOf(read: PlaneSampler, tissue: number, level: number): PlanePoint | null {
  const values = valuesOn(withoutCalcium(read, level), SEARCH_DISC);
  const peak = Math.max(...values.filter(Number.isFinite));
  if (!(peak > tissue)) return null;
  const limit = Number.isNaN(level) ? Number.POSITIVE_INFINITY : level;
  const top = tissue + 0.75 * (Math.min(peak, limit) - tissue);
  const inside = SEARCH_DISC.filter((_, n) => values[n]! >= top && values[n]! <= BRIGHTER * limit);
  return inside.length ? [mean(inside.map(([x]) => x)), mean(inside.map(([, y]) => y))] : ORIGIN;
}

/** The section's own level, unless it or the middle is too bright for the vessel. A dim middle is plaque or clot. */
function lumenWithin(known: number, own: number, core: number, tissue: number): number {
  if (!(core >= tissue + 0.4 * (known - tissue))) return Number.NaN;
  return own <= BRIGHTER * known && core <= BRIGHTER * own ? own : Math.min(core, BRIGHTER * known);
}

/** `read` leaves out bone already. Null when nothing near the line is brighter than the tissue. */
export function lumenMiddle(read: PlaneSampler, ct: boolean, vesselLevel = Number.NaN): LumenMiddle | null {
  const tissue = tissueLevel(read, ORIGIN, 10, 14);
  const isKnown = ct && Number.isFinite(vesselLevel) && vesselLevel - tissue >= LEAST_CONTRAST_HU;
  const known = isKnown ? vesselLevel : Number.NaN;
  const own = ct ? ownLevel(read) : Number.NaN;
  let level = isKnown ? known : own;
  let at = middleOf(read, tissue, level);
  if (at && !isKnown && coreMean(read, at) > BRIGHTER * level) {
    // The vessel is too thin for the wide disc to show its level.
    level = coreMean(read, at);
    at = middleOf(read, tissue, level);
  }
  if (!at) return null;
  const probe = coreMean(read, at);
  const core = coreMean(withoutCalcium(read, level), at);
  const lumen = isKnown ? lumenWithin(known, own, core, tissue) : Number.isNaN(level) ? probe : level;
  return { at, tissue, known, probe, core, lumen };
}
