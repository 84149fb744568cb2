import type { ImageRecord } from '../base/records/images.ts';
import type { ReformattedImage, Volume } from '../base/records/volumes.ts';

/** What a reslicer says of its image; everything else stays that of the series. */
type Own = Pick<ImageRecord, 'rows' | 'cols' | 'pixels' | 'colSpacing' | 'rowSpacing' | 'sliceThickness'> &
  Partial<ReformattedImage>;

export function reformattedImage(volume: Volume, index: number, own: Own): ReformattedImage {
  const first = volume.slices[0]!;
  // Without a spacing the volume counts pixels as millimetres, and lengths must not.
  const unmeasured = first.colSpacing > 0 ? {} : { colSpacing: 0, rowSpacing: 0 };
  return {
    ...first,
    // These belong to the file that the first slice came from.
    validMask: undefined,
    sliceLocation: undefined,
    rawPixels: undefined,
    shared: null,
    loading: null,
    motion: null,
    siblings: undefined,
    overlays: undefined,
    supported: true,
    min: volume.min,
    max: volume.max,
    instanceNumber: index + 1,
    reformatted: true,
    ...own,
    ...unmeasured,
  };
}
