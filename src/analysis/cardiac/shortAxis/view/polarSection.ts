/** Two polar maps with their controls: of the wall, or of late enhancement. */
import { T } from '../../../../i18n/language.ts';
import { el } from '../../../../kit/dom.ts';
import { type Choice, select } from '../../shared/controls.ts';
import { fmt } from '../../shared/format.ts';
import { lgeSegments } from '../enhancement/lgeResults.ts';
import { isRefused, isUndecided } from '../enhancement/quantify.ts';
import type { Session } from '../state/session.ts';
import { wallMaps } from '../state/wallMaps.ts';
import { setText } from './painting.ts';
import { type PolarMap, paintPolar, SCALE_GRADIENT } from './polarMap.ts';

/** Two maps and the line under them, or the text that stands in their place. */
type Content = { maps: PolarMap[]; baseLine: string } | string;

const PAIRS: Choice[] = [
  ['wall', 'Толщина в диастоле и систоле'],
  ['move', 'Утолщение и смещение'],
];
/**
 * The counts go in as numbers but are read back through Number in draw, because a select holds its
 * value as text.
 */
const CHORDS = [50, 100, 120].map((count): Choice => [count, String(count)]);
const HELP =
  '16 сегментов AHA, сегмент 17 по коротким осям не оценивается. Толщина — кратчайшее расстояние от эндокарда до эпикарда, смещение эндокарда — относительно центра полости своей фазы. Апикальное кольцо менее точно. Справочный расчёт: проверьте контуры.';

/**
 * Chooses the sentence under the wall maps by the shift of the base in millimetres. Undefined asks
 * for the marks. Both limits count as ordinary: 3 and 30 give the line about the correction, while
 * 2.9 or 30.5 give the warning with the measured value.
 */
function shiftLine(shift: number | undefined): string {
  if (shift === undefined)
    return 'Базальное кольцо в систоле не считается: отметьте основание голубой линией на длинной оси в диастоле и в систоле.';
  return shift < 3 || shift > 30
    ? `Смещение основания ${fmt(shift, 1)} мм вне обычных 3–30 мм: проверьте отметки на длинной оси.`
    : `Систола сопоставлена с диастолой с поправкой на смещение основания ${fmt(shift, 1)} мм по отметкам на длинной оси.`;
}

/**
 * Gives either two maps or a text that explains why there are none; draw tells the two cases apart
 * by typeof.
 */
function wallContent({ a, res, running }: Session, pair: string, rays: number): Content {
  // While a calculation runs, or with res.done at 1 or less, nothing is computed, so maps never
  // come from a half-finished result. An undefined answer from wallMaps ends in the same text.
  const data = res && res.done > 1 && !running ? wallMaps(a, res, rays) : undefined;
  if (!data) return 'Появятся после обводки диастолы и систолы.';
  // The maxima are constants and not taken from the values, so a scale keeps its meaning from one
  // calculation to the next. They differ between the two thickness maps: 8 mm is half of the
  // diastolic scale but 40 % of the systolic one.
  const maps =
    pair === 'wall'
      ? [
          { values: data.thickD, caption: 'Толщина стенки в диастоле, мм', maximum: 16, digits: 1 },
          { values: data.thickS, caption: 'Толщина стенки в систоле, мм', maximum: 20, digits: 1 },
        ]
      : [
          { values: data.thicken, caption: 'Утолщение стенки, %', maximum: 100, digits: 0 },
          { values: data.motion, caption: 'Смещение эндокарда, мм', maximum: 16, digits: 1 },
        ];
  return { maps, baseLine: shiftLine(data.shift) };
}

/**
 * The checks go from the most specific reason to the general one. The two texts about the
 * threshold do not look at running, so they stay during a new calculation; only the segments wait
 * for its end.
 */
function lgeContent({ a, lgeRes, running }: Session): Content {
  if (lgeRes && isRefused(lgeRes))
    return 'Карты не строятся: порог по половине максимума на этой серии не определён. Выберите другой порог.';
  // Without myoG an undecided result is not reported here but goes on to lgeSegments, and if that
  // gives nothing, the text asks for outlines.
  if (lgeRes?.myoG && isUndecided(lgeRes)) return 'Карты не строятся: порог не задан.';
  const data = lgeRes && !running ? lgeSegments(a, lgeRes) : undefined;
  if (!data)
    return 'Появятся после обводки: нужны минимум 3 среза с миокардом и правым желудочком рядом (по нему находится перегородка).';
  return {
    maps: [
      { values: data.area, caption: 'Доля усиления в сегменте, % площади', maximum: 100, digits: 0 },
      { values: data.trans, caption: 'Трансмуральность, % толщины стенки (среднее по лучам)', maximum: 100, digits: 0 },
    ],
    baseLine:
      'Кольца: срезы делятся на три равные части от основания к верхушке. Сегмент 17 по коротким осям не оценивается.',
  };
}

