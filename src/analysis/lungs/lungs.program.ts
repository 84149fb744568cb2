/*
 * Offers the lung analysis as a launcher entry and, once started, provides its mask under the key
 * `lungMask`, with both ways loading the analysis by one dynamic import.
 */
import { provide } from '../../kit/registry.ts';
import type { ProgramEntry } from '../../viewer/launcher/programEntry.ts';
import { ctProgram } from './ctProgram.ts';
import { isLungSource, readableImages } from './sources.ts';

/**
 * Loads on first use; later calls get the same module.
 */
const load = () => import('./lungs.ts');

export const program: ProgramEntry = {
  ...ctProgram({
    name: 'Лёгкие',
    offer: {
      id: 'ct-lungs',
      icon: 'lungs',
      name: 'Лёгкие: объём и плотность',
      title:
        'Программа сама находит лёгкие по плотности: объём, доля ниже −950 HU, подсветка на срезах. Расчёт справочный: проверьте его на срезах',
      order: 1,
    },
    fits: (series) => isLungSource(readableImages(series)),
    run: async (series) => (await load()).lungs(series),
  }),
  start: () => provide('lungMask', async (series, options) => (await load()).lungMask(series, options)),
};
