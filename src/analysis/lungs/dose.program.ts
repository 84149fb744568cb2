/*
 * Registers the dose analysis for CT series that have at least one CTDIvol value, and loads the
 * calculation and its card only when it is run.
 */
import type { ProgramEntry } from '../../viewer/launcher/programEntry.ts';
import { ctProgram } from './ctProgram.ts';
import { ctdiValues } from './sources.ts';

export const program: ProgramEntry = ctProgram({
  name: 'Доза серии',
  offer: {
    id: 'ct-dose',
    icon: 'dose',
    name: 'Доза серии',
    title: 'CTDIvol из файлов, длина серии, оценка DLP и эффективной дозы',
    order: 3,
  },
  fits: ({ images }) => ctdiValues(images).length > 0,
  run: async (series) => (await import('./dose.ts')).dose(series),
});
