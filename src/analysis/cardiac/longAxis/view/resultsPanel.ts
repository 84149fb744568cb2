/** The numbers, with the warnings above them and the explanations below. */
import { T } from '../../../../i18n/language.ts';
import { calcNote } from '../../../../kit/calcNote/calcNote.ts';
import { el } from '../../../../kit/dom.ts';
import { viewName } from '../../series/longAxisCines.ts';
import type { LongAxisCine } from '../../series/preparedCine.ts';
import { select } from '../../shared/controls.ts';
import { amount, paragraphs, track } from '../../shared/figures.ts';
import { fmt } from '../../shared/format.ts';
import type { LaxMeasure } from '../core/measure.ts';
import { hasPixelSize, type LaxNumbers, type LaxVolume, type Sex } from '../state/results.ts';
import type { LaxSession } from '../state/session.ts';
import { warnings } from '../state/warnings.ts';

const SEXES = [
  ['', 'не указан'],
  ['M', 'мужской'],
  ['F', 'женский'],
] as const;

/**
 * Conditional entries such as `la.max && '…'` leave false or null behind when the condition fails.
 * Keeping only strings lets callers write the conditions inside the list.
 */
const texts = (all: unknown[]) => all.filter((text) => typeof text === 'string');
/**
 * Zero, negative numbers and NaN all come out as NaN, because `NaN > 0` is false too. A fraction
 * of 0 or −5 is therefore not passed on as a figure.
 */
const positive = (value: number) => (value > 0 ? value : Number.NaN);
/**
 * A missing volume becomes NaN, not 0, so dividing it by the body surface stays NaN and a later `>
 * 0` test fails.
 */
const ml = (volume: LaxVolume | null) => volume?.v ?? Number.NaN;

function headline({ lv, la, mapse }: LaxNumbers): HTMLElement {
  const title =
    'Фракция выброса ЛЖ по длинным осям, метод площадь–длина. Это не то же число, что ФВ по коротким осям в разделе «Функция»';
  return el(
    'div',
    { className: 'cd-headline' },
    el('div', { title }, 'ФВ ЛЖ, длинные оси', amount(positive(lv.fraction), '%')),
    el('div', {}, 'ЛП макс.', amount(ml(la.max), 'мл')),
    el('div', {}, 'MAPSE', amount(mapse, 'мм')),
  );
}

/**
 * A row has a name and two value columns, plus a third value column for the reference when `laRef`
 * is present. The helpers below must agree on this total of three or four columns, or the cells
 * stop lining up.
 */
