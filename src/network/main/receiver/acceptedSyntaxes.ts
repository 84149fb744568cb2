import { COMPRESSED, EXPLICIT, IMPLICIT } from '../../../dicom/file/syntaxes.ts';

/** Where a sender offers these among others, they are taken first, in this order: the lossless ones lead. */
const PREFERRED = ['70', '57', '80', '81', '90', '91', '50', '51'].map((last) => `1.2.840.10008.1.2.4.${last}`);
const RLE = '1.2.840.10008.1.2.5';

/** The transfer syntaxes that images are received in, by preference. The viewer reads them all. */
export const ACCEPTED_SYNTAXES: readonly string[] = [
  ...new Set([EXPLICIT, IMPLICIT, ...PREFERRED, RLE, ...COMPRESSED.keys()]),
];
