/** A made heart that beats, with a scar in its lateral wall, and the great arteries above it. */
import type { Page } from 'puppeteer-core';
import type { Spot } from '../../test/studies/phantoms.ts';
import type { SeriesDescription, StudyDescription } from '../../test/studies/study.ts';
import { picture } from './picture.ts';

type Triple = [number, number, number];
/**
 * The keys of CINE name the tissues, and heartIn demands the same keys of LATE, so a new tissue
 * needs a value in both.
 */
type Tissue = keyof typeof CINE;

const PHASES = 20;
const CINE = { lung: 25, fat: 300, muscle: 150, scar: 170, blood: 700, around: 330 };
/**
 * The scar hardly differs from muscle in the cine images (170 against 150) but stands out here
 * (620 against 60).
 */
const LATE = { lung: 20, fat: 200, muscle: 60, scar: 620, blood: 380, around: 250 };

/** The ventricle's own axes: towards its lateral wall, its inferior wall and its apex. */
const LATERAL: Triple = [Math.SQRT1_2, Math.SQRT1_2, 0];
/**
 * The three axes have length 1 and are perpendicular to each other, so projections on them are
 * true millimetres. Here 0.1225 + 0.1225 + 0.755 = 1.
 */
const INFERIOR: Triple = [-0.35, 0.35, -Math.sqrt(0.755)];
const APICAL: Triple = [Math.sqrt(0.3775), -Math.sqrt(0.3775), -0.7 * Math.SQRT1_2];

const along = ({ x, y, z }: Spot, [dx, dy, dz]: Triple) => x * dx + y * dy + z * dz;
const towardsApex = (mm: number) => APICAL.map((part) => part * mm) as Triple;

/** From 0 in diastole to 1 in systole, the eighth phase. */
const squeezeOf = (phase: number) => Math.sin((Math.PI / 2) * (phase <= 7 ? phase / 7 : (PHASES - phase) / 13)) ** 2;

/** The same at every run. */
const noiseAt = ({ col, row, index }: Spot) => ((Math.sin(col * 12.9898 + row * 78.233 + index) * 43758.5453) % 1) * 14;

/** The level of the mitral annulus, in millimetres towards the apex. */
export const annulusLevel = (phase: number): number => -38 + 12 * squeezeOf(phase);

/**
 * Takes millimetres along the lateral, inferior and apical axes. The first shape that contains the
 * point wins, so the order matters: cavities come before the larger shapes that form their walls,
 * and the surroundings come last.
 */
