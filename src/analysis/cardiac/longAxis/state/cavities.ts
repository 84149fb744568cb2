/** The rules by which a click or three landmarks become the cavities of the left ventricle and atrium. */
import { emptyPhase, type LaxPhaseRecord, type LongAxisCine } from '../../series/preparedCine.ts';
import { fillHoles, largest, type Mask } from '../../shared/masks.ts';
import type { Point } from '../../shared/view.ts';
import { chamberOf } from '../core/atrium.ts';
import { measure, midpoint } from '../core/measure.ts';
import { areaCurve, countOf, grow, halfPlane, intersect, meanAround, side, subtract, trimNecks } from '../core/pool.ts';

export const CAVITIES = ['lv', 'la'] as const;
export type Cavity = (typeof CAVITIES)[number];

/** A pool beyond these limits has leaked. The ventricle keeps a narrow apex: only a large cut counts there. */
const RULES = {
  lv: { squareCm: 90, reachMm: 130, cutBelow: 0.85, other: 'la', axis: 'far' },
  la: { squareCm: 65, reachMm: 80, cutBelow: 1, other: 'lv', axis: 'perp' },
} as const;
const HIGHEST_FRAC = 0.8;
const NECK_MM = 3;
export const LA_CONTOUR_VERSION = 2;

export interface Found {
  mask: Mask;
  /** The threshold in per cent, when it had to rise. */
  raised: number;
  trimmed: boolean;
}

const inPixels = (mm: number, { rs, cs }: LongAxisCine) => mm / Math.min(rs || 1, cs || 1);

export const measureCavity = (cine: LongAxisCine, marks: LaxPhaseRecord, kind: Cavity) =>
  measure(marks[kind], cine, marks.ann, RULES[kind].axis);

/** One piece without holes on the cavity's side of the annulus; null when nothing remains. */
export function tidied(cine: LongAxisCine, marks: LaxPhaseRecord, kind: Cavity, mask: Mask): Mask | null {
  const seed = marks[`${kind}Seed`];
  const clipped = seed && marks.ann.length === 2 ? intersect(mask, halfPlane(cine, marks.ann, seed)) : mask;
  return clipped.includes(1) ? fillHoles(largest(clipped, cine.w, cine.h), cine.w, cine.h) : null;
}

/** The same, and out of the other cavity. */
export function tidiedApart(cine: LongAxisCine, marks: LaxPhaseRecord, kind: Cavity, mask: Mask): Mask | null {
  const other = marks[RULES[kind].other];
  const piece = tidied(cine, marks, kind, subtract(mask, other));
  return piece && subtract(piece, other);
}

function search(cine: LongAxisCine, marks: LaxPhaseRecord, kind: Cavity, seed: Point, frame: number): Found | null {
  const { squareCm, reachMm, cutBelow, other } = RULES[kind];
  const allow = subtract(halfPlane(cine, marks.ann, seed), marks[other]);
  const mostPixels = (100 * squareCm) / ((cine.rs || 1) * (cine.cs || 1));
  for (let frac = marks.frac; frac <= HIGHEST_FRAC + 1e-9; frac += 0.05) {
    const pool = grow(cine.pixels[frame]!, cine, seed, { frac, allow, maxR: inPixels(reachMm, cine) });
    if (!pool) return null;
    let cut = trimNecks(pool, cine, seed, Math.max(1, Math.round(inPixels(NECK_MM, cine))));
    if (kind === 'la') cut = chamberOf(cut, cine.pixels[frame]!, cine, seed, marks.ann);
    const trimmed = cut.includes(1) && countOf(cut) < cutBelow * countOf(pool);
    const mask = trimmed ? cut : pool;
    if (countOf(mask) <= mostPixels) return { mask, trimmed, raised: frac > marks.frac ? Math.round(100 * frac) : 0 };
  }
  return null;
}

