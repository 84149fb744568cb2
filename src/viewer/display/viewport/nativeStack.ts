/*
 * Presents the images a series already holds as a stack, reading the array at each call, so an
 * index outside it gives undefined.
 */
import { normalOf } from '../../../base/geometry/imagePlane.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import type { SliceStack } from '../../../base/records/volumes.ts';

/** A series' own images. */
export function nativeStack({ images }: SeriesRecord): SliceStack {
  return {
    count: images.length,
    get: (i) => images[i],
    positionOf: (i) => images[i]?.position,
    normalAt: (i) => images[i] && normalOf(images[i]),
  };
}
