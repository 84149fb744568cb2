/** Whether an image came again with other data. */
import type { ImageRecord } from '../../../base/records/images.ts';

/** What an image tells of its patient and study. Nothing is grouped, placed or measured by these. */
export const PERSONAL = [
  'patientName',
  'patientId',
  'patientBirth',
  'patientSex',
  'patientAge',
  'patientSize',
  'patientWeight',
  'accession',
  'institution',
  'studyDate',
  'studyTime',
  'studyDesc',
] as const satisfies (keyof ImageRecord)[];

/** What makes it another image in the viewer's eyes. */
export const OWN = [
  'seriesDesc',
  'seriesNumber',
  'protocolName',
  'modality',
  'bodyPart',
  'instanceNumber',
  'sopClass',
  'rows',
  'cols',
  'position',
  'rowDir',
  'colDir',
  'rowSpacing',
  'colSpacing',
  'sliceThickness',
] as const satisfies (keyof ImageRecord)[];

export const differ = (one: ImageRecord, other: ImageRecord, fields: readonly (keyof ImageRecord)[]) =>
  fields.some((field) => JSON.stringify(one[field]) !== JSON.stringify(other[field]));

export const wasCorrected = (image: ImageRecord, next: ImageRecord): boolean =>
  differ(image, next, OWN) || differ(image, next, PERSONAL);
