/** The colours and opacities of volume rendering. */
import { clamp } from '../../../base/numbers.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { ctValue } from './ctScale.ts';
import { isCt } from './sampledVolume.ts';

/** By windowed brightness from 0 to 1; the opacity rises with it by the power `gamma`. */
interface MrPreset {
  name: string;
  /**
   * Positions rise strictly from 0 to 1, as the search and the division in `interpolate` need; the
   * colours are fractions of full brightness.
   */
  stops: [at: number, red: number, green: number, blue: number][];
  gamma: number;
}

interface CtPreset {
  name: string;
  /**
   * In rising order of HU, at least two. A last opacity above 0 also holds for everything denser;
   * a last opacity of 0 ends the display there.
   */
  points: [hu: number, red: number, green: number, blue: number, opacityPerMm: number][];
}

/**
 * `angio` has to stay: it is the fallback for unknown names and what `presetFor` gives for images
 * other than CT.
 */
export const VR_PRESETS: Record<string, MrPreset> = {
  angio: {
    name: 'МРА',
    stops: [
      [0, 0.45, 0.05, 0.03],
      [0.45, 0.92, 0.32, 0.18],
      [1, 1, 0.96, 0.88],
    ],
    gamma: 1.4,
  },
  soft: {
    name: 'Мягкие ткани',
    stops: [
      [0, 0.5, 0.27, 0.18],
      [0.6, 0.95, 0.76, 0.62],
      [1, 1, 0.96, 0.92],
    ],
    gamma: 1.1,
  },
  hot: {
    name: 'Hot Iron',
    stops: [
      [0, 0.3, 0, 0],
      [0.5, 1, 0.3, 0],
      [0.8, 1, 0.85, 0.2],
      [1, 1, 1, 1],
    ],
    gamma: 1.2,
  },
  gray: {
    name: 'Серый',
    stops: [
      [0, 0.25, 0.25, 0.25],
      [1, 1, 1, 1],
    ],
    gamma: 1,
  },
};

/**
 * These names are looked up before those of `VR_PRESETS`, so a name in both tables would give the
 * CT preset.
 */
export const CT_PRESETS: Record<string, CtPreset> = {
  ct_bone: {
    name: 'Кости',
    points: [
      [120, 0.75, 0.62, 0.48, 0],
      [250, 0.88, 0.78, 0.62, 0.06],
      [600, 0.98, 0.93, 0.84, 0.18],
      [1500, 1, 1, 0.97, 0.26],
    ],
  },
  ct_angio: {
    name: 'Сосуды с контрастом',
    points: [
      [170, 0.6, 0.06, 0.04, 0],
      [230, 0.8, 0.12, 0.07, 0.03],
      [320, 0.92, 0.22, 0.14, 0.16],
      [520, 0.97, 0.45, 0.35, 0.22],
      [750, 1, 0.92, 0.82, 0.24],
      [1500, 1, 1, 0.97, 0.28],
    ],
  },
  ct_boneskin: {
    name: 'Кость и кожа',
    points: [
      [-700, 0.85, 0.6, 0.5, 0],
      [-550, 0.9, 0.66, 0.55, 0.012],
      [-350, 0.9, 0.66, 0.55, 0.012],
      [-200, 0.9, 0.66, 0.55, 0],
      [140, 0.75, 0.62, 0.48, 0],
      [260, 0.88, 0.78, 0.62, 0.06],
      [600, 0.98, 0.93, 0.84, 0.18],
      [1500, 1, 1, 0.97, 0.26],
    ],
  },
  ct_soft: {
    name: 'Мягкие ткани и кость',
    points: [
      [-120, 0.7, 0.45, 0.35, 0],
      [-60, 0.85, 0.6, 0.45, 0.006],
      [20, 0.8, 0.35, 0.3, 0.012],
      [90, 0.85, 0.4, 0.35, 0.02],
      [140, 0.85, 0.7, 0.55, 0.02],
      [300, 0.92, 0.84, 0.7, 0.1],
      [700, 1, 0.96, 0.9, 0.22],
    ],
  },
  ct_organs: {
    name: 'Органы, сосуды и кости',
    points: [
      [50, 0.5, 0.08, 0.08, 0],
      [95, 0.72, 0.16, 0.13, 0.012],
      [150, 0.9, 0.46, 0.18, 0.05],
      [220, 0.96, 0.68, 0.32, 0.13],
      [330, 0.99, 0.87, 0.66, 0.2],
      [560, 0.96, 0.95, 0.9, 0.24],
      [900, 0.84, 0.91, 1, 0.28],
      [1500, 0.9, 0.95, 1, 0.3],
    ],
  },
  ct_gold: {
    name: 'Сосуды и кости, песочный',
    points: [
      [130, 0.5, 0.22, 0.08, 0],
      [200, 0.78, 0.46, 0.2, 0.05],
      [340, 0.92, 0.7, 0.42, 0.18],
      [700, 1, 0.9, 0.7, 0.25],
      [1500, 1, 0.98, 0.9, 0.3],
    ],
  },
  ct_redblue: {
    name: 'Артерии и мягкие ткани',
    points: [
      [30, 0.15, 0.4, 0.6, 0],
      [70, 0.2, 0.55, 0.75, 0.01],
      [130, 0.45, 0.4, 0.6, 0.02],
      [190, 0.85, 0.2, 0.15, 0.08],
      [320, 0.95, 0.3, 0.2, 0.2],
      [500, 0.95, 0.8, 0.65, 0.24],
      [900, 0.92, 0.95, 1, 0.28],
      [1500, 0.95, 0.97, 1, 0.3],
    ],
  },
  ct_air: {
    name: 'Лёгкие',
    points: [
      [-920, 0.45, 0.65, 0.9, 0],
      [-820, 0.5, 0.7, 0.95, 0.008],
      [-650, 0.6, 0.8, 1, 0.02],
      [-500, 0.6, 0.8, 1, 0],
    ],
  },
};

