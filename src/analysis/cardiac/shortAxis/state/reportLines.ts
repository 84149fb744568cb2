/** The function results as lines of the report. */
/* no-i18n-file */
import { doubtLines } from '../../shared/doubts.ts';
import { fmt } from '../../shared/format.ts';
import type { Analysis } from './analysis.ts';
import { type FunctionResults, peakRates, warnings } from './functionResults.ts';

/** What the numbers were measured on. Contours that nobody has touched are not taken for checked. */
export const basisText = ({ untouched }: Analysis, checked = 'контурам'): string =>
  untouched
    ? 'черновик: автоматические контуры врачом не проверены'
    : `справочный расчёт по ${checked}, проверенным врачом`;

export function functionLines(a: Analysis, r: FunctionResults): string[] {
  const indexed = (value: number, unit = 'мл', digits = 0) =>
    `${fmt(value, digits)} ${unit}${r.bsa > 0 ? ` (${fmt(value / r.bsa, digits)} ${unit}/м²)` : ''}`;
  const ventricle = (edv: number, esv: number, sv: number, ef: number) =>
    `КДО ${indexed(edv)}, КСО ${indexed(esv)}, УО ${indexed(sv)}, ФВ ${fmt(ef)}%`;
  const output = Number.isFinite(r.co) ? `, МО ${indexed(r.co, 'л/мин', 1)}` : '';
  const thresholded = a.thresh.size > 0;
  const method = [
    'Метод дисков по короткой оси',
    thresholded ? 'папиллярные мышцы на части срезов исключены порогом' : 'папиллярные мышцы в объёме полости',
    r.bsa > 0 && `ППТ ${fmt(r.bsa, 2)} м² по Мостеллеру`,
    r.ref && 'референс Kawel-Boehm N. и соавт., J Cardiovasc Magn Reson 2020;22:87',
  ];
  const rates = peakRates(a, r);
  return [
    `МРТ сердца, функция желудочков (${basisText(a)}).`,
    `ЛЖ: ${ventricle(r.edv, r.esv, r.sv, r.ef)}${output}, масса миокарда ${indexed(r.mass, 'г')}.`,
    `ПЖ: ${ventricle(r.rvedv, r.rvesv, r.rvsv, r.rvef)}.`,
    ...doubtLines(warnings(a, r)),
    `${method.filter(Boolean).join(', ')}.`,
    rates && `Пиковая скорость выброса ЛЖ ${fmt(rates.per)} мл/с, наполнения ${fmt(rates.pfr)} мл/с.`,
    thresholded &&
      'На части срезов папиллярные мышцы и трабекулы исключены из полости порогом врача и входят в массу миокарда.',
  ].filter((line) => typeof line === 'string');
}
