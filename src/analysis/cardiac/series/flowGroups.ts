/** The planes of a study in which flow was measured. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { planeKey } from '../../../dicom/grouping/planes.ts';
import { isFlow } from './flowImage.ts';

export const LEAST_PHASES = 8;

/** A series of several planes was cut into its phases. */
export function fitsFlow({ images, phases = [] }: SeriesRecord): boolean {
  const isLong = Math.max(images.length, phases.length) >= LEAST_PHASES;
  return isLong && isFlow(images[0]) && Number.isFinite(images[0]!.triggerTime);
}

/** Equal for the images of one plane. */
export const placeOf = (image: ImageRecord): string => `${image.position!.map(Math.round)}|${planeKey(image)}`;

/** Velocity and magnitude images by plane. A file that was opened from two folders counts once. */
export function flowGroups({ series }: StudyRecord): ImageRecord[][] {
  const groups = new Map<string, Map<unknown, ImageRecord>>();
  for (const image of series.flatMap(({ modality, images }) => (modality === 'CT' ? [] : images))) {
    if (!isFlow(image) || !image.position || !image.rowDir) continue;
    const place = placeOf(image);
    const group = groups.get(place) ?? new Map<unknown, ImageRecord>();
    const identity = image.sopUid ? `${image.sopUid}|${image.frameIndex}` : image;
    if (!group.has(identity)) group.set(identity, image);
    groups.set(place, group);
  }
  return [...groups.values()].filter(({ size }) => size >= LEAST_PHASES).map((group) => [...group.values()]);
}
