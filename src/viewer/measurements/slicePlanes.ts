/** Where the slices of a stack lie, for measurements whose points lie on several of them. */
import type { PlacedImage } from '../../base/geometry/imagePlane.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import type { SliceStack } from '../../base/records/volumes.ts';

/** A viewport, or a slice of its stack that is being exported. */
export interface Frame {
  stack: SliceStack | null;
  index: number;
  image: ImageRecord | null;
  series?: SeriesRecord | null;
}

/** Has a place in the patient; a missing spacing counts as 1 mm. */
export const isPlaced = (image: ImageRecord | null | undefined): image is PlacedImage =>
  !!image?.position && !!image.rowDir && !!image.colDir;

/** The image of a slice, or one with its place alone where the slice would have to be computed first. */
export function imageOfSlice({ stack, index, image }: Frame, slice: number): ImageRecord | undefined {
  if (slice === index) return image ?? undefined;
  if (!stack || slice < 0 || slice >= stack.count) return undefined;
  const computed = stack.plane !== undefined && stack.plane !== 'section';
  if (!computed) return stack.get(slice) ?? undefined;
  const position = stack.positionOf(slice);
  return image && position ? { ...image, position } : undefined;
}