/** Finds a cavity from its seed again. One that was corrected by hand is only clipped at the annulus. */
export function regrow(cine: LongAxisCine, marks: LaxPhaseRecord, kind: Cavity, frame: number): Found | null {
  const { ann, lvSeed, [kind]: before, [`${kind}Seed` as const]: seed } = marks;
  const [a, b] = ann;
  let found: Found | null = null;
  if (!seed || !a || !b || (kind === 'la' && lvSeed && side(a, b, seed) === side(a, b, lvSeed))) marks[kind] = null;
  else if (before && marks[`${kind}Edited`]) marks[kind] = tidied(cine, marks, kind, before);
  else {
    found = search(cine, marks, kind, seed, frame);
    marks[kind] = found?.mask ?? null;
    if (kind === 'la') marks.laContourVersion = LA_CONTOUR_VERSION;
  }
  if (found || !marks[kind]) marks[`${kind}Edited`] = false;
  return found;
}

export function regrowBoth(cine: LongAxisCine, marks: LaxPhaseRecord, frame: number): void {
  // The old atrium would keep the ventricle from following an annulus that moved towards it.
  if (marks.la && marks.laSeed && marks.ann.length === 2) marks.la = tidied(cine, marks, 'la', marks.la);
  for (const kind of CAVITIES) regrow(cine, marks, kind, frame);
}

/** Gives a cine without a systole the frame where the diastole's ventricle is smallest. */
export function proposeEs(cine: LongAxisCine): void {
  const { lv, lvSeed, ann, frac } = cine.ph.ed;
  if (cine.esT !== null || !lv || !lvSeed || ann.length < 2) return;
  const growth = { frac, allow: halfPlane(cine, ann, lvSeed), maxR: inPixels(RULES.lv.reachMm, cine) };
  // From the found cavity: grown from its seed again, one that had leaked would follow its neighbours.
  const areas = areaCurve(cine.pixels, cine, lv, growth, cine.edT).with(cine.edT, Number.NaN);
  const smallest = areas.indexOf(Math.min(...areas.filter(Number.isFinite)));
  if (smallest >= 0) Object.assign(cine, { esT: smallest, esGuess: true });
}

/** The brightest spot near a point, on that point's side of the annulus. The middle is favoured. */
function seedNear(
  cine: LongAxisCine,
  frame: number,
  [a, b]: [Point, Point],
  middle: Point,
  radius: number,
): Point | null {
  const wanted = side(a, b, middle);
  if (!wanted) return null;
  const step = Math.max(1, Math.floor(radius / 8));
  let best: { score: number; seed: Point } | undefined;
  for (let dy = -radius; dy <= radius; dy += step)
    for (let dx = -radius; dx <= radius; dx += step) {
      const [x, y, offset] = [Math.round(middle[0] + dx), Math.round(middle[1] + dy), Math.hypot(dx, dy)];
      const inImage = x >= 2 && y >= 2 && x < cine.w - 2 && y < cine.h - 2;
      if (offset > radius || !inImage || side(a, b, [x + 0.5, y + 0.5]) !== wanted) continue;
      const score = meanAround(cine.pixels[frame]!, cine.w, x, y) - (0.15 * cine.top * offset) / radius;
      if (!best || score > best.score) best = { score, seed: [x, y] };
    }
  return best?.seed ?? null;
}

/** Both cavities from the two ends of the annulus and the apex. */
export function traceLandmarks(cine: LongAxisCine, frame: number, points: readonly Point[]): LaxPhaseRecord {
  const [a, b, apex] = points as [Point, Point, Point];
  const mid = midpoint(a, b);
  const radius = Math.max(2, Math.round(Math.hypot(a[0] - b[0], a[1] - b[1]) / 4));
  const seedAt = (share: number) =>
    seedNear(cine, frame, [a, b], [mid[0] + share * (apex[0] - mid[0]), mid[1] + share * (apex[1] - mid[1])], radius);
  const marks = { ...emptyPhase(), ann: [a, b], lvSeed: seedAt(0.35), laSeed: seedAt(-0.2) };
  regrowBoth(cine, marks, frame);
  return marks;
}