/**
 * Builds one map with its scale and caption once; show then repaints the same canvas and replaces
 * the texts, so the element can stay in the page.
 */
function createFigure() {
  const canvas = el('canvas', { width: 380, height: 380 });
  const [bar, maximum, caption] = [el('i'), el('span'), el('figcaption')];
  bar.style.background = SCALE_GRADIENT;
  let painted = '';
  return {
    element: el('figure', {}, canvas, el('div', { className: 'cd-scale' }, '0', bar, maximum), caption),
    show(map: PolarMap, territories: boolean): void {
      // The serialised map and the territories flag serve as a key: draw runs on every results
      // event, and equal content returns before any painting. Anything new that changes the
      // picture must be part of this key.
      const content = JSON.stringify([map, territories]);
      if (content === painted) return;
      painted = content;
      paintPolar(canvas, map, territories);
      setText(maximum, String(map.maximum));
      // The caption is translated by itself and the range is added afterwards, so the phrase given
      // to T contains no numbers.
      setText(caption, `${T(map.caption)} (0 … ${map.maximum})`);
    },
  };
}

/**
 * Builds the section for the session and returns its element together with draw. The controls can
 * take draw before its declaration because function declarations are hoisted, but it reads
 * constants declared further down, so it must not run until they are all set.
 */
export function createPolarSection(s: Session) {
  // Read once: the controls, the scale text and the source of the maps all follow from it for the
  // life of the section.
  const late = !!s.a.lge;
  const pair = select(PAIRS, 'wall', draw);
  const chords = select(CHORDS, 120, draw);
  const territories = el('input', { type: 'checkbox', onchange: draw });
  const figures = [createFigure(), createFigure()];
  const [empty, baseLine] = [el('p', { className: 'quiet' }), el('p', { className: 'quiet' })];
  const borders = el('span', {}, 'Белые линии — границы бассейнов ПМЖА, ПКА и ОА.');
  const scaleLine = late
    ? 'Цвет показывает величину по шкале. Серый и «—»: нет данных.'
    : 'Цвет показывает величину по шкале, не норму или патологию. Серый и «—»: нет надёжных данных.';
  const papillary = el(
    'p',
    { className: 'cd-warn' },
    'Порог мог отнести папиллярные мышцы к стенке: толщина на этих срезах завышена.',
  );
  // For late enhancement false takes the place of the pair and chord selects; they exist all the
  // same, but only the wall maps read them.
  const block = el(
    'div',
    { className: 'cd-section' },
    el('h3', { className: 'cd-map-detail' }, 'Полярные карты'),
    !late && pair,
    el(
      'div',
      { className: 'cd-line cd-map-detail' },
      !late && el('label', {}, 'Хорд', chords),
      el('label', {}, territories, 'Бассейны артерий'),
    ),
    el('div', { className: 'cd-maps' }, ...figures.map(({ element }) => element)),
    el(
      'div',
      { className: 'cd-section cd-map-detail' },
      baseLine,
      el('p', { className: 'quiet' }, scaleLine, ' ', borders),
      el('details', { className: 'quiet' }, el('summary', {}, 'Как читать карты'), HELP),
    ),
    papillary,
  );
  const element = el('div', { className: 'cd-polar' }, empty, block);

  // Fills the section from the present state of the session and controls. A hidden section is
  // skipped, so whoever shows it again must clear hidden first and then call draw, or old maps
  // stay on view.
  function draw(): void {
    if (element.hidden) return;
    const content = late ? lgeContent(s) : wallContent(s, pair.value, Number(chords.value));
    // The block and the explaining text replace each other: a text hides the maps with their
    // controls, and maps empty the text.
    block.toggleAttribute('hidden', typeof content === 'string');
    setText(empty, typeof content === 'string' ? content : '');
    if (typeof content === 'string') return;
    // Both sources give exactly two maps, so the index always finds one of the two figures.
    for (const [i, map] of content.maps.entries()) figures[i]!.show(map, territories.checked);
    setText(baseLine, content.baseLine);
    borders.toggleAttribute('hidden', !territories.checked);
    // The warning concerns wall thickness only, and appears when s.a.thresh has at least one
    // entry.
    papillary.toggleAttribute('hidden', late || !s.a.thresh.size);
  }
  s.events.on('results', draw);
  return { element, draw };
}
