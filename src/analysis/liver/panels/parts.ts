/** What the liver's panels are built of. */
import '../liver.css';
import type { Region } from '../../../base/records/measurements.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { T } from '../../../i18n/language.ts';
import { button, el } from '../../../kit/dom.ts';
import { showStatus } from '../../../kit/status/status.ts';
import type { ChartResult } from '../../../viewer/charts/records.ts';
import { MODES } from '../../../viewer/charts/state.ts';
import type { Viewport } from '../../../viewer/display/viewport.ts';
import { runReported } from '../../../viewer/launcher/programs.ts';
import { measureNum } from '../../../viewer/measurements/lists/viewportLists.ts';
import { hintNext } from '../../../viewer/workspace/nextStep.ts';
import { fix } from '../core/numberText.ts';
import { build, buildDual } from '../maps/calculation.ts';
import { pairSeries } from '../series/pairs.ts';
import { isMultiEcho, whyNoFat } from '../series/sources.ts';
import { calculation } from '../state.ts';

/**
 * The empty kinds let callers write a condition and an element joined by `&&`.
 */
export type Part = Node | string | null | undefined | false;

/**
 * The keys double as the quantity kinds of maps and totals, which are looked up here directly. The
 * names go through `T` when they are copied or joined into text.
 */
export const LABELS = {
  ff: { name: 'Доля жира', unit: '%' },
  pdff: { name: 'Доля жира (PDFF)', unit: '%' },
  r2: { name: 'R2*', unit: 'с⁻¹' },
  t2: { name: 'T2*', unit: 'мс' },
  sff: { name: 'Доля жира по двум эхо (оценка)', unit: '%' },
} as const;

export const RAW_PAIR =
  'Время эха и поле томографа не подтверждают фазу и противофазу для расчёта доли жира. Можно сравнить сигнал в одной области на обоих эхо.';

export const shiftText = (shift: number): string =>
  `Время эха не совпадает с точной фазой или противофазой на этом поле (суммарный сдвиг около ${Math.round(shift)}°). Доля жира по двум эхо будет занижена.`;

export const message = (text: string, className = 'quant-message'): HTMLElement => el('p', { className }, text);

/**
 * `lines` is a function so that the text is put together at the click and not when the button is
 * built.
 */
export const copyButton = (label: string, lines: () => string[], copied: string): HTMLElement =>
  button(label, () => {
    showStatus(copied);
    return runReported(() => api.net.copy(lines().join('\n')));
  });

/** The charts panel keeps a section open across refreshes by its mark. */
export function section(mark: 'options' | 'details' | 'calc', title: string, ...parts: Part[]): HTMLDetailsElement {
  const details = el('details', {}, el('summary', {}, title), ...parts);
  // The attribute is the mark that identifies the section after a rebuild, so two sections of one
  // panel must not share it.
  details.setAttribute(`data-quant-${mark}`, '');
  return details;
}

export const result = (...parts: Part[]): ChartResult => ({
  title: MODES.quant,
  info: [el('div', { className: 'quant-panel' }, ...parts)],
});

export const refusal = (text: string): ChartResult => result(message(text));

/**
 * Remembers which series have had their hint. Being weak, it does not keep a closed series in
 * memory.
 */
const pulsed = new WeakSet<SeriesRecord>();

const NO_FAT = {
  suppressed: 'Серия снята с жироподавлением: доля жира по ней не рассчитывается, только R2* и T2*.',
  times: 'По временам эха этой серии жир не отличить от воды: доля жира не рассчитывается, только R2* и T2*.',
};

/** Nothing for echoes that give the fat fraction. */
export function noFatNote(series: SeriesRecord): HTMLElement | undefined {
  const reason = whyNoFat(series);
  return reason && message(NO_FAT[reason]);
}

/** A panel that ends with the button for the maps, where the series can give any. */
export function withMapsButton(series: SeriesRecord, ...parts: Part[]): ChartResult {
  // A multi-echo series gets the full fit; otherwise a partner is needed for the two-echo
  // fraction. A series with neither shows its parts without a button.
  const multi = isMultiEcho(series);
  if (!multi && !pairSeries(series)) return result(...parts);
  let label = multi ? 'Рассчитать карты: вода, жир, доля жира, R2*' : 'Рассчитать карту доли жира по двум эхо';
  const note = multi && noFatNote(series);
  // Without a usable fat fraction the button must not promise water and fat maps, and the note
  // under it says why.
  if (note) label = 'Рассчитать карты R2* и T2*';
  const start = button(label, () => runReported(() => (multi ? build(series) : buildDual(series))), {
    className: 'button primary',
  });
  // While a calculation is in progress no second one can be started from here, for this series or
  // another.
  start.disabled = !!calculation.progress;
  return {
    ...result(...parts, start, note),
    bind() {
      // The panel is rebuilt at every refresh, so the hint is given once per series and does not
      // repeat with each new region.
      if (!pulsed.has(series)) hintNext(start);
      pulsed.add(series);
    },
  };
}

/**
 * Cards start with empty lists, which the measuring functions fill in place. A card may hold notes
 * and no values when its region could not be measured.
 */
export interface Card {
  region: Region;
  number: number;
  values: { name: string; value: number; unit: string }[];
  notes: string[];
}

/**
 * The number is the one the viewport's list gives the region. If that is missing or 0, the place
 * in the list counts from 1.
 */
export const emptyCards = (viewport: Viewport, regions: Region[]): Card[] =>
  regions.map((region, i) => ({ region, number: measureNum(viewport, region) || i + 1, values: [], notes: [] }));

export const cardName = ({ number }: Card): string => `Область ${number}`;

function cardView(card: Card): HTMLElement {
  const rows = card.values.map(({ name, value, unit }) =>
    el('div', { className: 'quant-value' }, el('span', {}, name), el('b', {}, `${fix(value)} ${T(unit)}`)),
  );
  const notes = card.notes.map((note) => message(note));
  return el('section', { className: 'quant-card' }, el('h4', {}, cardName(card)), ...rows, ...notes);
}

/**
 * Cards have to be filled by now, since both the view and the text to copy are taken from them at
 * once. Each copied value is a tab-separated row of region, name, number and unit. Notes are
 * copied only for cards with values, and with no values at all there is no copy button.
 */
export function cardPanel(
  series: SeriesRecord,
  mode: string,
  cards: Card[],
  details: string[],
  options?: Part,
): ChartResult {
  // What makes a number doubtful goes along with it.
  const lines = cards.flatMap((card) => [
    ...card.values.map(({ name, value, unit }) => [T(cardName(card)), T(name), fix(value), T(unit)].join('\t')),
    ...(card.values.length ? card.notes.map((note) => [T(cardName(card)), T(note)].join('\t')) : []),
  ]);
  return withMapsButton(
    series,
    message(mode, 'quant-kind'),
    ...cards.map(cardView),
    options,
    section('details', 'Подробности', ...details.map((line) => message(line))),
    lines.length > 0 && copyButton('Копировать результат', () => [T(mode), ...lines], 'Результат скопирован'),
  );
}
