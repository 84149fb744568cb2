// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { diffusionMap } from '../../../dicom/header/diffusionMaps.ts';
import { seriesRole } from '../../../dicom/recognising/seriesRole.ts';
import { placeSeries } from './applyDocLayout.ts';
import { docLayouts, READY_LAYOUTS, saveDocLayouts } from './docLayouts.ts';
import { editDocLayouts } from './layoutEditor.ts';
import { roleName } from './layoutTexts.ts';
import { roleScore } from './roleScore.ts';

/**
 * The description doubles as the uid, and the same image object fills the whole list, so `images`
 * only sets its length.
 */
function series(desc: string, images = 20): SeriesRecord {
  return { uid: desc, desc, number: 1, modality: 'MR', images: Array(images).fill(diffusionMap(desc) as ImageRecord) };
}

test.each([
  ['t2_flair_tra', 'FLAIR · акс'],
  ['T2* sag', 'SWI · саг'],
  ['t1 stir cor', 'STIR · кор'],
  ['DWI b=1000', 'DWI b=1000'],
  ['ep2d B800', 'DWI'],
  ['ep2d_diff_ADC', 'ADC'],
  ['t1_vibe_fs_tra +C', 'T1+C FS · акс'],
  ['PDW SPAIR', ' FS'],
  ['pd_tse_fs', 'PD FS'],
  ['TIRM_DF tra', 'FLAIR · акс'],
])('%s', (desc, name) => {
  const role = seriesRole(series(desc));
  // Without a kind roleName would answer with the description, so the kind and fat suppression are
  // joined by hand. " FS" for "PDW SPAIR" thus expects an empty kind.
  expect(role.kind ? roleName(role) : `${role.kind}${role.fs ? ' FS' : ''}`).toBe(name);
});

test('the best match takes a viewport first, and no series stands twice', () => {
  const [tra, cor] = [series('T2 TSE TRA'), series('T2 TSE COR')];
  const cells = [seriesRole(tra), { kind: 'T2' as const }];
  const scores = cells.map((cell) => [tra, cor].map((one) => roleScore(cell, one, seriesRole(one))));
  // A row for each cell, a column for each series. The 24 is served first and gives viewport 0 to
  // `tra`; its 11 for viewport 1 is then skipped, and `cor` gets that one with its own 11.
  expect(scores).toEqual([
    [24, 9.5],
    [11, 11],
  ]);
  // `cor` is passed first, so the outcome can't come from the order of the list.
  const layout = { ...READY_LAYOUTS[0]!, cells };
  expect([...placeSeries(layout, [cor, tra])]).toEqual([
    [0, tra],
    [1, cor],
  ]);
});

// The layout has a single cell, so a size of 0 means that the score stayed below SUITS.
test('a series after contrast stands in for T1, a fat-suppressed one does not', () => {
  const layout = { ...READY_LAYOUTS[0]!, cells: [{ kind: 'T1' as const }] };
  expect(placeSeries(layout, [series('t1_tra post')]).size).toBe(1);
  expect(placeSeries(layout, [series('t1_fs_tra post')]).size).toBe(0);
});

test('a list of layouts that another window has changed loses none but the deleted one', () => {
  // jsdom may lack showModal, so an empty one lets the dialog open.
  Object.assign(HTMLDialogElement.prototype, { showModal() {} });
  const named = (name: string) => ({ ...READY_LAYOUTS[0]!, name });
  saveDocLayouts(['A', 'B', 'C'].map(named));
  editDocLayouts();
  // Looks the row up at each call, because a redraw replaces the list items.
  const row = (place: number) => document.querySelectorAll('.layout-list li')[place]!;
  // Stands for the other window: the dialog still shows A, B, C, so B is at place 1 on the screen
  // but at 0 in the storage.
  saveDocLayouts(['B', 'C'].map(named));
  const field = row(1).querySelector('input')!;
  field.value = 'B2';
  field.dispatchEvent(new Event('change'));
  expect(docLayouts().map(({ name }) => name)).toEqual(['B2', 'C']);
  // The last button deletes. The rename didn't redraw, so this is the same row, which must look
  // for "B2" by now.
  [...row(1).querySelectorAll('button')].at(-1)!.click();
  expect(docLayouts().map(({ name }) => name)).toEqual(['C']);
});
