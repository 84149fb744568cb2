/** The function results as lines of the report. */
/* no-i18n-file */
import { ifMeasured, sentenceOf } from '../../../../kit/wording/numbers.ts';
import { doubtLines } from '../../shared/doubts.ts';
import { fmt } from '../../shared/format.ts';
import type { Analysis } from './analysis.ts';
import { type FunctionResults, peakRates, warnings } from './functionResults.ts';

/** What the numbers were measured on. Contours that nobody has touched are not taken for checked. */
export const basisText = ({ untouched }: Analysis, checked = 'контурам'): string =>
  untouched
    ? 'черновик: автоматические контуры врачом не проверены'
    : `справочный расчёт по ${checked}, проверенным врачом`;

/**
 * Optional parts end up as an empty string or a falsy value instead of a branch, and the last
 * filter keeps strings only, so a condition that fails drops its line.
 */
export function functionLines(a: Analysis, r: FunctionResults): string[] {
  // What was not outlined has no volume.
  const indexed = (name: string, value: number, unit = 'мл', digits = 0) =>
    value > 0
      ? `${name} ${fmt(value, digits)} ${unit}${r.bsa > 0 ? ` (${fmt(value / r.bsa, digits)} ${unit}/м²)` : ''}`
      : '';
  // The ejection fraction bypasses `indexed`, since a percentage has no value per m².
  const ventricle = (edv: number, esv: number, sv: number, ef: number) => [
    ...[indexed('КДО', edv), indexed('КСО', esv), indexed('УО', sv)],
    ifMeasured`ФВ ${fmt(ef)}%`,
  ];
  const thresholded = a.thresh.size > 0;
  // The entries for `bsa` and `ref` may be falsy; `filter(Boolean)` takes them out before the
  // join, so no stray comma is left.
  const method = [
    'Метод дисков по короткой оси',
    thresholded ? 'папиллярные мышцы на части срезов исключены порогом' : 'папиллярные мышцы в объёме полости',
    r.bsa > 0 && `ППТ ${fmt(r.bsa, 2)} м² по Мостеллеру`,
    r.ref && 'референс Kawel-Boehm N. и соавт., J Cardiovasc Magn Reson 2020;22:87',
  ];
  // When this is falsy, the line of peak rates is dropped.
  const rates = peakRates(a, r);
  return [
    `МРТ сердца, функция желудочков (${basisText(a)}).`,
    sentenceOf('ЛЖ: ', [
      ...ventricle(r.edv, r.esv, r.sv, r.ef),
      indexed('МО', r.co, 'л/мин', 1),
      indexed('масса миокарда', r.mass, 'г'),
    ]),
    sentenceOf('ПЖ: ', ventricle(r.rvedv, r.rvesv, r.rvsv, r.rvef)),
    ...doubtLines(warnings(a, r)),
    `${method.filter(Boolean).join(', ')}.`,
    rates &&
      sentenceOf('Пиковая скорость ', [
        ifMeasured`выброса ЛЖ ${fmt(rates.per)} мл/с`,
        ifMeasured`наполнения ${fmt(rates.pfr)} мл/с`,
      ]),
    thresholded &&
      'На части срезов папиллярные мышцы и трабекулы исключены из полости порогом врача и входят в массу миокарда.',
  ].filter((line) => typeof line === 'string');
}