// no-i18n: found in descriptions
const ANGIOGRAPHY = /angio|\bCTA\b|КТА|aort|сосуд/i;

export function presetFor(series: SeriesRecord): string {
  if (!isCt(series)) return 'angio';
  // `isCt` has already found a first image, so `images[0]` exists here.
  return ANGIOGRAPHY.test(`${series.desc} ${series.images[0]!.studyDesc}`) ? 'ct_angio' : 'ct_bone';
}

const MR_TEXELS = 256;
/** About 4 HU each. */
const CT_TEXELS = 1024;
/** Per millimetre, at full brightness. */
const MR_OPACITY = 0.12;

/** One row of RGBA texels over the window; alpha is the opacity of one millimetre. */
export function transferFunction(preset: string): Uint8Array {
  const points = CT_PRESETS[preset]?.points;
  // The row spans the whole CT scale, from −1024 HU at the first texel to 3071 at the last, so the
  // points keep their HU.
  if (points) return texels(CT_TEXELS, (x) => ctColour(points, ctValue(x)));
  const { stops, gamma } = VR_PRESETS[preset] ?? VR_PRESETS.angio!;
  // Opacity comes from `gamma` alone, not from the stops. At full brightness it is 0.12, which is
  // stored as byte 30.
  return texels(MR_TEXELS, (x) => [...interpolate(stops, x), MR_OPACITY * x ** gamma]);
}

function ctColour(points: CtPreset['points'], hu: number): number[] {
  const last = points.at(-1)!;
  // Every preset starts at opacity 0, so the lower cut only turns transparent texels black. Above
  // the last point `ct_air` gives nothing, while `ct_bone` keeps its 0.26 beyond 1500 HU.
  const shown = hu >= points[0]![0] && (hu <= last[0] || last[4] > 0);
  return shown ? interpolate(points, hu) : [0, 0, 0, 0];
}

/** Each stop is a position and its values. Beyond the ends those of the ends hold. */
function interpolate(stops: readonly number[][], at: number): number[] {
  let k = 0;
  // Stops at the last pair at the latest, so that `k + 1` exists even for a position beyond the
  // end.
  while (k < stops.length - 2 && at > stops[k + 1]![0]!) k++;
  const [from = 0, ...first] = stops[k]!;
  const [to = 1, ...second] = stops[k + 1]!;
  // For `ct_bone` at 425 HU the pair is 250 and 600, the part is 0.5, and the opacity becomes 0.06
  // + 0.12 × 0.5 = 0.12. The clamp holds the end values outside the stops.
  const part = clamp((at - from) / (to - from), 0, 1);
  return first.map((value, i) => value + (second[i]! - value) * part);
}

function texels(count: number, colourAt: (x: number) => number[]): Uint8Array {
  // Dividing by `count - 1` puts the first texel at exactly 0 and the last at exactly 1.
  const channels = Array.from({ length: count }, (_, i) => colourAt(i / (count - 1))).flat();
  // The typed array drops the fraction: an opacity of 0.006 is 1.53 and becomes 1, and anything
  // below 1/255 vanishes. Without the cap a value above 1 would wrap round to a dark one.
  return Uint8Array.from(channels, (value) => Math.min(255, 255 * value));
}
