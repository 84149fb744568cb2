/** The ways in which a file's data set and pixels may be stored. */

export const IMPLICIT = '1.2.840.10008.1.2';
export const BIG_ENDIAN = '1.2.840.10008.1.2.2';
export const DEFLATED = '1.2.840.10008.1.2.1.99';
export const RLE = '1.2.840.10008.1.2.5';

/** Pixels that the page reads by itself. */
export const UNCOMPRESSED: ReadonlySet<string> = new Set([IMPLICIT, '1.2.840.10008.1.2.1', BIG_ENDIAN]);

/** Pixels that the main process decodes, frame by frame. */
export const COMPRESSED: ReadonlySet<string> = new Set([
  // JPEG: baseline, extended, lossless, lossless with first-order prediction.
  '1.2.840.10008.1.2.4.50',
  '1.2.840.10008.1.2.4.51',
  '1.2.840.10008.1.2.4.57',
  '1.2.840.10008.1.2.4.70',
  // JPEG-LS: lossless, near-lossless.
  '1.2.840.10008.1.2.4.80',
  '1.2.840.10008.1.2.4.81',
  // JPEG 2000: lossless, any.
  '1.2.840.10008.1.2.4.90',
  '1.2.840.10008.1.2.4.91',
  // High-Throughput JPEG 2000: lossless, lossless by resolution, any.
  '1.2.840.10008.1.2.4.201',
  '1.2.840.10008.1.2.4.202',
  '1.2.840.10008.1.2.4.203',
  RLE,
]);
