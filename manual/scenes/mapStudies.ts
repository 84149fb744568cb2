/** Made studies for the programs that compute maps: a stroke, a neck, a breast and a liver. */
import { gradientEchoes, SIX_ECHOES, signalOf } from '../../test/studies/dixon.ts';
import { grain, type Phantom, type Spot } from '../../test/studies/phantoms.ts';
import type { SeriesDescription, StudyDescription } from '../../test/studies/study.ts';

const patient = { name: 'Образцова^Анна', id: 'DEMO-24', birth: '19610412', sex: 'F' };

const inEllipse = ({ x, y }: Spot, cx: number, cy: number, rx: number, ry: number) =>
  Math.hypot((x - cx) / rx, (y - cy) / ry) < 1;

/** A magnitude: noise never takes it below zero. */
function noisy(signal: Phantom, amplitude: number): Phantom {
  const grained = grain(signal, amplitude) as (spot: Spot) => number;
  return (spot) => Math.abs(grained(spot));
}

/** A bolus that begins at 0 and has its peak of 1 after `rise` seconds. */
const bolus = (t: number, rise: number) => (t > 0 ? (t / rise) ** 3 * Math.exp(3 * (1 - t / rise)) : 0);

type BrainTissue = 'air' | 'fluid' | 'cortex' | 'white' | 'infarct' | 'penumbra' | 'artery';

/**
 * The first match wins, so small structures are tested before the tissue around them.
 */
function brainAt(spot: Spot): BrainTissue {
  const { x, y, z } = spot;
  const depth = Math.hypot(x / 68, y / 84, z / 70);
  if (depth > 1) return 'air';
  // The absolute x mirrors the artery to both sides; the infarct and the penumbra use the plain x
  // and lie on one side only.
  if (inEllipse({ ...spot, x: Math.abs(x) }, 30, -22, 3.5, 3.5) && Math.abs(z) < 10) return 'artery';
  // Two fluid spaces that bend outwards: their middle is at x = 6 for y = 0 and at about 9 for y =
  // 20. The outermost 3 percent of the head is fluid as well.
  if (inEllipse({ ...spot, x: Math.abs(x) - y ** 2 / 130 }, 6, 0, 4.5, 30) || depth > 0.97) return 'fluid';
  // The sine makes the edge uneven, with a half-width between 11 and 15 mm.
  if (inEllipse(spot, 40, 8, 13 + 2 * Math.sin(y / 4), 19)) return 'infarct';
  // The border between cortex and white matter swings between 0.70 and 0.86 of the depth, which
  // imitates folds.
  const folds = 0.78 + 0.08 * Math.sin(17 * Math.atan2(y, x) + z / 9);
  // The ellipse surrounds the infarct, which has already been returned, so what remains is the rim
  // around it.
  if (inEllipse(spot, 45, 12, 24, 40)) return 'penumbra';
  return depth > folds || (Math.abs(x) < 3 && Math.abs(y) > 28) ? 'cortex' : 'white';
}

const HEAD = { slices: 7, rows: 112, spacing: 1.75, thickness: 5 };

/** Signal at b = 0, and ADC. */
const DIFFUSION: Record<BrainTissue, [number, number]> = {
  air: [0, 0],
  fluid: [1500, 3000],
  cortex: [850, 900],
  white: [650, 720],
  infarct: [950, 420],
  penumbra: [700, 760],
  artery: [700, 900],
};

export const strokeDwi: StudyDescription = {
  patient,
  description: 'МРТ головного мозга',
  series: [
    {
      ...HEAD,
      number: 5,
      description: 'DWI',
      bValues: [0, 500, 1000],
      // The window narrows as the signal falls: 700/1400 at b = 0 and 350/700 at b = 1000.
      tags: ({ b }) => ({ WindowCenter: 700 - 0.35 * b, WindowWidth: 1400 - 0.7 * b }),
      phantom: noisy((spot) => {
        const [signal, adc] = DIFFUSION[brainAt(spot)];
        // The ADC is in millionths of mm²/s. At b = 1000 the infarct keeps 950 * exp(-0.42), about
        // 624, and white matter 650 * exp(-0.72), about 316, so the infarct looks bright.
        return signal * Math.exp(-spot.b * adc * 1e-6);
      }, 9),
    },
  ],
};

