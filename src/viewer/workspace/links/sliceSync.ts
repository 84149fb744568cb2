/** Linked slices: the other viewports go to the slice that matches the one being scrolled. */

import { normalOf } from '../../../base/geometry/imagePlane.ts';
import { dot } from '../../../base/geometry/vectors.ts';
import type { Vector } from '../../../base/records/points.ts';
import { app } from '../../display/app.ts';
import {
  matchingSlicePlanes,
  nearestLevel,
  placeOf,
  sharedSliceSpace,
  sliceAtSourceCenter,
} from '../../display/spaces.ts';
import type { Viewport } from '../../display/viewport.ts';
import { compareAnchor } from '../../studies/compare/compareScroll.ts';

/** One direction for all slices of a viewport, which may be tilted against each other. */
function directionOf({ image, stack }: Viewport): Vector | undefined {
  const shown = image ? normalOf(image) : undefined;
  const middle = stack?.normalAt?.(Math.floor(stack.count / 2));
  // A localizer has slices of several planes.
  return matchingSlicePlanes(middle, shown, false) ? middle : shown;
}

/** Millimetres along the viewport's direction; nothing for a viewport without a place in the patient. */
function levelOf(viewport: Viewport): number | undefined {
  const { stack, index } = viewport;
  const direction = directionOf(viewport);
  const place = stack && placeOf(stack, index);
  return direction && place ? dot(place, direction) : undefined;
}

/** From now on the viewport keeps its distance to the others as it is. */
function anchorSync(viewport: Viewport): void {
  app.syncAnchors.set(viewport, { series: viewport.series, at: levelOf(viewport) ?? 0 });
}

/**
 * Anchors tell a distance only together. When a viewport has got another series, all are taken anew: with the new one
 * among old ones, viewports would jump by as much as was scrolled since the old ones were taken.
 */
function refreshAnchors(viewports: readonly Viewport[]): void {
  const fresh = viewports.every((viewport) => app.syncAnchors.get(viewport)?.series === viewport.series);
  if (!fresh) for (const viewport of viewports) anchorSync(viewport);
}

/** A series that came into a viewport is linked from where it stands now, not from where the next step brings it. */
export function anchorNewSeries(): void {
  if (app.sync) refreshAnchors(app.viewports.filter(({ image }) => image));
}

/** The slice at the same distance as when the anchors were taken; nothing for another plane. */
function byDistance(target: Viewport, source: Viewport): number | undefined {
  const [from, to] = [source.image!, target.image!];
  const normal = normalOf(to);
  const level = levelOf(source);
  const sameStudy = from.studyUid === to.studyUid;
  if (!normal || level === undefined || !matchingSlicePlanes(normalOf(from), normal, sameStudy)) return undefined;
  const at = (viewport: Viewport) => app.syncAnchors.get(viewport)!.at;
  const [along, own] = [directionOf(source)!, directionOf(target)!];
  // One study may be seen from the feet and the other from the head.
  const moved = (level - at(source)) * (dot(along, own) < 0 ? -1 : 1);
  return nearestLevel(target.stack!, own, at(target) + moved);
}

/** `enabling`: the link was just switched on, and other studies stay where they are. */
function syncFrom(source: Viewport, enabling = false): void {
  const from = source.image;
  if (!from?.position || !normalOf(from)) return;
  const others = app.viewports.filter((viewport) => viewport !== source && viewport.image);
  refreshAnchors([source, ...others]);
  const pair: readonly Viewport[] = app.compare?.pair ?? [];
  for (const target of others) {
    // Compared ones have a link of their own.
    if (pair.includes(source) && pair.includes(target)) continue;
    const to = target.image!;
    if (enabling && to.studyUid !== from.studyUid) continue;
    const index = sharedSliceSpace(from, to) ? sliceAtSourceCenter(target, from) : byDistance(target, source);
    if (index === undefined || index === target.index) continue;
    target.index = index;
    target.draw();
  }
}

/** With Option the viewport moves by itself, and keeps its new distance. */
export function followStep(viewport: Viewport): void {
  if (!app.sync) return;
  if (!app.altDown) syncFrom(viewport);
  else for (const other of app.viewports) if (other.series) anchorSync(other);
}

export function setSliceSync(on: boolean): void {
  app.sync = on;
  app.syncAnchors.clear();
  if (app.compare) app.compare.anchor = on ? compareAnchor() : null;
  if (!on) return;
  if (app.active) syncFrom(app.active, true);
  // Only now: distances count from where the viewports have come to stand.
  for (const viewport of app.viewports) if (viewport.series) anchorSync(viewport);
}
