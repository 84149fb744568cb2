/** In linked viewports the doctor looks at one place: a series or plane that comes into one of them opens there. */

import { dropOnto, hasPatientPlane, normalOf, worldAt } from '../../../base/geometry/imagePlane.ts';
import { toImage, toScreen } from '../../../base/geometry/viewTransform.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { MonitorImage } from '../../../base/records/monitors.ts';
import type { PatientPoint } from '../../../base/records/points.ts';
import { likelySamePatient } from '../../../dicom/recognising/samePatient.ts';
import { app } from '../app.ts';
import { carryOver, matchingSlicePlanes, sliceAtSourceCenter } from '../spaces.ts';
import type { Viewport } from '../viewport.ts';
import { clampZoom, mmPerPixel } from './viewportView.ts';

/** What a viewport showed, and how near. */
interface Sight {
  image: ImageRecord;
  zoom: number;
  pan: [x: number, y: number];
  /** The patient's point in the middle of the viewport. */
  middle?: PatientPoint;
  mmPerPixel?: number;
}

/** Puts a newly filled viewport on the slice where another image lies. False for another plane or another space. */
export function levelLike(viewport: Viewport, reference: MonitorImage | null | undefined): boolean {
  const { image } = viewport;
  if (!reference?.position || !image?.position) return false;
  const position = carryOver(reference.position, reference, image);
  if (!position || !matchingSlicePlanes(normalOf(reference), normalOf(image), true)) return false;
  viewport.index = sliceAtSourceCenter(viewport, { ...reference, position });
  return true;
}

const sightsOf = (viewports: readonly (Viewport | null)[]): Sight[] =>
  viewports.flatMap((viewport) => {
    const { image, view, size } = viewport ?? {};
    if (!viewport || !image || !view || !size) return [];
    const middle = worldAt(image, toImage(viewport.transform(image), size[0] / 2, size[1] / 2));
    return { image, zoom: view.zoom, pan: [view.panX, view.panY], middle, mmPerPixel: mmPerPixel(viewport) };
  });

const personOf = ({ patientId, patientName, patientBirth }: ImageRecord) => ({
  patientId,
  patientName,
  birth: patientBirth,
});

function isSamePlane(a: ImageRecord, b: ImageRecord | null): boolean {
  if (!b) return false;
  const isOneStudy = a.studyUid === b.studyUid;
  return (
    (isOneStudy || likelySamePatient(personOf(a), personOf(b))) &&
    matchingSlicePlanes(normalOf(a), normalOf(b), isOneStudy)
  );
}

/** As near as before, with the same part of the patient in the middle. */
function lookAsNear(viewport: Viewport, before: Sight): void {
  const { image, view, size } = viewport;
  if (!image) return;
  const present = mmPerPixel(viewport);
  const equalMm = app.link.mm && present && before.mmPerPixel;
  const zoom = equalMm ? clampZoom((view.zoom * present) / before.mmPerPixel!) : before.zoom;
  const [panX, panY] = before.pan;
  Object.assign(view, { zoom, panX, panY });
  const middle = before.middle && carryOver(before.middle, before.image, image);
  // A whole image stands in the middle of its viewport.
  if (!middle || !hasPatientPlane(image) || (before.zoom === 1 && !panX && !panY)) return;
  const [x, y] = toScreen(viewport.transform(image), dropOnto(image, middle).point);
  Object.assign(view, { panX: panX + size[0] / 2 - x, panY: panY + size[1] / 2 - y });
}

/**
 * What the last viewport showed that got another series. The next one may want it back: after a series of another plane,
 * or when two compared studies change places.
 */
let last: Sight[] = [];

/** The slices that the linked window on the other monitor stands on, the scrolled one first. */
let elsewhere: readonly MonitorImage[] = [];

export function seenElsewhere(images: readonly MonitorImage[]): void {
  elsewhere = images;
}

/** Called before a viewport gets another series or plane; the answer brings that to the place in sight. */
export function keepInSight(viewport: Viewport): () => void {
  if (!app.sync && !app.link.zoom && !app.link.mm) return () => {};
  const own = sightsOf([viewport]);
  const beside = sightsOf([app.active, ...app.viewports]);
  const before = last;
  if (own.length) last = own;
  return () => {
    const inView = [...own, ...beside].map(({ image }) => image);
    if (app.sync) [...inView, ...elsewhere, before[0]?.image].some((image) => levelLike(viewport, image));
    // A viewport that was empty shows its first series whole.
    const near = own.length
      ? [...own, ...before, ...beside].find(({ image }) => isSamePlane(image, viewport.image))
      : null;
    if (near) lookAsNear(viewport, near);
  };
}
