/** The regions of one slice over its echoes: R2* from many, the signal drop from a pair, else the bare signals. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Region } from '../../../base/records/measurements.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { el } from '../../../kit/dom.ts';
import { Charts } from '../../../viewer/charts/charts.ts';
import { type ChartLine, type ChartResult, ROI_COLORS } from '../../../viewer/charts/records.ts';
import { redrawOthers } from '../../../viewer/display/redraw.ts';
import { colourOf, setCurveColour } from '../../../viewer/measurements/shapes/curveColours.ts';
import { regionStats } from '../../../viewer/measurements/shapes/regions/regionStats.ts';
import { curveAt, type Decay, decay } from '../core/decay.ts';
import { fix } from '../core/numberText.ts';
import { fieldOf, type PhasePair, SHIFTED, showsIron, signalDrop, spleenFraction } from '../core/physics.ts';
import { confirmedPair, teOf } from '../series/imageChecks.ts';
import { type Card, cardName, cardPanel, LABELS, RAW_PAIR, section, shiftText } from './parts.ts';

/** A card with its region's signal at each echo. */
interface Measured extends Card {
  color: string;
  /**
   * Both lists follow the order of the images, and NaN marks an echo where the region has no
   * statistics.
   */
  means: number[];
  sds: number[];
}

/** The region that stands for the spleen, by echo group or series. */
const references = new WeakMap<object, Region | undefined>();

/**
 * The bound of two must agree with the choice in `echoPanel`, or the heading would name a
 * different measurement.
 */
export const echoMode = (count: number): string => (count > 2 ? 'Спад сигнала по эхо' : 'Два эхо');

/**
 * A missing fit, one that rests on too few points and any refusal other than a flat signal all end
 * in the last, general message.
 */
function whyNoRate(fit: Decay | undefined): string {
  if (fit && !fit.refuse && fit.swing)
    return 'Точки сильно отклоняются от кривой. Проверьте область и исходные снимки.';
  if (fit?.refuse === 'flat') return 'Сигнал по эхо почти не спадает (R2* меньше 10 с⁻¹): R2* и T2* не рассчитываются.';
  return 'Недостаточно пригодных эхо для расчёта R2* и T2*. При очень быстром спаде нужна серия с более коротким первым TE.';
}

// Each of the three fills the cards and gives its lines for «Подробности».

function measureDecay(cards: Measured[], times: number[], lines: ChartLine[]): string[] {
  const details: string[] = [];
  for (const { number, color, means, sds, values, notes } of cards) {
    // One mean that is zero, negative or NaN rules out the fit for the whole card, since an
    // exponential decay has no such values.
    const fit = means.every((mean) => mean > 0) ? decay(times, means, sds) : undefined;
    if (!fit || fit.refuse || fit.two || fit.swing) {
      notes.push(whyNoRate(fit));
      continue;
    }
    // Times are in milliseconds, so the rate is per millisecond: R = 0.05 gives an R2* of 50 s⁻¹
    // and a T2* of 20 ms.
    values.push({ ...LABELS.r2, value: 1000 * fit.R }, { ...LABELS.t2, value: 1 / fit.R });
    if (fit.used === 3)
      notes.push(
        'В расчёте только 3 эхо: если в печени есть жир, а серия без жироподавления, R2* может быть искажён в любую сторону.',
      );
    details.push(`Область ${number}: в расчёте ${fit.used} из ${times.length} эхо.`);
    // Forty points run from time 0 to the last echo used in the fit, with j / 39 going from 0 to
    // 1. The curve thus reaches back before the first echo but does not cross echoes left out of
    // the fit.
    const along = Array.from({ length: 40 }, (_, j) => (times[fit.used - 1]! * j) / 39);
    lines.push({ color, dash: [4, 3], width: 1.2, dots: false, pts: along.map((t) => [t, curveAt(fit, t)]) });
  }
  return [...details, 'Подгонка экспоненты по среднему сигналу в области. Концентрация железа не рассчитывается.'];
}

function measureSignals(cards: Measured[], times: number[]): string[] {
  for (const { means, values } of cards)
    values.push(...times.map((te, i) => ({ name: `TE ${fix(te)} мс`, value: means[i]!, unit: 'усл. ед.' })));
  // The remark concerns the pair and not a region, so it is given once. There is a first card
  // because `graph` shows a prompt instead when nothing is drawn.
  cards[0]!.notes.push(RAW_PAIR);
  return [];
}

/**
 * The mean must exceed three standard deviations at every echo: 100 passes with a deviation of 30
 * but not with 40. NaN fails too, as comparisons with it are false.
 */
const isClean = ({ means, sds }: Measured) => means.every((mean, i) => mean > 0 && mean > 3 * sds[i]!);

/**
 * Dividing liver by spleen at each echo cancels a factor that both organs share there. The
 * spleen's signal is a divisor, so it has to pass `isClean` first; the liver's card was tested by
 * `measurePair`.
 */
function normalise(card: Measured, spleen: Measured, { ip, op }: PhasePair): void {
  const [li, lo, si, so] = [card.means[ip]!, card.means[op]!, spleen.means[ip]!, spleen.means[op]!];
  if (isClean(spleen))
    card.values.push(
      { name: 'Снижение с нормировкой', value: signalDrop(li / si, lo / so), unit: '%' },
      { name: 'Доля жира с нормировкой (оценка)', value: spleenFraction(li, lo, si, so), unit: '%' },
    );
  else card.notes.push('Сигнал в селезёнке не подходит для нормировки.');
}

