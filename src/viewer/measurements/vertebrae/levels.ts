/** The names of the vertebrae, and which of them lies at a slice. */
import { distance } from '../../../base/geometry/vectors.ts';
import { clamp } from '../../../base/numbers.ts';
import type { VertebraLabel } from '../../../base/records/measurements.ts';
import type { PatientPoint } from '../../../base/records/points.ts';

const numbered = (prefix: string, count: number) => Array.from({ length: count }, (_, i) => `${prefix}${i + 1}`);

export const SPINE_SECTIONS: [header: string, names: string[]][] = [
  ['Шейные', numbered('C', 7)],
  ['Грудные', numbered('Th', 12)],
  ['Поясничные', numbered('L', 5)],
  ['Крестец и копчик', [...numbered('S', 5), 'Co']],
];

/** From the head down. */
export const VERT: readonly string[] = SPINE_SECTIONS.flatMap(([, names]) => names);

/** So many levels towards the feet; nothing beyond the ends of the spine. */
export const levelFrom = (name: string, down: number): string | undefined => VERT[VERT.indexOf(name) + down];

/** The first name above (−1) or below (1) another that no label has yet. */
export function freeLevel(labels: readonly VertebraLabel[], name: string, way: 1 | -1): string | undefined {
  const next = levelFrom(name, way);
  return labels.some((label) => label.name === next) ? freeLevel(labels, next!, way) : next;
}

const levelsBetween = (one: VertebraLabel, other: VertebraLabel) => VERT.indexOf(other.name) - VERT.indexOf(one.name);

/**
 * The name for a click: one step on from the label that lies nearest, in whatever order they were placed. Between two
 * labels with free names between them it is the one that the distances tell.
 */
export function nextLevel(labels: readonly VertebraLabel[], place: PatientPoint): string | undefined {
  const away = ({ pos }: VertebraLabel) => distance(pos, place);
  const nearestOf = (some: readonly VertebraLabel[]) =>
    some.reduce<VertebraLabel | undefined>(
      (least, one) => (least && away(least) <= away(one) ? least : one),
      undefined,
    );
  const above = nearestOf(labels.filter(({ pos }) => pos[2] > place[2]));
  const below = nearestOf(labels.filter(({ pos }) => pos[2] <= place[2]));
  const count = above && below ? levelsBetween(above, below) : 0;
  if (count > 1) {
    const share = away(above!) / (away(above!) + away(below!));
    return levelFrom(above!.name, clamp(Math.round(share * count), 1, count - 1));
  }
  const nearest = nearestOf(labels)!;
  return levelFrom(nearest.name, place[2] < nearest.pos[2] ? 1 : -1);
}

/** Neighbouring vertebrae differ less than this in their distances. */
const SKIPPING = 1.7;

/** Whether a click beyond all labels lies so far from them that a vertebra between may have been left out. */
export function mayHaveSkipped(labels: readonly VertebraLabel[], place: PatientPoint): boolean {
  const isBeyond = new Set(labels.map(({ pos }) => pos[2] > place[2])).size === 1;
  const [nearest, next] = labels.toSorted((a, b) => distance(a.pos, place) - distance(b.pos, place));
  if (!isBeyond || !nearest || !next) return false;
  const gap = distance(nearest.pos, next.pos) / Math.abs(levelsBetween(nearest, next));
  return distance(nearest.pos, place) > SKIPPING * gap;
}

/** Within this share of the way to the next vertebra a slice goes through the vertebra; further on, through the disc. */
const BODY = 0.3;

/**
 * "L3" or "L3–L4" for a slice; empty beyond the labels, and where a single one tells no distances. `above` tells how far
 * a place lies above the slice's plane, so that a tilted slice has the level at which it crosses the spine.
 */
export function levelAt(labels: readonly VertebraLabel[], above: (place: PatientPoint) => number): string {
  if (labels.length < 2) return '';
  const sorted = labels
    .toSorted((a, b) => b.pos[2] - a.pos[2])
    .map((label) => ({ label, name: label.name, height: above(label.pos) }));
  for (const [i, { label, name, height }] of sorted.entries()) {
    const below = sorted[i + 1];
    const other = below ?? sorted[i - 1]!;
    // Between two labels there may be vertebrae without one.
    const gap = Math.abs(height - other.height) / Math.max(1, Math.abs(levelsBetween(label, other.label)));
    if (Math.abs(height) < BODY * gap) return name;
    if (!below || height <= 0 || below.height >= 0) continue;
    // The upper part of the vertebra below is that vertebra, not the disc above it.
    return -below.height >= BODY * gap ? `${name}–${below.name}` : below.name;
  }
  return '';
}
