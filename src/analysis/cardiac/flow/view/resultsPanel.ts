/** The table of all measured vessels of the study, and under it what the doctor should know of the open plane. */
import { T } from '../../../../i18n/language.ts';
import { calcNote } from '../../../../kit/calcNote/calcNote.ts';
import { el } from '../../../../kit/dom.ts';
import { isMeasuredInPlane } from '../../series/flowImage.ts';
import { fmt } from '../../shared/format.ts';
import { offsetOf } from '../core/corrections.ts';
import type { FlowMeasures } from '../core/measure.ts';
import { centre } from '../core/outline.ts';
import { runsOver, stopsShort } from '../core/velocity.ts';
import type { FlowPlane } from '../state/planes.ts';
import { type Measured, measured, ranges, ratio } from '../state/results.ts';
import type { FlowSession } from '../state/session.ts';
import { VESSELS } from '../state/vessels.ts';

/**
 * Fills the results box with one column for each measured vessel of all planes, followed by
 * remarks on the open plane only. ROWS pairs each label with a function that reads and formats one
 * measure, and table applies it to each vessel in turn. Remarks whose condition fails become empty
 * strings. The box's whole content is replaced at each call, so no state is kept here between
 * calls. Without a measured vessel a hint takes the place of both table and remarks.
 */
const ROWS: [name: string, unit: string, value: (res: FlowMeasures) => string, hint?: string][] = [
  ['Объём вперёд', 'мл', ({ fwd }) => fmt(fwd, 1)],
  ['Объём назад', 'мл', ({ back }) => fmt(-back, 1)],
  ['Чистый объём', 'мл', ({ net }) => fmt(net, 1), 'Объём вперёд минус объём назад за одно сокращение'],
  ['Фракция регургитации', '%', ({ rf }) => fmt(rf, 1), 'Объём назад, делённый на объём вперёд'],
  ['Минутный объём', 'л/мин', ({ perMin }) => fmt(perMin, 2), 'Чистый объём, умноженный на частоту сокращений'],
  ['Пик потока', 'мл/с', ({ peak }) => fmt(peak)],
  [
    'Пиковая скорость',
    'см/с',
    ({ vmax }) => fmt(vmax),
    'Самый быстрый пиксель в контуре за все фазы. Один пиксель чувствителен к шуму, особенно у края контура',
  ],
  [
    'Пиковая обратная скорость',
    'см/с',
    ({ vmin }) => fmt(Math.max(0, -vmin)),
    'Самый быстрый пиксель с обратным направлением в контуре за все фазы',
  ],
  [
    'Градиент по пиковой скорости',
    'мм рт. ст.',
    ({ gradient }) => fmt(gradient, 1),
    'По упрощённой формуле Бернулли: 4 × скорость² (м/с). Может быть занижен, если срез прошёл не через самое узкое место струи',
  ],
  [
    'Площадь',
    'см²',
    ({ areaMin, areaMax }) => `${fmt(areaMin, 1)}–${fmt(areaMax, 1)}`,
    'Наименьшая и наибольшая площадь контура по фазам',
  ],
];

/**
 * A falsy text gives an empty string, which shows nothing among the children, so callers can write
 * condition && text.
 */
const paragraph = (text: string | false | null | undefined, className = '') =>
  text ? el('p', { className }, text) : '';

function table(all: readonly Measured[], withSeries: boolean): HTMLElement {
  // The heads and the cells below both run over all in the same order, which keeps each value
  // under its vessel.
  const heads = all.map(({ id, plane }) => {
    const series = withSeries && el('small', {}, `сер. ${plane.vel[0]!.seriesNumber ?? ''}`);
    const head = el('th', { className: 'flow-vessel' }, VESSELS[id].name, series);
    head.style.setProperty('--vessel', VESSELS[id].colour);
    return head;
  });
  const rows = ROWS.map(([name, unit, value, title = '']) =>
    el('tr', { title }, el('th', {}, name, el('small', {}, unit)), ...all.map(({ res }) => el('td', {}, value(res)))),
  );
  return el('table', {}, el('tr', {}, el('th'), ...heads), ...rows);
}

function timing({ vel, beat, nt, scale, vencTyped }: FlowPlane): string {
  const partial = stopsShort(beat) ? ` ${T('(покрывают не весь цикл: объёмы посчитаны по снятой части)')}` : '';
  const typed = vencTyped ? ` ${T('(введён вручную)')}` : '';
  const heart = T(`ЧСС ${fmt(beat.hr)} уд/мин, R-R ${fmt(beat.rr)} мс, ${nt} фаз`);
  // When the check for in-plane encoding fails, through-plane encoding is assumed, and the text
  // tells the reader that it is an assumption.
  const across = isMeasuredInPlane(vel[0]!) ? '' : ` ${T('Кодирование скорости принято поперёк среза.')}`;
  return `${heart}${partial}. ${T(`VENC ${fmt(scale?.venc)} см/с`)}${typed}.${across}`;
}

