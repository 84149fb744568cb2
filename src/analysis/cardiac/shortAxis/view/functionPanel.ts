/** Volumes, fractions and mass with their reference tracks, and the lines that explain them. */
import { calcNote } from '../../../../kit/calcNote/calcNote.ts';
import { el } from '../../../../kit/dom.ts';
import { button } from '../../shared/controls.ts';
import { amount, paragraphs, track } from '../../shared/figures.ts';
import { fmt } from '../../shared/format.ts';
import type { Analysis } from '../state/analysis.ts';
import {
  type FunctionResults,
  isChild,
  type Measure,
  peakRates,
  type ReferenceKey,
  warnings,
} from '../state/functionResults.ts';
import { endRemarks } from '../state/missing.ts';
import { run } from '../state/run.ts';
import type { Session } from '../state/session.ts';
import { setChildren } from './painting.ts';
import { createVolumeCurve } from './volumeCurve.ts';

/**
 * Without an `indexUnit` the row has no index, and the value itself is compared with the
 * reference. `digits` is 0 when left out.
 */
type Row = [name: string, value: Measure, unit: string, indexUnit: string, reference: ReferenceKey, digits?: number];

const LEFT: Row[] = [
  ['КДО', 'edv', 'мл', 'мл/м²', 'edvi'],
  ['КСО', 'esv', 'мл', 'мл/м²', 'esvi'],
  ['УО', 'sv', 'мл', 'мл/м²', 'svi'],
  ['ФВ', 'ef', '%', '', 'ef'],
  ['МО / СИ', 'co', 'л/мин', 'л/мин/м²', 'ci', 1],
  ['Масса миокарда ЛЖ / ИММ', 'mass', 'г', 'г/м²', 'lvmi'],
];
const RIGHT: Row[] = [
  ['КДО', 'rvedv', 'мл', 'мл/м²', 'rvedvi'],
  ['КСО', 'rvesv', 'мл', 'мл/м²', 'rvesvi'],
  ['УО', 'rvsv', 'мл', 'мл/м²', 'rvsvi'],
  ['ФВ', 'rvef', '%', '', 'rvef'],
];

/**
 * The index and reference cells stay empty when their condition fails, so the columns keep their
 * places in every row.
 */
function table(r: FunctionResults, className: string, heading: string, rows: Row[]): HTMLElement {
  const body = rows.map(([name, measure, unit, indexUnit, reference, digits = 0]) => {
    // The number that is set against the reference: an EDV of 150 ml with a surface of 2 m² is
    // checked as 75 ml/m². With a surface of 0 the division gives no finite number, and the track
    // is left out.
    const checked = indexUnit ? r[measure] / r.bsa : r[measure];
    return el(
      'tr',
      {},
      el('th', {}, name),
      el('td', {}, amount(r[measure], unit, digits)),
      el('td', {}, indexUnit && r.bsa > 0 && amount(checked, indexUnit, digits)),
      el('td', {}, r.ref && Number.isFinite(checked) && track(checked, r.ref(reference), digits)),
    );
  });
  // The heading spans the name and the value, which makes the head match the four cells of a body
  // row.
  const head = el('tr', {}, el('th', { colSpan: 2 }, heading), el('td', {}, 'индекс'), el('td', {}, 'референс'));
  return el('table', { className: `cd-table ${className}` }, el('thead', {}, head), el('tbody', {}, ...body));
}

/**
 * Each entry is either a sentence or a falsy value from a failed condition, and the final filter
 * keeps the strings in the order written. The sentence about the base compares two negations, so
 * it appears when exactly one of the two phases is marked.
 */
function checks(a: Analysis, r: FunctionResults): string[] {
  // Relies on volumes being present for both key phases. The relative change is taken from
  // diastole: 120 ml growing to 126 ml reads as 5%.
  const [diastolic, systolic] = [r.vols[r.ed]!.myo, r.vols[r.es]!.myo];
  // Height is in centimetres. An empty field gives 0 and an unreadable one NaN; both fail the
  // `metres > 0` test, so no sentence divides by them.
  const metres = Number(a.patient.height) / 100;
  // May come back empty, and then the sentence about peak rates is dropped.
  const rates = peakRates(a, r);
  return [
    ...endRemarks(a, r),
    `УО ЛЖ ${fmt(r.sv)} мл / УО ПЖ ${fmt(r.rvsv)} мл (разница ${fmt(r.sv - r.rvsv)} мл): без шунтов и регургитации они близки.`,
    r.done > 1 &&
      `Объём миокарда: КД ${fmt(diastolic)} мл, КС ${fmt(systolic)} мл (${fmt(((systolic - diastolic) / diastolic) * 100)} %). Миокард почти несжимаем: большая разница — повод проверить контуры.`,
    metres > 0 && `На рост: КДО ЛЖ ${fmt(r.edv / metres)} мл/м, КДО ПЖ ${fmt(r.rvedv / metres)} мл/м.`,
    !a.bounds[r.ed]?.baseSet !== !a.bounds[r.es]?.baseSet &&
      'Основание отмечено только в одной из фаз КД и КС: фракция выброса может исказиться. Отметьте его в обеих.',
    rates &&
      `Пиковая скорость выброса ${fmt(rates.per)} мл/с (${fmt(rates.per / r.edv, 1)} КДО/с), пиковая скорость наполнения ${fmt(rates.pfr)} мл/с (${fmt(rates.pfr / r.edv, 1)} КДО/с): наибольший наклон кривой объёма ЛЖ.`,
    !!a.candidate.repeated?.length &&
      `Сняты повторно: ${a.candidate.repeated.length}. Из повторных срезов посчитаны снятые последними.`,
    a.lock?.manual &&
      'Диастола и систола назначены вручную. Правая кнопка по номеру фазы в сетке → «Выбрать фазы автоматически» вернёт выбор программы.',
  ].filter((text) => typeof text === 'string');
}

