/** What stands under the graph. */
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { Charts } from '../../../viewer/charts/charts.ts';
import { checkBox, choice, dot } from '../controls.ts';
import type { BolusTiming } from '../core/timing.ts';
import { GRAPH } from './options.ts';
import { findingsOf, fmtS, type SignalCurve } from './signalCurves.ts';

/**
 * `K` ties the offered values to the type of the one field in GRAPH that they are written to.
 */
function option<K extends 'scale' | 'axis' | 'fit'>(key: K, label: string, options: [(typeof GRAPH)[K], string][]) {
  const { root, show } = choice(label, options, (value) => {
    GRAPH[key] = value;
    Charts.refresh();
  });
  // GRAPH outlives the legend, so a new one has to start from the choice already made.
  show(GRAPH[key]);
  return root;
}

function curveSwitch({ key, color, short }: SignalCurve): HTMLElement {
  const changed = (on: boolean) => {
    // The set holds what is hidden, so ticking the box deletes the key. Before the first graph has
    // made the set, nothing happens.
    GRAPH.hide?.[on ? 'delete' : 'add'](key);
    Charts.refresh();
  };
  const { root, input } = checkBox(changed, dot(color), short);
  input.checked = !GRAPH.hide?.has(key);
  return root;
}

/**
 * Expects the hidden curves as well: without their boxes they could not be switched on again.
 */
export function curveLegend(curves: SignalCurve[], hasArtery: boolean): HTMLElement {
  const fits: [typeof GRAPH.fit, string][] = [
    ['none', 'нет'],
    ['gamma', 'подгонка первого прохода'],
  ];
  // Reconvolution needs the artery's curve; without one `fitOf` has nothing to draw.
  if (hasArtery) fits.push(['reconv', 'повторная свёртка']);
  const switches = el('div', { className: 'perf-legend' }, ...curves.map(curveSwitch));
  return el(
    'div',
    { className: 'perf-options' },
    el('div', { className: 'perf-choice' }, el('span', {}, 'Кривые'), switches),
    option('scale', 'Шкала', [
      ['abs', 'сигнал'],
      ['rel', '% от исходного'],
      ['dr2', 'ΔR2*'],
    ]),
    option('axis', 'Ось', [
      ['time', 'время'],
      ['phase', 'фаза'],
    ]),
    option('fit', 'Пунктир', fits),
  );
}

/**
 * Describes hidden curves too, and in percent of the baseline whichever scale the plot has.
 */
export function curveLines(curves: SignalCurve[], t: readonly number[], tm: BolusTiming): HTMLElement[] {
  return curves.map((curve) => {
    const { s0, lowest, drop, tail } = findingsOf(curve, tm);
    // The change keeps its sign: a fall from 200 to 130 reads −35. An unknown baseline gives a
    // dash.
    const depth = Number.isFinite(drop) ? Math.round(drop) : '—';
    // The lowest phase is counted from 1, as on the phase axis.
    const findings = [
      T(`исходный ${fmtS(s0)}`),
      T(`минимум ${depth} % на ${Math.round(t[lowest]!)} с (фаза ${lowest + 1})`),
    ];
    // Rounded before the sign is chosen, so a tail of −0.4 % reads +0 and not −0. An unknown tail
    // is left out of the line.
    const left = Math.round(tail);
    if (Number.isFinite(left)) findings.push(T(`хвост ${left < 0 ? `−${-left}` : `+${left}`} % от исходного`));
    return el('p', { className: 'chart-row' }, dot(curve.color), `${T(curve.name)}: ${findings.join(' · ')}`);
  });
}

/**
 * `hasRegions` counts the regions that have a curve, so the hint to draw one also appears when
 * those drawn lie on a slice without a row.
 */
export function curveNotes(
  t: readonly number[],
  tm: BolusTiming,
  hasRegions: boolean,
  hasArtery: boolean,
): HTMLElement {
  // The timing holds phase indices; `t` turns them into whole seconds from the first phase.
  const [arrival, peak, end] = [tm.arrival, tm.peak, tm.end].map((phase) => Math.round(t[phase]!));
  const sentences = [
    `Болюс пришёл на ${arrival} с, пик ${peak} с, первый проход до ${end} с (меняется в «Настройке расчёта»).`,
    !hasRegions && 'Нарисуйте ROI на серии или на карте — её кривая появится здесь своим цветом.',
    'Нажмите на кривую и ведите вдоль неё: снимки листают фазы на её срезе, точка и значение только у неё. Нажатие мимо кривых снимает выбор.',
    GRAPH.fit === 'gamma' && 'Пунктир — гамма-подгонка первого прохода без рециркуляции.',
    GRAPH.fit === 'reconv' &&
      hasArtery &&
      'Пунктир — сигнал, который объясняют артерия и расчётный остаток; расхождение с кривой — то, что потерял расчёт.',
  ];
  // Sentences whose condition failed are false here and vanish; the others are translated one by
  // one before they are joined.
  return el('p', { className: 'note' }, sentences.flatMap((one) => (one ? T(one) : [])).join(' '));
}
