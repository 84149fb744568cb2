import type { DataSet } from 'dicom-parser';
import type { DecodableImage, ImageRecord, OverlayPlane } from '../../base/records/images.ts';
import { binary, bytesOf, elementOf, integer } from '../file/fields.ts';

/** 6000 to 601E. */
const GROUPS = Array.from({ length: 16 }, (_, i) => `x60${(i * 2).toString(16).padStart(2, '0')}`);

/** Keeps the planes that show anything. Frames of a longer file have none: its planes may belong to any of them. */
export function readOverlays(ds: DataSet, image: DecodableImage): void {
  if (image.enhanced || image.frames > 1) return;
  const planes = GROUPS.flatMap((group) => readPlane(ds, group) ?? []);
  if (planes.length) image.overlays = planes;
}

/** For every picture that is said to show no patient data: scanners write the name into these planes too. */
export function withoutOverlays(image: ImageRecord): ImageRecord {
  return image.overlays ? { ...image, overlays: undefined } : image;
}

function readPlane(ds: DataSet, group: string): OverlayPlane | undefined {
  const data = elementOf(ds, `${group}3000`);
  const rows = binary(ds, `${group}0010`, 'US');
  const cols = binary(ds, `${group}0011`, 'US');
  if (!data || !rows || !cols) return undefined;
  const size = Math.ceil((rows * cols) / 8);
  const bitsAllocated = binary(ds, `${group}0100`, 'US') ?? 1;
  if (bitsAllocated !== 1 || (integer(ds, `${group}0015`) ?? 1) > 1 || data.length < size) return undefined;
  const bits = Uint8Array.from(bytesOf(ds, data, 0, size));
  if (!bits.some(Boolean)) return undefined;
  return {
    rows,
    cols,
    top: (binary(ds, `${group}0050`, 'SS') ?? 1) - 1,
    left: (binary(ds, `${group}0050`, 'SS', 1) ?? 1) - 1,
    bits,
  };
}
