/*
 * Checks how ambiguous series names are judged together with the other tags of an image. The first
 * table groups a described series into stacks and asks which of them are ADC maps, since a name
 * may mention ADC without the series being one. The second reads single CT images and asks isCt
 * whether their values are Hounsfield units.
 */
import { expect, test } from 'vitest';
import { grouped } from '../../../test/studies/grouped.ts';
import { readImage } from '../../../test/studies/images.ts';
import type { SeriesDescription } from '../../../test/studies/study.ts';
import { isCt } from './imageTypes.ts';

/**
 * Gives an object of tags, so that it can stand alone or be spread among others.
 */
const typed = (...types: string[]) => ({ ImageType: types });

// Each row expects one answer per stack, in order; the list therefore also fixes how many stacks
// the series falls into.
test.each<[string, SeriesDescription, boolean[]]>([
  ['b-values', { description: 'DWI b0-1000 ADC', bValues: [0, 1000] }, [false, false]],
  ['b-values in one file', { description: 'DWI b0-1000 ADC', bValues: [0, 1000], layout: 'enhanced' }, [false, false]],
  ['one b-value that was taken', { description: 'DWI ADC', bValues: [800] }, [false]],
  ['several images at a place', { description: 'ep2d_ADC', phases: 2 }, [false, false]],
  [
    'a type of its own',
    { description: 'ADC trace', tags: typed('DERIVED', 'PRIMARY', 'DIFFUSION', 'TRACEW') },
    [false],
  ],
  [
    'maps beside it',
    {
      description: 'DWI ADC',
      phases: 2,
      // Phase 0 keeps the bare type and the next one gets ADC as its third value, so the second
      // stack alone is a map.
      tags: ({ phase }) => typed('DERIVED', 'PRIMARY', ...(phase ? ['ADC'] : [])),
    },
    [false, true],
  ],
  ['nothing against it', { description: 'ADC', bValues: [1000], tags: typed('DERIVED', 'PRIMARY') }, [true]],
])('what a name with ADC means beside %s', async (_, series, maps) => {
  // A stack counts as a map when all its images do.
  const stacks = await grouped([{ slices: 3, ...series }]);
  expect(stacks.map(({ images }) => images.every(({ isAdc }) => isAdc))).toEqual(maps);
});

// The unit US decides nothing: Sagittal stays CT with it, while the derived Blood Flow fails by
// its name. A type such as CBF outweighs even a stated HU.
test.each<[string, SeriesDescription['tags'], boolean]>([
  ['Thorax', {}, true],
  ['Mono 70 keV', { RescaleType: 'HU', ...typed('DERIVED', 'PRIMARY', 'AXIAL') }, true],
  ['Sagittal', { RescaleType: 'US' }, true],
  ['MD', { RescaleType: 'mg/ml' }, false],
  ['MD', { RescaleType: 'Z_EFF' }, false],
  ['Perfusion', { RescaleType: 'HU', ...typed('DERIVED', 'SECONDARY', 'CBF') }, false],
  ['Iodine map', typed('DERIVED', 'SECONDARY'), false],
  // An archive that unpacks images calls them so, too.
  ['Thorax', { RescaleType: 'HOUNSFIELD', ...typed('DERIVED', 'SECONDARY') }, true],
  ['Effective Z', typed('DERIVED', 'SECONDARY'), false],
  ['Blood Flow', { RescaleType: 'US', ...typed('DERIVED', 'SECONDARY') }, false],
])('Hounsfield units: %s %o', async (description, tags, expected) => {
  expect(isCt(await readImage({ modality: 'CT', description, tags }))).toBe(expected);
});
