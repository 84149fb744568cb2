/** A phase-contrast cine with known volumes: a vessel of 10 × 10 mm, and an offset of 2 cm/s everywhere. */
import { type DataSet, privateBlock } from './elements.ts';
import type { Spot } from './phantoms.ts';
import type { SeriesDescription } from './study.ts';

/**
 * Columns and rows 27 to 36, so 10 × 10 pixels of 1 mm, an area of 1 cm².
 */
const inVessel = ({ col, row }: Spot) => col >= 27 && col < 37 && row >= 27 && row < 37;

/** Each further slice has half as much flow. */
const speedAt = (spot: Spot) =>
  2 + (inVessel(spot) ? (spot.phase < 10 ? 100 : spot.phase < 15 ? -20 : 0) / 2 ** spot.slice : 0);

/** The magnitude and the velocity series; 20 phases of 40 ms, VENC 128 cm/s over 12 bits. */
export function flowSeries(slices = 1): SeriesDescription[] {
  // Without the offset, slice 0 carries 100 × 10 × 0.04 s = 40 ml forward and 4 ml back through 1
  // cm²; slice 1 carries 20 and 2 ml.
  const series = (kind: string, phantom: SeriesDescription['phantom']): SeriesDescription => ({
    description: `flow ${kind}`,
    rows: 64,
    cols: 64,
    spacing: 1,
    slices,
    step: 30,
    phases: 20,
    phaseSeconds: 0,
    pixels: { stored: 12 },
    phantom,
    tags: ({ phase }) => ({
      ImageType: ['ORIGINAL', 'PRIMARY', kind],
      SequenceName: 'fl2d1_v128in',
      TriggerTime: phase * 40,
      NominalInterval: 800,
    }),
  });
  // 12 bits put velocity 0 at 2048, and 2048 / 128 gives 16 steps for each cm/s: 102 cm/s is
  // stored as 3680, −18 cm/s as 1760.
  return [series('M', (spot) => (inVessel(spot) ? 900 : 200)), series('P', (spot) => 2048 + 16 * speedAt(spot))];
}

/**
 * Each order turns an image's index into its heart phase and kind. Index 5 is phase 2 in the first
 * two orders, a velocity in the one and a magnitude in the other; with three axes it is the first
 * velocity of phase 1.
 */
const ORDERS = {
  'magnitude first': (index: number) => ({ phase: index >> 1, isVelocity: index % 2 === 1 }),
  'velocity first': (index: number) => ({ phase: index >> 1, isVelocity: index % 2 === 0 }),
  // 20 magnitudes, then 20 velocities: index 25 is the velocity of phase 5.
  blocks: (index: number) => ({ phase: index % 20, isVelocity: index >= 20 }),
  'three axes': (index: number) => ({ phase: index >> 2, isVelocity: index % 4 > 0 }),
};

export interface FlowCine {
  order?: keyof typeof ORDERS;
  /** GE: the stored values are so many times the velocity in mm/s. */
  scale?: number;
  /** Air around the patient, where velocities are noise. */
  noise?: boolean;
  tags?: DataSet;
}

/** Forward at up to 140 cm/s of 150, then a little back: 80 − 2 = 78 ml through 1 cm². */
const jetAt = (phase: number) => (phase < 10 ? 140 : phase < 15 ? 120 : -10);

