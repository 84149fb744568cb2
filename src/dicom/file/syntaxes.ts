/** The ways in which a file's data set and pixels may be stored. */

export const IMPLICIT = '1.2.840.10008.1.2';
export const EXPLICIT = '1.2.840.10008.1.2.1';
export const BIG_ENDIAN = '1.2.840.10008.1.2.2';
export const DEFLATED = '1.2.840.10008.1.2.1.99';

/** Pixels that the page reads by itself. */
export const UNCOMPRESSED: ReadonlySet<string> = new Set([IMPLICIT, EXPLICIT, BIG_ENDIAN]);

export type Compression = 'JPEG' | 'JPEG lossless' | 'JPEG-LS' | 'JPEG 2000' | 'RLE';

/** Pixels that the main process decodes, frame by frame. */
export const COMPRESSED: ReadonlyMap<string, Compression> = new Map([
  // Baseline, extended.
  ['1.2.840.10008.1.2.4.50', 'JPEG'],
  ['1.2.840.10008.1.2.4.51', 'JPEG'],
  // Any prediction, first-order prediction.
  ['1.2.840.10008.1.2.4.57', 'JPEG lossless'],
  ['1.2.840.10008.1.2.4.70', 'JPEG lossless'],
  // Lossless, near-lossless.
  ['1.2.840.10008.1.2.4.80', 'JPEG-LS'],
  ['1.2.840.10008.1.2.4.81', 'JPEG-LS'],
  // Lossless, any.
  ['1.2.840.10008.1.2.4.90', 'JPEG 2000'],
  ['1.2.840.10008.1.2.4.91', 'JPEG 2000'],
  // High-Throughput JPEG 2000: lossless, lossless by resolution, any.
  ['1.2.840.10008.1.2.4.201', 'JPEG 2000'],
  ['1.2.840.10008.1.2.4.202', 'JPEG 2000'],
  ['1.2.840.10008.1.2.4.203', 'JPEG 2000'],
  ['1.2.840.10008.1.2.5', 'RLE'],
]);

/** Compressed without any change of a pixel, whatever the file's content. */
export const LOSSLESS: ReadonlySet<string> = new Set([
  ...['57', '70', '80', '90', '201', '202'].map((kind) => `1.2.840.10008.1.2.4.${kind}`),
  '1.2.840.10008.1.2.5',
]);

/** The others turn the colours into red, green and blue themselves. */
export const KEEPS_COLOURS: ReadonlySet<Compression | undefined> = new Set(['RLE', 'JPEG lossless', 'JPEG-LS']);