function table({ lv, la, bsa, laRef, views, mapse, mapseN, tapse }: LaxNumbers): HTMLElement {
  type Cell = Node | string | false | null;
  // Builds a cell for every column even if `cells` is shorter: the row for 'ФВ' passes one value
  // and still gets two or three cells. Without `laRef` a third value is dropped.
  const row = (name: Node | string, cells: Cell[]) =>
    el('tr', {}, el('th', {}, name), ...[0, 1, 2].slice(0, laRef ? 3 : 2).map((i) => el('td', {}, cells[i])));
  const heading = (name: string, span: number, column?: Cell) =>
    el('tr', { className: 'lax-heading' }, el('th', { colSpan: span }, name), column && el('td', {}, column));
  // The name takes two columns and the value takes the rest, so the row is 2 + 1 = 3 columns wide
  // without a reference and 2 + 2 = 4 with one, the same as `row`.
  const wideRow = (name: string, value: Cell, title = '') =>
    el('tr', { title }, el('th', { colSpan: 2 }, name), el('td', { colSpan: laRef ? 2 : 1 }, value));
  // A stroke volume of 70 ml with a body surface of 1.75 m² gives 70 ml and 40 ml/m². If either
  // number is NaN the quotient is NaN, the comparison fails and the index cell gets false.
  const withIndex = (value: number) => [amount(value, 'мл'), value / bsa > 0 && amount(value / bsa, 'мл/м²')];
  // The comparison with false is deliberate: for a missing volume `volume?.biplane` is undefined,
  // and a plain negation would mark a row without a volume as measured in one plane.
  const volumeRow = (name: string, volume: LaxVolume | null, reference: Cell = null) =>
    row(el('span', {}, name, volume?.biplane === false && el('i', {}, 'одна плоскость')), [
      ...withIndex(ml(volume)),
      reference,
    ]);
  // The indexed limit is preferred and the absolute one is used only without a body surface. 80 ml
  // at 2 m² is compared as 40 with `lamaxi`; with no height and weight, 80 is compared with
  // `lamax`.
  const largest = laRef && (bsa > 0 ? track(ml(la.max) / bsa, laRef.lamaxi, 0) : track(ml(la.max), laRef.lamax, 0));
  // Uses the same `> 0` condition as `positive`, so the reference mark appears only beside a
  // fraction that is itself passed on as a figure.
  const emptying = laRef && la.fraction > 0 && track(la.fraction, laRef.laef, 0);
  // `flatMap` lets a view without a pair of displacements add no row, since an empty array
  // disappears in the flattening.
  const pairs = views.flatMap(({ view, mapse: mm }) => {
    const name = view === '4ch' ? '4-камерная: точки 1 и 2' : '2-камерная: точки 1 и 2';
    return mm ? wideRow(name, `${fmt(mm[0], 1)} и ${fmt(mm[1], 1)} мм`) : [];
  });
  return el(
    'table',
    { className: 'cd-table' },
    heading('Левый желудочек', 2, 'индекс'),
    volumeRow('КДО', lv.max),
    volumeRow('КСО', lv.min),
    row('УО', withIndex(positive(lv.stroke))),
    row('ФВ', [amount(positive(lv.fraction), '%')]),
    heading('Левое предсердие', 3, laRef && 'референс'),
    volumeRow('Объём макс. (систола ЛЖ)', la.max, largest),
    volumeRow('Объём мин. (диастола ЛЖ)', la.min, laRef && track(ml(la.min), laRef.lamin, 0)),
    row('Фракция опорожнения', [amount(positive(la.fraction), '%'), null, emptying]),
    heading('Смещение колец', 3),
    wideRow(
      mapseN ? `MAPSE, среднее из ${mapseN} точек` : 'MAPSE, среднее',
      amount(mapse, 'мм', 1),
      'Смещение точек кольца митрального клапана в плоскости снимка между диастолой и систолой, среднее всех отмеченных точек на 4- и 2-камерной',
    ),
    ...pairs,
    wideRow(
      'TAPSE',
      amount(tapse, 'мм', 1),
      'Смещение точки кольца трикуспидального клапана у свободной стенки ПЖ в плоскости снимка, 4-камерная, между диастолой и систолой ЛЖ',
    ),
  );
}

/**
 * Returns the sentences in reading order. The unconditional ones state the method and the limits;
 * the others depend on what has been measured, and `texts` removes those whose condition failed.
 */
