/** Linked slices of two compared studies: as many millimetres, or as large a part of the stack. */

import { normalOf } from '../../../base/geometry/imagePlane.ts';
import { dot } from '../../../base/geometry/vectors.ts';
import type { Vector } from '../../../base/records/points.ts';
import { app, type CompareAnchor } from '../../display/app.ts';
import { matchingSlicePlanes, nearestLevel, placeOf } from '../../display/spaces.ts';
import type { Viewport } from '../../display/viewport.ts';
import { compareLocalizer } from './matchSeries.ts';

/**
 * NaN stands for "no position" and is caught by the isFinite checks of the callers.
 */
function levelOf({ stack, index }: Viewport, normal: Vector | null | undefined): number {
  const place = stack && placeOf(stack, index);
  return place && normal ? dot(place, normal) : Number.NaN;
}

/** Where both viewports stand now. */
export function compareAnchor(): CompareAnchor {
  const { pair } = app.compare!;
  // Both positions are measured along the normal of the first viewport, otherwise their
  // millimetres couldn't be compared. Without usable positions, or with a localizer in the pair,
  // positions is null and only the indices count.
  const [normal, other] = pair.map(({ image }) => (image ? normalOf(image) : undefined));
  const positions = pair.map((viewport) => levelOf(viewport, normal)) as [number, number];
  const placed =
    positions.every(Number.isFinite) &&
    matchingSlicePlanes(normal, other, false) &&
    !pair.some(({ series }) => series && compareLocalizer(series));
  return { indices: [pair[0].index, pair[1].index], positions: placed ? positions : null, normal: normal ?? null };
}

/** From now on the compared viewports, and others beside them, follow each other from where they stand. */
export function anchorAnew(viewport: Viewport): void {
  // A viewport outside the pair leaves the anchor alone, as does scrolling that isn't linked.
  if (!app.sync || !app.compare?.pair.includes(viewport)) return;
  app.compare.anchor = compareAnchor();
  app.syncAnchors.clear();
}

function matchingIndex(
  { indices, positions, normal }: CompareAnchor,
  from: 0 | 1,
  source: Viewport,
  other: Viewport,
): number {
  const to = from ? 0 : 1;
  const level = levelOf(source, normal);
  // Millimetres: with anchor positions 10 and 40, a source now at 25 has moved by 15, so the other
  // goes to the slice nearest to 55.
  if (positions && Number.isFinite(level) && Number.isFinite(levelOf(other, normal)))
    return nearestLevel(other.stack!, normal!, positions[to] + level - positions[from]);
  // Share of the stack: from anchor indices 5 and 10 in stacks of 21 and 41 slices, a source at 10
  // has moved 5 / 20 = 0.25, so the other goes to 10 + 0.25 * 40 = 20. The divisor is at least 1
  // for a stack of one slice, and the result is kept within the other stack.
  const share = (source.index - indices[from]) / Math.max(1, source.stack!.count - 1);
  const last = other.stack!.count - 1;
  return Math.min(last, Math.max(0, Math.round(indices[to] + share * last)));
}

/** Called after a viewport moved to another slice. */
export function syncCompare(source: Viewport): void {
  const { compare, sync, altDown } = app;
  const from = compare?.pair.indexOf(source);
  if (!compare?.anchor || !sync || (from !== 0 && from !== 1)) return;
  const other = compare.pair[from ? 0 : 1];
  if (!source.stack || !other.stack) return;
  // With Alt held the source moves alone, and the new offset becomes the anchor, so later
  // scrolling keeps it.
  if (altDown) {
    compare.anchor = compareAnchor();
    return;
  }
  const index = matchingIndex(compare.anchor, from, source, other);
  if (index === other.index) return;
  other.index = index;
  other.draw();
}
