/** Copying measurements into another viewport: to the same place of the body, or else of the picture. */
import { hasPatientPlane, normalOf, type PlacedImage, worldAt } from '../../base/geometry/imagePlane.ts';
import { add } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { DrawnMeasurement, Measurement } from '../../base/records/measurements.ts';
import type { PatientPoint, Vector } from '../../base/records/points.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../display/app.ts';
import { matchingSlicePlanes, sameSpaceStrict, sliceThrough } from '../display/spaces.ts';
import type { Viewport } from '../display/viewport.ts';
import { measuresChanged } from './changed.ts';
import { commit } from './commit.ts';
import { oblKey } from './lists/listKeys.ts';
import { measureKeyOf, measuresHere } from './lists/viewportLists.ts';
import { carryInBody, carryOnPicture } from './pastePlace.ts';
import { selection } from './selection.ts';
import { carriedShape } from './shapes/carried.ts';
import { kindOf } from './shapes/tools.ts';
import { imageOfSlice } from './slicePlanes.ts';

interface MeasurementClipboard {
  /** The list and the plane that they were taken from. */
  from: string;
  /** Where the image lies; its pixels would outlast their study. */
  src: ImageRecord;
  items: DrawnMeasurement[];
}

declare module '../display/app.ts' {
  interface AppState {
    clip?: MeasurementClipboard;
  }
}

/** What belongs to the image or the view that a measurement was made on. */
const LEFT_BEHIND = new Set('id color lab labSector edge images obl dcePhase sl cobbAngle mapCopy'.split(' '));

const placeOf = (viewport: Viewport) => `${measureKeyOf(viewport)} ${oblKey(viewport)}`;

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
  const { studyUid, frameOfReference, cols, rows, colSpacing, rowSpacing, position, rowDir, colDir } = image;
  const src = { studyUid, frameOfReference, cols, rows, colSpacing, rowSpacing, position, rowDir, colDir };
  app.clip = { from: placeOf(viewport), src: src as ImageRecord, items: chosen.map(copyOf) };
  showStatus(`Скопировано измерений: ${chosen.length} · вставить в другом окне — ⌘V`);
  return true;
}

/** Brings the viewport to the slice nearest to the copied points. Nothing when it shows another patient space. */
function goToCopies(viewport: Viewport, { src, items }: MeasurementClipboard): PlacedImage | undefined {
  const { image, stack } = viewport;
  if (!stack || !hasPatientPlane(src) || !hasPatientPlane(image) || !sameSpaceStrict(src, image)) return undefined;
  const points = items.flatMap(({ pts }) => pts.map((point) => worldAt(src, point)!));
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
  const { src, items } = clip;
  // Only in a body the copies have a slice of their own: of photographs or films, each may get them.
  if (placeOf(viewport) === clip.from && (hasPatientPlane(src) || items[0]!.slice === viewport.index)) {
    showStatus('Эти измерения уже есть в этом окне (общие для всех фаз и b-факторов серии)');
    return true;
  }
  const there = goToCopies(viewport, clip);
  let refused = 0;
  for (const item of items) {
    const carry = there ? carryInBody(src as PlacedImage, there, item) : carryOnPicture(src, shown, item);
    const copy = structuredClone(item);
    if (carry) commit(viewport, Object.assign(copy, carriedShape(item, carry), { slice: viewport.index }));
    else refused++;
  }
  app.selected = null;
  measuresChanged();
  const isTilted = there && !matchingSlicePlanes(normalOf(src), normalOf(there), true);
  const told = [
    `Вставлено измерений: ${items.length - refused}`,
    !there && src.studyUid === shown.studyUid && 'вставлено на то же место снимка',
    !there && src.studyUid !== shown.studyUid && 'другое исследование: вставлено на то же место снимка',
    isTilted && refused < items.length && 'другая плоскость: размеры сохранены, проверьте место',
    refused > 0 && `не вставлено: ${refused}, в этой плоскости их размеры ничего не значат`,
  ];
  showStatus(told.filter(Boolean).join(' · '));
  return true;
}
