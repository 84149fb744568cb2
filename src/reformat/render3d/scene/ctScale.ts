/** The fixed scale of CT samples: the 4096 whole values from −1024 to 3071 HU lie evenly between 0 and 1. */

export const CT_LO = -1024;
export const CT_SPAN = 4096;
const STEPS = CT_SPAN - 1;
export const CT_HI = CT_LO + STEPS;

export const ctNorm = (hu: number): number => (hu - CT_LO) / STEPS;
export const ctValue = (sample: number): number => CT_LO + sample * STEPS;

/** The half-float bit pattern of each step of the scale. The fraction is cut, which loses up to 2 HU. */
export const HALF = Uint16Array.from(
  new Uint32Array(Float32Array.from({ length: CT_SPAN }, (_, i) => i / STEPS).buffer),
  (bits) => (bits ? (((bits >>> 23) - 127 + 15) << 10) | ((bits >>> 13) & 0x3ff) : 0),
);

/** The number that a positive half float stands for. */
export function halfValue(bits: number): number {
  const exponent = (bits >> 10) & 0x1f;
  const fraction = bits & 0x3ff;
  return exponent ? (1 + fraction / 1024) * 2 ** (exponent - 15) : fraction * 2 ** -24;
}

export const halfToByte = (bits: number): number => Math.round(halfValue(bits) * 255);
