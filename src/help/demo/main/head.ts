/** A head with a small fresh infarct in the left hemisphere, so that diffusion has something to show. */
import { waves, within } from './shapes.ts';

/** Signals by sequence; `adc` in 10⁻⁶ mm²/s, `b0` the signal of the fat-suppressed diffusion scan. */
const tissue = (t1: number, t2: number, flair: number, b0: number, adc: number) => ({ t1, t2, flair, b0, adc });
export type Tissue = ReturnType<typeof tissue>;

const AIR = tissue(0, 0, 0, 0, 0);
const FAT = tissue(950, 720, 620, 40, 300);
const MUSCLE = tissue(380, 190, 230, 70, 1400);
const BONE = tissue(70, 50, 50, 0, 0);
const MARROW = tissue(560, 330, 330, 10, 300);
const FLUID = tissue(150, 1150, 70, 1500, 3000);
const GREY = tissue(450, 560, 560, 720, 850);
const WHITE = tissue(640, 390, 420, 560, 720);
const INFARCT = tissue(430, 720, 820, 900, 380);

const folds = waves(27, 7);
const folia = waves(30, 3);

function inVentricles(side: number, y: number, z: number): boolean {
  // The lateral ventricles arch over the thalami and part towards their horns.
  const bent = side - (y + 8) ** 2 / 105;
  return (
    within(bent, y, z + (y + 2) ** 2 / 110, [7, 0, 24], [5.5, 43, 9]) < 1 ||
    within(side, y, z, [0, 0, 3], [1.8, 14, 10]) < 1 ||
    within(side, y, z, [0, 27, -36], [6, 4, 9]) < 1
  );
}

/** `depth` is measured from the brain's surface. */
function cerebrum(x: number, y: number, z: number, depth: number): Tissue {
  const side = Math.abs(x);
  if (within(x, y, z, [33, 8, 22], [8, 12, 10]) + 0.2 * folds(2 * x, 2 * y, 2 * z) < 1) return INFARCT;
  if (within(side, y, z, [11, 8, 5], [9, 15, 10]) < 1 || within(side, y, z, [26, -10, 5], [6, 16, 11]) < 1) return GREY;
  const isBridged = within(0, y, z, [0, 0, 8], [1, 42, 28]) < 1;
  if (!isBridged && side < 1.2) return FLUID;
  const below = isBridged ? depth : Math.min(depth, 1.6 * side);
  if (below > 21) return WHITE;
  const fold = Math.abs(folds(x, y, z));
  if (below < 16 && fold < 0.1 + 0.3 / (1 + below)) return FLUID;
  return below < 3 || fold < 0.55 * Math.min(1, (21 - below) / 4) ? GREY : WHITE;
}

/** What lies below the skull. */
function faceAndNeck(side: number, y: number, z: number): Tissue {
  const outline = Math.min(
    within(side, y, z, [0, -42, -55], [58, 56, 68]),
    within(side, y, 0, [0, 20, 0], [52, 56, 1]) + (z > -20 ? 1 : 0),
  );
  if (outline > 1) return AIR;
  if (within(side, y, z, [30, -72, -32], [12, 12, 12]) < 1) return FLUID;
  if (outline > 0.84 || within(side, y, z, [27, -62, -32], [16, 22, 15]) < 1) return FAT;
  if (within(side, y, z, [22, -60, -64], [13, 17, 14]) < 1 || within(side, y, z, [4, -50, -62], [3, 36, 20]) < 1)
    return AIR;
  if (within(side, y, 0, [0, 2, 0], [11, 8, 1]) < 1) return (z + 1000) % 18 < 4 ? BONE : MARROW;
  return Math.abs(folia(side, y, z / 3)) < 0.08 ? FAT : MUSCLE;
}

export function headAt(x: number, y: number, z: number): Tissue {
  const side = Math.abs(x);
  // The skull is narrower at the forehead, and its floor falls towards the back.
  const upper = (1 - Math.sqrt(within(side * (1 - y / 900), y, z, [0, 0, 12], [66, 84, z > 12 ? 62 : 46]))) * 68;
  const lower = (1 - Math.sqrt(within(side, y, z, [0, 46, -34], [48, 30, 24]))) * 28;
  const stem = z < 0 ? within(side, y + z / 9, 0, [0, 11, 0], z > -48 ? [13, 11, 1] : [6, 5, 1]) : 9;
  const depth = Math.max(upper, lower);
  if ((depth > 0 || stem < 2) && inVentricles(side, y, z)) return FLUID;
  if (stem < 1) return WHITE;
  if (lower > 0) return lower > 14 ? WHITE : Math.abs(Math.sin(lower * 0.8 + folia(x, y, z))) < 0.15 ? FLUID : GREY;
  if (upper > 0) return cerebrum(x, y, z, upper);
  if (depth > -2 || stem < 2) return FLUID;
  if (depth > -8.5) return depth < -4 && depth > -6.5 ? MARROW : BONE;
  const below = faceAndNeck(side, y, z);
  if (below !== AIR || depth < -14) return below;
  return depth > -12.5 ? FAT : MUSCLE;
}
