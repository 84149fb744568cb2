/** Copying measurements into another viewport: to the same place of the body, or else of the picture. */
import { dropOnto, hasPatientPlane, normalOf, worldAt } from '../../base/geometry/imagePlane.ts';
import { add } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { DrawnMeasurement, Measurement, MeasurementKey } from '../../base/records/measurements.ts';
import type { ImagePoint, PatientPoint, Vector } from '../../base/records/points.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../display/app.ts';
import { matchingSlicePlanes, sameSpaceStrict, sliceThrough } from '../display/spaces.ts';
import type { Viewport } from '../display/viewport.ts';
import { measuresChanged } from './changed.ts';
import { commit } from './commit.ts';
import { measureKeyOf, measuresHere } from './lists/viewportLists.ts';
import { selection } from './selection.ts';
import { kindOf } from './shapes/tools.ts';
import { imageOfSlice } from './slicePlanes.ts';

interface MeasurementClipboard {
  key: MeasurementKey;
  /** Not the image itself, whose pixels would outlast its study. */
  src: Pick<ImageRecord, 'studyUid' | 'frameOfReference' | 'cols' | 'rows'> & { normal: Vector | undefined };
  /** `world` is absent when the image had no place in the patient. */
  items: { measurement: DrawnMeasurement; world?: PatientPoint[] }[];
}

declare module '../display/app.ts' {
  interface AppState {
    clip?: MeasurementClipboard;
  }
}

/** What belongs to the image or the view that a measurement was made on. */
const LEFT_BEHIND = new Set('color lab labSector edge images obl dcePhase sl cobbAngle mapCopy'.split(' '));

export const canCopyMeasure = (one: Measurement): boolean =>
  kindOf(one.type).copies && !(one.type === 'cobb' && one.sl?.some((slice) => slice !== one.slice));

function copyOf(one: Measurement): DrawnMeasurement {
  const fields = Object.entries(one).filter(([name]) => !LEFT_BEHIND.has(name));
  return structuredClone(Object.fromEntries(fields)) as DrawnMeasurement;
}

/** False when nothing that can be copied is selected on a shown slice. */
export function copyMeasures(): boolean {
  const chosen = selection().filter(canCopyMeasure);
  const viewport = [app.active, ...app.viewports].find(
    (one) => chosen[0] && one && measuresHere(one).includes(chosen[0]),
  );
  const image = viewport?.image;
  if (!viewport || !image) return false;
  const { studyUid, frameOfReference, cols, rows } = image;
  app.clip = {
    key: measureKeyOf(viewport),
    src: { studyUid, frameOfReference, cols, rows, normal: normalOf(image) },
    items: chosen.map((one) => ({
      measurement: copyOf(one),
      world: hasPatientPlane(image) ? one.pts.map((point) => worldAt(image, point)!) : undefined,
    })),
  };
  showStatus(`Скопировано измерений: ${chosen.length} · вставить в другом окне — ⌘V`);
  return true;
}

/** Brings the viewport to the slice nearest to the copied points. Nothing when it shows another patient space. */
function goToCopies(viewport: Viewport, { src, items }: MeasurementClipboard) {
  const { image, stack } = viewport;
  const points = items.flatMap(({ world }) => world ?? []);
  if (!stack || !points.length || !hasPatientPlane(image) || !sameSpaceStrict(src, image)) return undefined;
  const centre = points.reduce((sum: Vector, point) => add(sum, point, 1 / points.length), [0, 0, 0] as Vector);
  const slice = sliceThrough(stack, normalOf(image)!, centre as PatientPoint);
  const there = imageOfSlice(viewport, slice);
  if (!hasPatientPlane(there)) return undefined;
  if (slice !== viewport.index) viewport.step(slice - viewport.index);
  return there;
}

/** False when there is nothing to paste, or nowhere. */
export function pasteMeasures(viewport: Viewport | null): boolean {
  const { clip } = app;
  const shown = viewport?.image;
  if (!clip || !viewport || !shown) return false;
  if (measureKeyOf(viewport) === clip.key) {
    showStatus('Эти измерения уже есть в этом окне (общие для всех фаз и b-факторов серии)');
    return true;
  }
  const { src, items } = clip;
  const there = goToCopies(viewport, clip);
  const onPicture = ([x, y]: ImagePoint): ImagePoint => [(x * shown.cols) / src.cols, (y * shown.rows) / src.rows];
  for (const { measurement, world } of items) {
    const pts = there && world ? world.map((point) => dropOnto(there, point).point) : measurement.pts.map(onPicture);
    commit(viewport, { ...structuredClone(measurement), slice: viewport.index, pts });
  }
  app.selected = null;
  measuresChanged();
  const told = [
    `Вставлено измерений: ${items.length}`,
    !there && 'другое исследование: вставлено на то же место снимка',
    there && !matchingSlicePlanes(src.normal, normalOf(there), true) && 'другая плоскость: вставлена проекция',
  ];
  showStatus(told.filter(Boolean).join(' · '));
  return true;
}
