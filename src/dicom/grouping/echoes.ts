/*
 * Decides whether stacks split by echo time match slice for slice. The first image of the first
 * stack is the reference for scan settings and directions, while positions are compared with the
 * image at the same index of the first stack. The stacks must therefore arrive in the same slice
 * order, and the first one must not be empty.
 */
import { isClose } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import { UNKNOWN_UID } from '../../base/records/images.ts';
import { isOriginal } from '../header/imageTypes.ts';
import type { StackPart } from './repeats.ts';

/** Equal on all images of all echoes of one acquisition. */
const SHARED = [
  'frameOfReference',
  'seriesUid',
  'studyUid',
  'imageType',
  'complexComponent',
  'geComponent',
  'acquisitionNumber',
  'sliceThickness',
  'spacingBetween',
  'rows',
  'cols',
  'rowSpacing',
  'colSpacing',
  'bValue',
  'temporalPosition',
  'triggerTime',
  'cardiacPct',
  'repetitionTime',
  'flipAngle',
  'inversionTime',
] as const satisfies (keyof ImageRecord)[];

/** The echoes of one plane were taken together, slice for slice. Only then can a decay be fitted through them. */
export function matchingEchoStacks(parts: StackPart[]): boolean {
  const base = parts[0]!.images;
  const reference = base[0]!;
  const { rowDir, colDir } = reference;
  const measured =
    reference.modality === 'MR' &&
    reference.frameOfReference !== '' &&
    reference.seriesUid !== UNKNOWN_UID &&
    isOriginal(reference) &&
    reference.rowSpacing > 0 &&
    reference.colSpacing > 0;
  if (!measured || !rowDir || !colDir) return false;
  return parts.every(({ images }) => {
    const [first] = images;
    // An echo time that is undefined or 0 fails here, and an empty stack fails on its length
    // before `first` is read.
    if (images.length !== base.length || !(first!.echoTime! > 0)) return false;
    // The first stack is compared with itself first, so an image without a position ends the check
    // before another stack reads `base[i]!.position!`.
    return images.every(
      (image, i) =>
        image.echoTime === first!.echoTime &&
        image.echoNumber === first!.echoNumber &&
        SHARED.every((field) => image[field] === reference[field]) &&
        image.position !== undefined &&
        isClose(image.position, base[i]!.position!, 0.1) &&
        image.rowDir !== undefined &&
        isClose(image.rowDir, rowDir, 0.0001) &&
        isClose(image.colDir!, colDir, 0.0001),
    );
  });
}