/** Signal before the bolus; height of the ΔR2* curve, its delay and its rise in seconds. */
const PERFUSION: Record<BrainTissue, [number, number, number, number]> = {
  air: [0, 0, 0, 1],
  fluid: [1100, 0.3, 2, 7],
  cortex: [850, 5, 1.5, 6.5],
  white: [700, 2.2, 2, 7],
  infarct: [900, 0.7, 8, 10],
  penumbra: [750, 2.2, 6, 10],
  artery: [800, 70, 0, 4.5],
};

/**
 * 40 phases of 1.5 s cover a minute, enough for the latest peak, that of the infarct at 14 + 8 +
 * 10 = 32 s.
 */
export const strokeDsc: StudyDescription = {
  patient,
  description: 'МРТ головного мозга',
  series: [
    {
      ...HEAD,
      slices: 5,
      number: 8,
      description: 'DSC',
      phases: 40,
      phaseSeconds: 1.5,
      tags: { RepetitionTime: 1500, EchoTime: 30, WindowCenter: 600, WindowWidth: 1200 },
      phantom: noisy((spot) => {
        const [signal, height, delay, rise] = PERFUSION[brainAt(spot)];
        // The bolus starts at 14 s plus the tissue's delay, and 0.03 is the echo time in seconds.
        // Cortex peaks at 14 + 1.5 + 6.5 = 22 s, where 850 falls to 850 * exp(-0.15), about 732.
        // Air has no height but a rise of 1, which keeps bolus from dividing by zero.
        return signal * Math.exp(-0.03 * height * bolus(spot.seconds - 14 - delay, rise));
      }, 6),
    },
  ],
};

/** Where it runs at a height, from and to which height, its radius, and when the contrast reaches it. */
type Vessel = [x: (z: number) => number, y: number, from: number, to: number, radius: number, arrival: number];

/**
 * Each entry gives a vessel on both sides, since neckSignal compares its course with the absolute
 * x.
 */
const VESSELS: Vessel[] = [
  [(z) => 24 + (z + 10) / 14, -6, -95, -5, 4.2, 4],
  [(z) => 24 + 9 * Math.sin((z + 5) / 17), -2, -8, 75, 3.2, 5],
  [(z) => 24 - Math.sqrt(Math.max(0, z + 8)) * 1.7, -16, -8, 50, 2.3, 5],
  [(z) => Math.min(14, (72 - z) / 2) + 2 * Math.sin(z / 8), 14, -95, 90, 2.2, 5],
  [(z) => 48 + 6 * Math.sin(z / 35), 6, -95, 90, 5.5, 14],
];

function neckSignal({ x, y, z, seconds }: Spot): number {
  let signal = 0;
  for (const [course, depth, from, to, radius, arrival] of VESSELS) {
    if (z < from || z > to) continue;
    // Nearly flat inside and zero from the wall outwards: at half the radius it is still 0.94.
    const filled = Math.max(0, 1 - (Math.hypot(Math.abs(x) - course(z), y - depth) / radius) ** 4);
    // Contrast travels at 45 mm a second, upwards in the vessels that fill early and downwards in
    // the one with an arrival above 10. At z = 45 the second vessel fills at 6 s and the last one
    // at 13 s.
    const since = seconds - arrival - (arrival > 10 ? -z : z) / 45;
    // After the peak at 7 s a remnant of 90 stays. The maximum, not the sum, keeps crossing
    // vessels from adding up.
    signal = Math.max(signal, filled * (900 * bolus(since, 7) + (since > 7 ? 90 : 0)));
  }
  return Math.min(1000, signal);
}

export const neckAngiography: StudyDescription = {
  patient,
  description: 'МР-ангиография шеи',
  series: [
    {
      number: 7,
      description: 'MRA 4D',
      plane: 'coronal',
      ...{ slices: 24, rows: 128, spacing: 1.5, thickness: 2, phases: 8, phaseSeconds: 4 },
      phantom: noisy(neckSignal, 6),
    },
  ],
};

