/** The symmetry axis, and regions reflected across it for comparing the two sides of the body. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Measurement, MirrorAxis, Region } from '../../../base/records/measurements.ts';
import { showHint, showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import type { Viewport } from '../../display/viewport.ts';
import { measuresChanged } from '../changed.ts';
import { commit } from '../commit.ts';
import { measureList, measuresHere } from '../lists/viewportLists.ts';
import { removeMeasureObjects } from '../remove.ts';
import { carriedShape } from '../shapes/carried.ts';
import { mirrorAcross } from '../shapes/millimetres.ts';
import { isClosed } from '../shapes/tools.ts';

/** What is done to the axis, or which regions are reflected: the one under the pointer, the selected one or all. */
export type MirrorAction = 'axis' | 'lock' | 'hide' | 'hit' | 'sel' | 'all';

/** The ends of a new axis stay this share of the image's height inside it, where they can be taken hold of. */
const AXIS_INSET = 0.12;

export const axisOf = (viewport: Viewport | null | undefined): MirrorAxis | undefined =>
  (viewport ? measureList(viewport) : []).find((one) => one.type === 'mirror');

export const regionsHere = (viewport: Viewport): Region[] =>
  measuresHere(viewport).filter((one): one is Region => isClosed(one) && !one.findingHidden);

function newAxis(viewport: Viewport, { cols, rows }: ImageRecord): MirrorAxis {
  const pts = [AXIS_INSET, 1 - AXIS_INSET].map((share): [number, number] => [cols / 2, rows * share]);
  const axis: MirrorAxis = { type: 'mirror', slice: viewport.index, pts, locked: false };
  commit(viewport, axis);
  return axis;
}

function changeAxis(axis: MirrorAxis, what: 'lock' | 'hide'): void {
  if (what === 'hide') removeMeasureObjects([axis]);
  else axis.locked = !axis.locked;
  if (app.selected === axis && (what === 'hide' || axis.locked)) app.selected = null;
  measuresChanged();
}

/** A region whose reflection was deleted is reflected again. */
function unreflected(regions: readonly Region[]): Region[] {
  return regions.filter(({ mirrored, mid }) => !mirrored && !(mid && regions.some(({ of }) => of === mid)));
}

function reflect(viewport: Viewport, image: ImageRecord, axis: MirrorAxis, region: Region): void {
  region.hasMirror = true;
  region.mid ??= Math.random().toString(36).slice(2, 10);
  const reflected = carriedShape(region, mirrorAcross(image, axis));
  commit(viewport, { ...reflected, slice: viewport.index, mirrored: true, of: region.mid });
}

export function mirrorAction(viewport: Viewport, what: MirrorAction, hit: Measurement | null = null): void {
  const { image } = viewport;
  if (!image) return;
  const present = axisOf(viewport);
  if (what === 'lock' || what === 'hide') {
    if (present) changeAxis(present, what);
    return;
  }
  // A new axis becomes the selection.
  const chosen = what === 'hit' ? hit : app.selected;
  const axis = present && what !== 'axis' ? present : newAxis(viewport, image);
  const isLoose = () => measureList(viewport).includes(axis) && !axis.locked;
  if (what === 'axis') {
    showHint(
      'Ось симметрии: потяните за концы или за линию на среднюю линию, затем «Зафиксировать ось симметрии»',
      isLoose,
    );
    return;
  }
  const here = regionsHere(viewport);
  const regions = what === 'all' ? unreflected(here) : here.filter((region) => region === chosen);
  for (const region of regions) reflect(viewport, image, axis, region);
  if (!axis.locked)
    showHint(
      app.preMirror
        ? 'Ось симметрии не зафиксирована: проверьте её положение и нажмите «Зафиксировать ось симметрии»'
        : 'Ось симметрии не зафиксирована: проверьте её положение («Показать ось симметрии»), отражённые ROI пойдут за ней',
      isLoose,
    );
  else if (regions.length)
    showStatus(`Отражено: ${regions.length} ROI — сравните значения внизу окна и кривые на графике`);
}