/**
 * `pair` holds positions in `images`, which are also positions in each card's means. The checks
 * run from the spleen itself to weak signal to iron, and a card that stops at one of them gets a
 * note and no numbers.
 */
function measurePair(cards: Measured[], images: ImageRecord[], pair: PhasePair, spleen?: Measured): string[] {
  const [teIp, teOp] = [teOf(images[pair.ip]), teOf(images[pair.op])];
  const details: string[] = [];
  for (const card of cards) {
    const { number, means, values, notes } = card;
    const [ip, op] = [means[pair.ip]!, means[pair.op]!];
    details.push(`Область ${number}: в фазе ${fix(ip)}, в противофазе ${fix(op)}.`);
    if (card === spleen) notes.push('Опорная область: селезёнка.');
    else if (!isClean(card)) notes.push('Сигнал в области слишком слабый или неоднородный.');
    else if (showsIron(ip, op, teIp, teOp, fieldOf(images[0]!)))
      notes.push(
        'В фазе сигнал заметно ниже, чем в противофазе: так бывает при железе в печени. Снижение по этим двум эхо не оценивается.',
      );
    else {
      values.push({ name: 'Снижение сигнала в противофазе', value: signalDrop(ip, op), unit: '%' });
      // The signal decays with time, so a later opposed echo is weaker even without fat: the drop
      // stays, but with a warning.
      if (teOp > teIp)
        notes.push('TE противофазы длиннее, чем TE фазы. Из-за спада T2* снижение сигнала возможно даже без жира.');
      if (spleen) normalise(card, spleen, pair);
    }
  }
  details.push(`В фазе: TE ${fix(teIp)} мс. В противофазе: TE ${fix(teOp)} мс.`);
  if (pair.shift > SHIFTED) details.push(shiftText(pair.shift));
  details.push(
    'Положительное число означает снижение сигнала. Этот показатель зависит от параметров съёмки и спада T2*.',
  );
  if (spleen) details.push('Изменения в селезёнке могут исказить результат нормировки.');
  return details;
}

function spleenChoice(scope: object, cards: Card[], spleen: Card | undefined): HTMLElement {
  // The options after the first follow the order of the cards, which the handler below relies on.
  const options = cards.map((card) => el('option', { selected: card === spleen }, cardName(card)));
  const list = el('select', { className: 'field' }, el('option', {}, 'Без нормировки'), ...options);
  list.dataset.quantRef = '';
  list.onchange = () => {
    // Position 0 is «Без нормировки», so the second option is the first card. For position 0 the
    // index is -1, which yields undefined and clears the choice.
    references.set(scope, cards[list.selectedIndex - 1]?.region);
    Charts.refresh();
  };
  return section('options', 'Сравнить с селезёнкой', el('label', {}, 'Селезёнка для нормировки', list));
}

/**
 * Fills in colour and signal but leaves the values and notes to the measuring functions. Colours
 * repeat once there are more regions than colours in the list.
 */
function measure(card: Card, place: number, images: ImageRecord[]): Measured {
  const color = ROI_COLORS[place % ROI_COLORS.length]!;
  // Other views are redrawn only if the region's colour changes, so a refresh that finds the
  // colours in place costs no redraw.
  if (colourOf(card.region) !== color) redrawOthers(null);
  setCurveColour(card.region, color);
  const stats = images.map((image) => regionStats(image, card.region));
  // The copy shares the `values` and `notes` arrays with the card it came from. Missing statistics
  // become NaN, which the later checks on the signal turn away.
  return { ...card, color, means: stats.map((one) => one?.mean ?? NaN), sds: stats.map((one) => one?.sd ?? NaN) };
}

/** The images are sorted by echo time and have their pixels. */
export function echoPanel(series: SeriesRecord, images: ImageRecord[], empty: Card[]): ChartResult {
  const times = images.map(teOf);
  const cards = empty.map((card, i) => measure(card, i, images));
  const several = cards.length > 1;
  // The measured points of each region. `measureDecay` adds its dashed curves to this same array,
  // so it has to run before the result is returned.
  const lines = cards.map(
    ({ color, means, number }): ChartLine => ({
      color,
      width: 1.2,
      label: several ? String(number) : undefined,
      pts: times.map((te, i) => [te, means[i]!]),
    }),
  );
  const pair = confirmedPair(images);
  // Series of one echo group share the choice of spleen, so it holds whichever of them is on
  // screen. A chosen region that is no longer among the cards is not found, and normalisation is
  // then off.
  const scope = series.echoGroup ?? series;
  // Alone it would have no list to take the choice back in.
  const spleen = several ? cards.find(({ region }) => region === references.get(scope)) : undefined;
  const details = [`TE: ${times.map((te) => fix(te)).join(' · ')} мс`];
  // A confirmed pair takes precedence. Without one, three or more echoes are fitted, and two are
  // only listed as bare signals.
  if (pair) details.push(...measurePair(cards, images, pair, spleen));
  else details.push(...(times.length > 2 ? measureDecay(cards, times, lines) : measureSignals(cards, times)));
  const mode = pair ? 'В фазе и противофазе' : echoMode(times.length);
  // The list for the spleen needs a confirmed pair and at least two regions, one to measure and
  // one to compare with.
  return {
    ...cardPanel(series, mode, cards, details, pair && several && spleenChoice(scope, cards, spleen)),
    spec: { lines, xLabel: 'TE, мс', yLabel: 'сигнал, усл. ед.' },
  };
}
