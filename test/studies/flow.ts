/** A phase-contrast cine with known volumes: a vessel of 10 × 10 mm, and an offset of 2 cm/s everywhere. */
import type { Spot } from './phantoms.ts';
import type { SeriesDescription } from './study.ts';

const inVessel = ({ col, row }: Spot) => col >= 27 && col < 37 && row >= 27 && row < 37;

/** Each further slice has half as much flow. */
const speedAt = (spot: Spot) =>
  2 + (inVessel(spot) ? (spot.phase < 10 ? 100 : spot.phase < 15 ? -20 : 0) / 2 ** spot.slice : 0);

/** The magnitude and the velocity series; 20 phases of 40 ms, VENC 128 cm/s over 12 bits. */
export function flowSeries(slices = 1): SeriesDescription[] {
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
  return [series('M', (spot) => (inVessel(spot) ? 900 : 200)), series('P', (spot) => 2048 + 16 * speedAt(spot))];
}