function breastSignal(spot: Spot): number {
  const { x, y, z, phase } = spot;
  const side = { ...spot, x: Math.abs(x) };
  // Everything behind y = 30 belongs to the chest wall or is empty, so the breast shapes below are
  // cut off there.
  if (y > 30) return inEllipse(spot, 0, 130, 170, 100) ? 260 + 8 * phase : 0;
  if (!inEllipse(side, 72, 30, 58, 105)) return 0;
  // A lesion on one side only, about 11 mm in radius with five lobes. It enhances at once and then
  // washes out, 820 to 730, while the gland rises slowly from 320 to 395. The list has one value
  // per phase, so it must grow with the number of phases.
  if (Math.hypot(x - 62, y + 14, z) < 11 + Math.sin(5 * Math.atan2(y + 14, x - 62)) * 2)
    return [330, 820, 800, 730][phase]!;
  const gland = inEllipse(side, 72, -22, 30 + 7 * Math.sin(y / 5), 42);
  return gland ? 320 + 25 * phase : 110;
}

export const breastDynamic: StudyDescription = {
  patient,
  description: 'МРТ молочных желёз',
  series: [
    {
      number: 6,
      description: 'T1 FS dyn',
      ...{ slices: 8, rows: 160, spacing: 1.9, thickness: 3, phases: 4, phaseSeconds: 90 },
      tags: { WindowCenter: 400, WindowWidth: 800 },
      phantom: noisy(breastSignal, 10),
    },
  ],
};

/** Proton density, fat in percent and R2*. */
const ABDOMEN = {
  air: [0, 0, 0],
  fat: [1.15, 92, 35],
  liver: [0.95, 14, 48],
  spleen: [0.85, 0, 25],
  vessel: [0.75, 0, 14],
  muscle: [0.7, 4, 34],
  marrow: [0.6, 42, 110],
} as const;

function abdomenAt(spot: Spot): keyof typeof ABDOMEN {
  const { x, y, z } = spot;
  const depth = Math.hypot(x / 160, y / 118);
  if (depth > 0.88) return depth > 1 ? 'air' : 'fat';
  // Marrow is tested before muscle because the back muscles' ellipse reaches into it, and vessels
  // before the liver because some run through it.
  if (inEllipse(spot, 0, 58, 22, 19)) return 'marrow';
  if (depth > 0.8 || inEllipse(spot, 0, 84, 52, 24)) return 'muscle';
  if (inEllipse(spot, 14, 24, 11, 11) || inEllipse(spot, -28, 18, 12, 8) || inEllipse(spot, -52, -22, 13, 4))
    return 'vessel';
  if (inEllipse(spot, -74, -2, 52 + z / 4, 76) || inEllipse(spot, -22, -52, 66, 34)) return 'liver';
  // The shift of x with y slants the ellipse.
  if (inEllipse({ ...spot, x: x + (y - 34) / 2 }, 88, 34, 24, 42)) return 'spleen';
  return inEllipse(spot, 58, -24, 26, 22) ? 'muscle' : 'fat';
}

function liverSeries(echoes: number[], more: Partial<SeriesDescription>): SeriesDescription {
  // The signal of each tissue is computed once for all echoes; the phantom then only looks it up
  // for each pixel.
  const signals = new Map(
    Object.entries(ABDOMEN).map(([tissue, [density, fat, r2]]) => [
      tissue,
      signalOf(echoes, 1.5, fat, r2).map((signal) => density * signal),
    ]),
  );
  // The echo time must be exactly one of the given echoes, because indexOf finds its place in the
  // list by equality.
  const phantom = noisy((spot) => signals.get(abdomenAt(spot))![echoes.indexOf(spot.te)]!, 14);
  return {
    ...gradientEchoes(echoes, phantom, { WindowCenter: 550, WindowWidth: 1100 }),
    rows: 112,
    cols: 144,
    spacing: 2.4,
    thickness: 8,
    ...more,
  };
}

/**
 * Both series draw the same abdomen and differ in their echoes, so a fat map from one can be set
 * beside the other.
 */
export const fattyLiver: StudyDescription = {
  patient,
  description: 'МРТ печени',
  series: [
    liverSeries([2.3, 4.6], { number: 4, description: 'T1 IP/OP' }),
    liverSeries(SIX_ECHOES, { number: 5, description: 'Multi-echo GRE' }),
  ],
};
