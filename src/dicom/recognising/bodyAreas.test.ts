/*
 * Checks the lookup of a body area in free text, English or Russian, and the choice for a whole
 * study, where the study's own description outranks the joined names of its series.
 */
import { expect, test } from 'vitest';
import { findArea, hangArea } from './bodyAreas.ts';

test.each([
  ['HEAD', 'brain'],
  ['HEAD MRA', 'head-mra'],
  ['BRAIN ORBITS', 'orbits'],
  ['HEAD NECK', 'brain'],
  ['LSPINE', 'l-spine'],
  ['МРТ шейного отдела позвоночника', 'c-spine'],
  ['тазобедренный сустав', 'hip'],
  ['Органы малого таза', 'pelvis-any'],
  ['WB_DWI', 'wholebody'],
  ['1.2.3', ''],
])('%s', (text, area) => {
  expect(findArea(text)).toBe(area);
});

test('the names of series alone tell no more than the section', () => {
  const series = ['t2_tse_sag', 't2_tse_tra lumbar'].map((desc) => ({
    desc,
    uid: '',
    number: 1,
    modality: 'MR',
    images: [],
  }));
  const study = {
    uid: '1',
    patientName: '',
    patientId: '',
    birth: '',
    sex: '',
    accession: '',
    time: '',
    date: '',
    desc: '',
    series,
  };
  // The blank description matches nothing, so the joined names are searched: LUMBAR gives l-spine,
  // which areaGroup turns into spine.
  expect(hangArea(study)).toBe('spine');
  expect(hangArea({ ...study, desc: 'МРТ головного мозга' })).toBe('brain');
});