function explanations({ lv, la, views, bsa, tapse }: LaxNumbers, cines: readonly LongAxisCine[]): string[] {
  const size = (one: LaxMeasure | null) => (one ? T(`${fmt(one.area, 1)} см², ${fmt(one.length, 1)} см`) : '—');
  const sizes = views.map(({ view, lvEd, lvEs }) => `${T(viewName(view))}: ${T('ЛЖ')} ${size(lvEd)} → ${size(lvEs)}`);
  // Both phases must be biplane before the two-plane formula is named; one phase with a single
  // plane or no volume is enough for the other text. With areas of 30 and 28 cm² and lengths of 8
  // and 8.4 cm, the biplane formula gives 0.85 · 30 · 28 / 8 = 89.25 ml.
  const method =
    lv.max?.biplane && lv.min?.biplane
      ? 'Метод площадь–длина: по двум плоскостям, V = 0,85 · A₄ · A₂ / L, L — меньшая из двух длин.'
      : 'Метод площадь–длина: пока по одной плоскости, V = 0,85 · A² / L; обведите вторую длинную ось — расчёт станет двухплоскостным.';
  return texts([
    `${T(method)} ${T('L — от середины кольца: у ЛЖ до верхушки (самой дальней точки полости), у ЛП по перпендикуляру к кольцу до пересечения со стенкой (пунктир на снимке).')}`,
    (lv.max || lv.min) && `${sizes.join('; ')}.`,
    bsa > 0 ? `ППТ ${fmt(bsa, 2)} м² (Мостеллер).` : 'Для индексов введите рост и вес.',
    cines.some(({ esGuess }) => esGuess) &&
      'Систола предложена программой по наименьшей площади ЛЖ: проверьте её в кино и при необходимости назначьте другую фазу.',
    la.max &&
      'ЛП макс. берётся в фазе систолы ЛЖ. Наибольшим предсердие бывает на кадр позже, перед открытием митрального клапана: проверьте соседний кадр в кино.',
    Number.isFinite(tapse) &&
      'TAPSE измерен между диастолой и систолой ЛЖ: систола ПЖ может приходиться на соседний кадр.',
    'Ушко и лёгочные вены в объём ЛП не входят, папиллярные мышцы — в полости ЛЖ. Цифры справочные.',
  ]);
}

/**
 * The order of the checks decides which reason is given. Age comes first, then a reference that
 * was found; after that a biplane atrium leaves the sex as the thing to ask for, and otherwise the
 * second plane is asked for.
 */
function referenceText({ adult, laRef, laBiplane }: LaxNumbers): string {
  if (!adult) return 'Референс ЛП доступен при подтверждённом возрасте от 18 лет.';
  if (laRef)
    return 'Референс ЛП: Kawel-Boehm и соавт., 2020, табл. 14 (двухплоскостной метод площадь–длина, без ушка; макс. объём сверяется по индексу, если есть рост и вес). Для ЛЖ по длинным осям референса нет.';
  return laBiplane
    ? 'Для референса ЛП укажите пол.'
    : 'Референс ЛП показывается для двухплоскостного расчёта: обведите ЛП на обеих длинных осях.';
}

/**
 * Rebuilds the whole box on each call and ends in one of three states: no pixel size, nothing
 * measured yet, or the full results. The pixel size is tested first, because without it marking
 * more points would not help.
 */
export function showResults(box: HTMLElement, s: LaxSession, r: LaxNumbers | null): void {
  const only = (text: string) => box.replaceChildren(...paragraphs([text], 'lax-quiet'));
  if (!hasPixelSize(s.cine))
    only('В файлах этой серии нет размера пикселя: площади, объёмы и смещения посчитать нельзя.');
  else if (!r || !(r.lv.max || r.lv.min || r.la.max || r.la.min || r.mapseN))
    only(
      'Отметьте на 4- и 2-камерной в диастоле и в систоле кольцо митрального клапана и щёлкните в полостях: здесь появятся объёмы ЛЖ и ЛП и смещение колец.',
    );
  else {
    // The control shows the sex from the results `r` but writes to the session. The session must
    // be changed before `refresh`, so that the refresh works with the new choice.
    const sex = select(SEXES, r.sex, (chosen) => {
      s.sex = chosen as Sex;
      s.refresh();
    });
    // Built for every full result, but put in the box only when an atrial volume exists, because
    // both the text and the sex choice concern the atrial reference.
    const reference = [...paragraphs([referenceText(r)], 'lax-quiet'), el('label', {}, 'Пол', sex)];
    box.replaceChildren(
      ...paragraphs(warnings(r, s.cines), 'cd-warn'),
      headline(r),
      table(r),
      ...paragraphs(explanations(r, s.cines), 'lax-quiet'),
      ...(r.la.max || r.la.min ? reference : []),
    );
    // Must follow `replaceChildren`, which would remove whatever had been added to the box before
    // it. The two short messages return no figures and do not get this call.
    calcNote(box);
  }
}