function zeroOffset({ vessels: [first], fit, w, bgRoi }: FlowPlane, subtracted: boolean): string {
  // An undefined fit yields no remark at all, while any other empty value reports that too little
  // still tissue was found. This test must therefore come before the next one.
  if (!first || fit === undefined) return '';
  if (!fit) return 'Неподвижных тканей на этой серии не хватило: сдвиг нуля не оценён.';
  // The fitted offset depends on the place in the image, so it is read at the centre of the first
  // vessel's outline on phase t0. An outline without a centre passes its empty value on to fmt.
  const middle = centre(first.masks[first.t0]!, w);
  const offset = fmt(middle && offsetOf(fit, middle.x, middle.y), 1);
  // The region outranks the switch: its mean is subtracted in place of the fitted offset, so
  // subtracted is not looked at.
  if (bgRoi)
    return `Сдвиг нуля по неподвижным тканям у сосуда: ${offset} см/с — не вычтен (вместо него вычитается фон по области).`;
  return subtracted
    ? `Сдвиг нуля по неподвижным тканям у сосуда: ${offset} см/с — вычтен.`
    : `Сдвиг нуля по неподвижным тканям у сосуда: ${offset} см/с — не вычтен (коррекция фона выключена).`;
}

function phasesOf({ vessels }: FlowPlane, list: 'edited' | 'kept'): string {
  // The list name picks the field, so one function serves both remarks. A vessel without such
  // phases gives an empty array, which flatMap drops; with none at all the result is an empty
  // string, which hides the paragraph.
  const texts = vessels.flatMap(({ id, [list]: phases }) => {
    const which = phases.length > 1 ? T(`фазы ${ranges(phases)}`) : T(`фаза ${ranges(phases)}`);
    return phases.length ? `${T(VESSELS[id].name)} — ${which}` : [];
  });
  return texts.join('; ');
}

function remarks({ plane, corrections }: FlowSession): (HTMLElement | string)[] {
  const { bgOff, range, nt, beat } = plane;
  // Phases without a velocity image are not part of nt: 28 present and 2 missing make 30.
  const all = nt + beat.missing.length;
  const [edited, kept] = [phasesOf(plane, 'edited'), phasesOf(plane, 'kept')];
  // The range holds indexes from 0 with both ends included, while its text counts from 1: [4, 17]
  // reads as 5–18.
  return [
    paragraph(timing(plane)),
    paragraph(
      isMeasuredInPlane(plane.vel[0]!) &&
        'Скорость этой серии измерена вдоль среза, а не поперёк: объёмы по ней неверны, скорости — только вдоль этой оси.',
      'cd-warn',
    ),
    paragraph(
      beat.missing.length > 0 &&
        `Нет снимка скорости, фаз: ${beat.missing.length} из ${all} (${ranges(beat.missing)}). Поток в них взят по соседним фазам: пик мог быть пропущен.`,
      'cd-warn',
    ),
    paragraph(
      runsOver(beat) &&
        `Фазы занимают ${fmt(beat.covered)} мс, а цикл при записанной ЧСС — ${fmt(beat.rr)} мс: минутный объём может быть неверным.`,
      'cd-warn',
    ),
    paragraph(zeroOffset(plane, corrections.bg)),
    paragraph(
      bgOff &&
        `Фон по области: её средняя скорость по фазам от ${fmt(Math.min(...bgOff), 1)} до ${fmt(Math.max(...bgOff), 1)} см/с — вычтена на каждой фазе.`,
    ),
    paragraph(
      range &&
        `Объёмы посчитаны по части цикла: фазы ${range[0] + 1}–${range[1] + 1} из ${nt}. Границы — треугольники под графиком.`,
      'cd-warn',
    ),
    paragraph(edited && `Контур поправлен вручную: ${edited}.`),
    paragraph(kept && `Контур не удалось провести, взят с соседней фазы: ${kept}. На графике эти точки пустые.`),
    paragraph('Вперёд — направление большей части потока. Цифры справочные: проверьте контур на всех фазах.'),
  ];
}

export function showResults(box: HTMLElement, session: FlowSession): void {
  // Measures come from all planes, so the table stays filled even when the open plane has no
  // vessel.
  const all = measured(session.planes);
  const { beat } = session.plane;
  if (!all.length) {
    const texts =
      beat.dt > 0
        ? ['Обведите сосуд: здесь появятся объёмы вперёд и назад, фракция регургитации, минутный объём и скорости.']
        : ['В DICOM нет времени фаз: объёмы не рассчитываются.', `ЧСС ${fmt(beat.hr)} уд/мин, R-R ${fmt(beat.rr)} мс.`];
    box.replaceChildren(...texts.map((text) => paragraph(text)));
    return;
  }
  const shunt = ratio(all);
  const compared =
    shunt &&
    `Qp/Qs ${fmt(shunt.qpqs, 2)}: чистый объём лёгочной артерии, делённый на чистый объём аорты. Разница ${fmt(shunt.diff, 1)} мл за сокращение.`;
  box.replaceChildren(table(all, session.planes.length > 1), paragraph(compared, 'flow-ratio'), ...remarks(session));
  // Runs last, on the filled box, since replaceChildren removes whatever the box held before.
  calcNote(box);
}