/** Two paragraphs. Each sentence is a text of its own, so that it is translated by itself. */
function method(a: Analysis, r: FunctionResults): HTMLElement[] {
  // Steers two texts that must agree: why the references are hidden, and where the papillary
  // muscles were counted.
  const thresholded = a.thresh.size > 0;
  // Used only when r.ref is missing. The order matters: with thresholded slices in a child's study
  // the threshold is named, and the request for the sex comes last.
  const withoutReference = thresholded
    ? 'Референсы скрыты: они требуют одного подхода к папиллярным мышцам на всех срезах.'
    : isChild(a)
      ? 'Референсы скрыты: они есть только для взрослых.'
      : 'Для референса укажите пол.';
  // The inner lists become one paragraph each. The space after every sentence is a separate text
  // node, which keeps neighbours apart without joining them into one text.
  return [
    [
      `ЛЖ: КД — фаза ${r.ed + 1}, КС — фаза ${r.es + 1}. ПЖ: КД — фаза ${r.rved + 1}, КС — фаза ${r.rves + 1}. Посчитано фаз: ${r.done} из ${a.nt}.`,
      r.bsa > 0 ? `ППТ ${fmt(r.bsa, 2)} м² (Мостеллер).` : 'Для индексов введите рост и вес.',
      r.ref ? 'Референс: Kawel-Boehm и соавт., 2020 (табл. 5 и 10), среднее ± 2 SD.' : withoutReference,
    ],
    [
      'Метод дисков по короткой оси.',
      thresholded
        ? 'На части срезов папиллярные мышцы и трабекулы исключены порогом и входят в массу миокарда.'
        : 'Папиллярные мышцы и трабекулы включены в объём полости, не в массу.',
      'Базальный срез ЛЖ не считается, если меньше половины контура полости граничит с миокардом; срезы с «!» в сетке проверьте. Масса по автоматическим контурам бывает завышена: проверьте эндокард в диастоле.',
    ],
  ].map((sentences) => el('p', { className: 'quiet' }, ...sentences.flatMap((sentence) => [sentence, ' '])));
}

/**
 * Returns siblings, not a wrapper, because setChildren compares them one by one by position. A
 * warning that appears moves both tables along, so they are replaced too.
 */
function numbers(a: Analysis, r: FunctionResults): HTMLElement[] {
  const tile = (name: string, value: HTMLElement) => el('div', {}, el('span', { className: 'quiet' }, name), value);
  return [
    el(
      'div',
      { className: 'cd-headline' },
      tile('ФВ ЛЖ', amount(r.ef, '%')),
      tile('УО ЛЖ', amount(r.sv, 'мл')),
      tile('МО', amount(r.co, 'л/мин', 1)),
    ),
    ...paragraphs(warnings(a, r), 'cd-warn'),
    table(r, 'cd-lv', 'Левый желудочек', LEFT),
    table(r, 'cd-rv-table', 'Правый желудочек', RIGHT),
  ];
}

/**
 * The box stays empty until the first 'results' event; that handler alone fills it, both with and
 * without results.
 */
export function createFunctionPanel(s: Session): HTMLElement {
  const box = el('div', { className: 'cd-results selectable' });
  const explanations = el('div', { className: 'cd-results' });
  const remarks = el('div', { className: 'cd-remarks selectable' }, explanations);
  calcNote(remarks);
  // Made once and put back whenever results are absent. The 'controls' handler keeps its disabled
  // state up to date even while it is out of the page.
  const start = button({ className: 'button primary', onclick: () => run(s) }, 'Обвести автоматически');
  s.events.on('controls', () => start.toggleAttribute('disabled', s.running));
  s.events.on('results', () => {
    remarks.toggleAttribute('hidden', !s.res);
    if (s.res) {
      // After the empty state, the old paragraph and button have no remembered markup, so
      // setChildren treats them as different and replaces them.
      setChildren(box, numbers(s.a, s.res));
      // Only the inner box is rewritten. setChildren removes surplus children, so calling it on
      // `remarks` would also remove anything else placed there.
      setChildren(explanations, [...paragraphs(checks(s.a, s.res), 'quiet'), ...method(s.a, s.res)]);
    } else
      box.replaceChildren(
        el('p', {}, 'Нажмите «Обвести автоматически»: контуры появятся на всех срезах и фазах, цифры — здесь.'),
        start,
      );
  });
  return el('div', {}, box, createVolumeCurve(s), remarks);
}