/** The same beat of 800 ms as one maker or another stores it; velocities and magnitudes lie in one series but on Siemens. */
export function flowCine(
  maker: 'ge' | 'siemens' | 'philips' | 'enhanced',
  options: FlowCine = {},
): SeriesDescription[] {
  // `order` has no effect for Siemens, whose two series hold one kind each.
  const { order = 'magnitude first', scale = 1, noise = false, tags = {} } = options;
  const shotOf = ORDERS[order];
  const isAir = ({ col, row }: Spot) => noise && (col < 12 || row < 12 || col >= 52 || row >= 52);
  // Repeatable noise from −1 to just below 1, which differs by place and image but is the same in
  // each run.
  const random = ({ col, row, index }: Spot) => (((col * 7919 + row * 104_729 + index * 1299) % 1009) / 1009) * 2 - 1;
  // Noise in air stays within ±149, just inside the 150 that can be encoded; still tissue gets −1,
  // 0 or 1.
  const speed = (spot: Spot, phase: number) =>
    isAir(spot) ? 149 * random(spot) : inVessel(spot) ? jetAt(phase) : Math.round(random(spot));
  const signal = (spot: Spot) => (isAir(spot) ? 4 + Math.round(3 * random(spot)) : inVessel(spot) ? 900 : 200);
  // Takes cm/s: 75 becomes 750 for GE at scale 1, and 2048 + 1024 = 3072 for Siemens and enhanced
  // files. Philips leaves it alone, as slope and intercept belong to its pixels.
  const stored = {
    ge: (velocity: number) => 10 * scale * velocity,
    siemens: (velocity: number) => 2048 + (2048 / 150) * velocity,
    philips: (velocity: number) => velocity,
    enhanced: (velocity: number) => 2048 + (2048 / 150) * velocity,
  }[maker];
  const common: SeriesDescription = { rows: 64, cols: 64, spacing: 1, phaseSeconds: 0 };
  const timing = (phase: number) => ({ TriggerTime: phase * 40, NominalInterval: 800 });
  if (maker === 'siemens')
    return (['M', 'P'] as const).map((kind) => ({
      ...common,
      phases: 20,
      pixels: { stored: 12 },
      phantom: (spot) => (kind === 'M' ? signal(spot) : stored(speed(spot, spot.phase))),
      tags: ({ phase }) => ({
        ImageType: ['ORIGINAL', 'PRIMARY', kind],
        SequenceName: 'fl2d1_v150in',
        ...timing(phase),
        ...tags,
      }),
    }));

  // `phases` counts images here, 2 for each of the 20 heart phases or 4 with three axes, so
  // `shotOf` must find the heart phase from the index.
  const one: SeriesDescription = {
    ...common,
    phases: order === 'three axes' ? 80 : 40,
    phantom(spot) {
      const { phase, isVelocity } = shotOf(spot.index);
      return isVelocity ? stored(speed(spot, phase)) : signal(spot);
    },
  };
  if (maker === 'ge')
    return [
      {
        ...one,
        pixels: { stored: 16, signed: true },
        // Both private values describe the velocities, and E2 grows with `scale` just as the
        // stored values do: 477.464829 at scale 1.
        tags: ({ index }) => ({
          Manufacturer: 'GE MEDICAL SYSTEMS',
          ImageType: ['ORIGINAL', 'PRIMARY', 'OTHER'],
          ...privateBlock('0019', 'GEMS_ACQU_01', {
            CC: { vr: 'SS', value: 1500 },
            E2: { vr: 'DS', value: ((1500 / Math.PI) * scale).toFixed(6) },
          }),
          ...timing(shotOf(index).phase),
          ...tags,
        }),
      },
    ];
  if (maker === 'philips')
    return [
      {
        ...one,
        pixels: { stored: 16, slope: 0.1, intercept: -200 },
        tags({ index }) {
          const { phase, isVelocity } = shotOf(index);
          return {
            Manufacturer: 'Philips Medical Systems',
            ImageType: ['ORIGINAL', 'PRIMARY', ...(isVelocity ? ['VELOCITY MAP', 'P', 'PCA'] : ['M_FFE', 'M', 'FFE'])],
            RescaleType: isVelocity ? 'cm/s' : 'normalized',
            ...privateBlock('2001', 'Philips Imaging DD 001', { '1A': { vr: 'FL', value: [0, 0, 150] } }),
            ...timing(phase),
            ...tags,
          };
        },
      },
    ];
  return [
    {
      ...one,
      layout: 'enhanced',
      pixels: { stored: 12 },
      tags,
      // Timing and kind belong to each frame here; magnitudes leave out the velocity encoding,
      // since undefined drops an element.
      frameGroups({ index }) {
        const { phase, isVelocity } = shotOf(index);
        return {
          MRImageFrameTypeSequence: [
            {
              FrameType: ['ORIGINAL', 'PRIMARY', 'FLOW_ENCODED', 'NONE'],
              ComplexImageComponent: isVelocity ? 'PHASE' : 'MAGNITUDE',
            },
          ],
          CardiacSynchronizationSequence: [{ NominalCardiacTriggerDelayTime: phase * 40, RRIntervalTimeNominal: 800 }],
          MRVelocityEncodingSequence: isVelocity
            ? [{ VelocityEncodingMinimumValue: -150, VelocityEncodingMaximumValue: 150 }]
            : undefined,
        };
      },
    },
  ];
}