function tissueAt(u: number, v: number, w: number, phase: number): Tissue {
  const squeeze = squeezeOf(phase);
  const base = annulusLevel(phase);
  const within = (x: number, y: number, z: number) => x * x + y * y + z * z < 1;
  // An ellipsoid cut off flat at the annulus, with its centre 16 mm beyond it. In diastole, with
  // the base at -38 and the apex at 48, the centre lies at -22 and the half-length is 70 mm.
  const ventricle = (radius: number, apex: number, middle = 0, depth = radius) =>
    w >= base && within((u - middle) / radius, v / depth, (w - base - 16) / (apex - base - 16));
  // Lies on the other side of the annulus, and grows as the ventricle squeezes. The margin widens
  // the same shape to make its wall.
  const atrium = (middle: number, margin: number) =>
    w < base &&
    within(
      (u - middle) / (21 + 4 * squeeze + margin),
      v / (22 + margin),
      (w - base + 14 + 5 * squeeze) / (21 + 8 * squeeze + margin),
    );

  // The cavity's radius shrinks from 26 to 18 mm while the outer one below goes from 34 to 30, so
  // the wall thickens from 8 to 12 mm. Two columns of muscle stand inside the cavity, at v = 11
  // and -11 in diastole.
  if (ventricle(26 - 8 * squeeze, 48 - 3 * squeeze))
    return w > -10 && Math.hypot(u - 13 + 4 * squeeze, Math.abs(v) - 11 + 3 * squeeze) < 3.5 && w < 12
      ? 'muscle'
      : 'blood';
  // The scar takes the inner layer of the wall only: the 31 mm ellipsoid leaves 3 mm of muscle
  // outside it.
  if (ventricle(34 - 4 * squeeze, 55))
    return u > 14 && v > -6 && w < 25 && ventricle(31 - 4 * squeeze, 52) ? 'scar' : 'muscle';
  // The second ventricle is centred 24 mm to the other side. It is tested after the left one,
  // which therefore keeps its whole wall where they overlap.
  if (ventricle(38 - 9 * squeeze, 40, -24, 33 - 6 * squeeze) && u < -8) return 'blood';
  if (ventricle(41 - 8 * squeeze, 44, -24, 36 - 5 * squeeze) && u < -6) return 'muscle';
  if (atrium(0, 0) || atrium(-49, -2)) return 'blood';
  if (atrium(0, 3) || atrium(-49, 1)) return 'muscle';
  if (within((u + 15) / 62, v / 46, (w + 10) / 78)) return 'around';
  // Shells of the chest wall: muscle from 0.9 to 1, fat up to 1.08, and beyond that the dark value
  // of lung.
  const fromMiddle = Math.hypot(u / 112, v / 104, w / 118);
  if (fromMiddle > 0.9) return fromMiddle > 1.08 ? 'lung' : fromMiddle > 1 ? 'fat' : 'muscle';
  return v > 48 + u / 4 ? 'muscle' : 'lung';
}

/** Several samples a pixel soften the edges. */
const heartIn = (signals: typeof CINE) => (spot: Spot) => {
  // Turns the position in the patient into the heart's own coordinates, so tissueAt needs no
  // knowledge of the tilt.
  const [u, v, w] = [LATERAL, INFERIOR, APICAL].map((axis) => along(spot, axis)) as Triple;
  const samples = [-0.5, 0, 0.5].map((shift) => signals[tissueAt(u + shift, v - shift, w + shift, spot.phase)]);
  return samples.reduce((sum, value) => sum + value) / samples.length + noiseAt(spot);
};

export const FIELD = { rows: 160, cols: 160, spacing: 1.5 };
const WINDOW = { WindowCenter: 400, WindowWidth: 800 };
/**
 * 20 phases of 43 ms fill the interval of 860 ms, which is about 70 beats a minute. Change these
 * together with PHASES.
 */
const timing = ({ phase }: { phase: number }) => ({ TriggerTime: phase * 43, NominalInterval: 860, HeartRate: 70 });
const BEATING = { phases: PHASES, phaseSeconds: 0 };
const CINE_SERIES: SeriesDescription = {
  ...FIELD,
  ...BEATING,
  phantom: heartIn(CINE),
  tags: (shot) => ({ ...timing(shot), ...WINDOW }),
};
const STACK: SeriesDescription = {
  plane: [LATERAL, INFERIOR],
  slices: 9,
  thickness: 8,
  step: 10,
  centre: towardsApex(7),
};

/**
 * STACK is spread by the late series too, so both have the same slice positions and can be
 * compared slice by slice.
 */
export const shortAxis: SeriesDescription = { ...CINE_SERIES, ...STACK, description: 'Cine SAX' };

/** The apex points down in both. */
export const longAxes: SeriesDescription[] = [
  { ...CINE_SERIES, description: 'Cine 4CH', plane: [LATERAL, APICAL] },
  { ...CINE_SERIES, description: 'Cine 2CH', plane: [INFERIOR, APICAL] },
];

export const lateEnhancement: SeriesDescription = {
  ...FIELD,
  ...STACK,
  description: 'LGE SAX',
  phantom: heartIn(LATE),
  tags: { InversionTime: 270, TriggerTime: 810, ...WINDOW },
};

