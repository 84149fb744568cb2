/** Made studies that look like anatomy, drawn as the demo studies are. Add series to them as a scene needs. */
import { chestSlices } from '../../src/help/demo/main/chest.ts';
import { headAt, type Tissue } from '../../src/help/demo/main/head.ts';
import type { Spot } from '../../test/studies/phantoms.ts';
import type { SeriesDescription, StudyDescription } from '../../test/studies/study.ts';

const HEAD_FIELD_MM = 230;
const CHEST_FIELD_MM = 380;
/** Four samples a pixel smooth the edges, as a scanner's partial volume does. */
const SAMPLE_OFFSETS = [
  [0.3, 0.3, 0.3],
  [-0.3, -0.3, 0.3],
  [0.3, -0.3, -0.3],
  [-0.3, 0.3, -0.3],
] as const;

const windowOf = (level: number, width: number) => ({ WindowCenter: level, WindowWidth: width });

/** A series through the head. `signal` gives a tissue's value, up to about `brightest`. */
export function headSeries(
  description: string,
  signal: (tissue: Tissue, spot: Spot) => number,
  { brightest = 1200, rows = 224, ...more }: SeriesDescription & { brightest?: number } = {},
): SeriesDescription {
  const spacing = HEAD_FIELD_MM / rows;
  const sample = (spot: Spot, [x, y, z]: readonly [number, number, number]) =>
    signal(headAt(spot.x + x * spacing, spot.y + y * spacing, spot.z + z * spacing), spot);
  return {
    ...{ description, rows, spacing, slices: 21, thickness: 6 },
    centre: (more.plane ?? 'axial') === 'axial' ? [0, 0, 20] : [3, 0, -15],
    tags: windowOf(brightest / 2, brightest),
    phantom: (spot) => SAMPLE_OFFSETS.reduce((sum, offset) => sum + sample(spot, offset), 0) / SAMPLE_OFFSETS.length,
    ...more,
  };
}

/** T2, FLAIR, a sagittal T1 and diffusion. The middle axial slice shows a fresh infarct at (33, 8, 22) mm. */
export const brainMri = (more: Partial<StudyDescription> = {}): StudyDescription => ({
  patient: { name: 'Образцова^Анна^Сергеевна', id: 'MR-0412', birth: '19640318', sex: 'F' },
  description: 'МРТ головного мозга',
  series: [
    headSeries('T2 TSE tra', ({ t2 }) => t2),
    headSeries('T2 FLAIR tra', ({ flair }) => flair, { brightest: 950 }),
    headSeries('T1 SE sag', ({ t1 }) => t1, { brightest: 1000, plane: 'sagittal' }),
    headSeries('DWI tra', ({ b0, adc }, { b }) => b0 * Math.exp(-b * adc * 1e-6), { rows: 128, bValues: [0, 1000] }),
  ],
  ...more,
});

/** A chest with contrast in the aorta, lungs, ribs and spine: 300 mm around z = 0. */
export function chestCt(more: Partial<StudyDescription> = {}, rows = 256, thickness = 2.5): StudyDescription {
  const spacing = CHEST_FIELD_MM / rows;
  const draw = chestSlices(rows, spacing);
  let drawn = { z: Number.NaN, values: new Float32Array() as Float32Array };
  const phantom = ({ z, row, col }: Spot) => {
    if (z !== drawn.z) drawn = { z, values: draw(z) };
    return Math.max(-1024, drawn.values[row * rows + col]!);
  };
  const tags = { ...windowOf(60, 600), ContrastBolusAgent: 'IODINE', BodyPartExamined: 'CHEST' };
  const slices = Math.round(300 / thickness);
  return {
    patient: { name: 'Примеров^Олег^Ильич', id: 'CT-1187', birth: '19581102', sex: 'M' },
    description: 'КТ органов грудной клетки',
    series: [{ modality: 'CT', description: 'Chest CTA', rows, spacing, thickness, slices, tags, phantom }],
    ...more,
  };
}
