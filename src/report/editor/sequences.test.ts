import { expect, test } from 'vitest';
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { toldBy } from './sequences.ts';

const seriesOf = (desc: string) =>
  ({
    desc,
    images: Array.from({ length: 9 }, () => ({ imageType: 'ORIGINAL\\PRIMARY', isAdc: /adc/i.test(desc) })),
  }) as unknown as SeriesRecord;
const study = (names: string) => ({ desc: '', series: names.split(' | ').map(seriesOf) }) as StudyRecord;

test.each([
  ['t1_tse_sag | t2_tse_tra | t1_tse_tra +C', 'в режимах Т1-ВИ и Т2-ВИ'],
  ['t2_flair | ep2d_diff_b1000 | ep2d_diff_ADC | t2_swi3d', 'в режимах FLAIR, DWI с картами ИКД и SWI'],
  ['Sag T1 FLAIR | Ax T2 FSE | Ax T2* GRE', 'в режимах Т1-ВИ, Т2-ВИ и Т2*-ВИ'],
  ['pd_tse_fs_sag | pd_tse_fs_cor', 'в режиме PD с подавлением сигнала жира'],
  [
    't2_haste_cor | t2_tse_fs_tra | t1_vibe_opp_in',
    'в режимах Т1-ВИ (в фазе и противофазе) и Т2-ВИ (также с подавлением сигнала жира)',
  ],
  ['t2_tirm_cor | localizer', 'в режиме STIR'],
  ['3D_TOF_multi-slab', 'в режиме TOF'],
  ['series 1 | series 2 | t2_tse', ''],
  ['', ''],
])('a study of %s was made %s', (names, told) => {
  expect(toldBy(study(names), 'в режимах Т1-ВИ, Т2-ВИ и DWI', false)).toBe(told);
});

test.each([
  ['Участков ограничения диффузии не выявлено', 'ep2d_diff', false, true],
  ['Участков ограничения диффузии не выявлено', 't2_tse', false, false],
  ['Отложений гемосидерина не выявлено', 'SWAN', false, true],
  ['Признаков стеатоза не выявлено', 't1_vibe_tra', false, false],
  ['Участков отсроченного накопления контрастного препарата не выявлено', 'LGE_psir', true, true],
  ['Участков отсроченного накопления контрастного препарата не выявлено', 'LGE_psir', false, false],
  ['с построением MIP-реконструкций', 'TOF | TOF_MIP_SAG', false, true],
  // Nothing tells it, so the doctor has to.
  ['Носовая перегородка расположена по средней линии', 't2_tse', true, false],
])('«%s» in a study of %s, contrast %s: %s', (option, names, hasContrast, stands) => {
  expect(toldBy(study(names), option, hasContrast)).toBe(stands ? option : '');
});