/** Column, row, radius and peak velocity of the ascending aorta, the pulmonary artery and the descending aorta. */
export const ARTERIES = [
  [68, 66, 10, 110],
  [93, 70, 10, 100],
  [94, 104, 7.5, -90],
] as const;

/**
 * The share is 0 in the middle of a vessel and 1 at its wall. Half a pixel is added to measure
 * from the pixel's centre. Outside the vessels the result is undefined.
 */
function arteryAt({ col, row }: Spot) {
  for (const [x, y, radius, peak] of ARTERIES) {
    const share = Math.hypot(col + 0.5 - x, row + 0.5 - y) / radius;
    if (share < 1) return { share, peak };
  }
  return undefined;
}

function magnitudeAt(spot: Spot): number {
  const [x, y] = [spot.col - 80, spot.row - 82];
  const body = Math.hypot(x / 76, y / 56);
  // From outside to inside: air 15, a fat rim 420, then 200 for the wall and for a middle band 56
  // pixels wide, and 25 for the lungs.
  const tissue = body > 1 ? 15 : body > 0.92 ? 420 : body > 0.8 || Math.abs(x) < 28 ? 200 : 25;
  return (arteryAt(spot) ? 800 : tissue) + noiseAt(spot);
}

function phaseAt(spot: Spot): number {
  const artery = arteryAt(spot);
  // Half a sine wave over the first eight phases, highest at phase 4, then a slight backward flow
  // that dies away.
  const pulse = spot.phase < 8 ? Math.sin((Math.PI * spot.phase) / 8) : -0.05 * Math.exp((8 - spot.phase) / 2);
  // A parabolic profile: fastest in the middle, zero at the wall.
  const speed = artery ? 0.85 * artery.peak * pulse * (1 - artery.share ** 2) : 0;
  // 2048 stands for no flow and 150 cm/s for another 2048, matching v150 in the sequence name. The
  // middle of the ascending aorta at phase 4 has 0.85 * 110 = 93.5; with the constant offset of
  // 0.8 that gives about 3336 before noise. Where the magnitude is below 60, in air and lung, the
  // noise is 25 times stronger.
  return 2048 + ((speed + 0.8) * 2048) / 150 + noiseAt(spot) * (magnitudeAt(spot) < 60 ? 50 : 2);
}

/**
 * Magnitude and phase share field, centre and timing, so their pixels match; the third value of
 * ImageType tells them apart.
 */
export const flow = (['M', 'P'] as const).map(
  (kind): SeriesDescription => ({
    ...FIELD,
    ...BEATING,
    description: kind === 'M' ? 'Flow' : 'Flow P',
    centre: [0, 0, 70],
    phantom: kind === 'M' ? magnitudeAt : phaseAt,
    tags: (shot) => ({ ...timing(shot), ImageType: ['ORIGINAL', 'PRIMARY', kind], SequenceName: 'fl2d1_v150in' }),
  }),
);

export const heartStudy = (...series: SeriesDescription[]): StudyDescription => ({
  patient: { name: 'Учебный^Пример', sex: 'M' },
  description: 'МРТ сердца',
  tags: { PatientSize: 1.78, PatientWeight: 76, PatientAge: '054Y' },
  series,
});

export const press = (page: Page, text: string) => page.locator(`#vurare button::-p-text(${text})`).click();

/** Clicks a pixel of a canvas that shows the whole image. */
export async function clickImage(page: Page, canvas: string, col: number, row: number): Promise<void> {
  // The width scales both directions, which holds because FIELD is square. On a canvas 640 wide,
  // column 68 lies 272 from the left edge.
  const { x, y, width } = (await (await page.$(canvas))!.boundingBox())!;
  await page.mouse.click(x + (col / FIELD.cols) * width, y + (row / FIELD.rows) * width);
}

/** Waits for the progress card to go. */
export async function heartPicture(page: Page, name: string, selector?: string): Promise<void> {
  await page.waitForSelector('.pg-float', { hidden: true });
  await picture(page, name, selector);
}
