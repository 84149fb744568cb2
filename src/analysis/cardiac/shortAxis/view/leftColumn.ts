/** The tasks of the cardiac windows, and the series that this one can open. */
import '../../neighbours.ts';
import type { SeriesRecord } from '../../../../base/records/series.ts';
import { el } from '../../../../kit/dom.ts';
import { use } from '../../../../kit/registry.ts';
import { lgeCandidates, type ShortAxisCandidate, usableCines } from '../../series/shortAxisSeries.ts';
import { plainName } from '../../series/slices.ts';
import { button } from '../../shared/controls.ts';
import type { OpenMode } from '../open.ts';

/** Opens another series, or the best one of a mode, in the same study. */
export type Reopen = (series: SeriesRecord | null, mode: OpenMode) => void;

const task = (name: Node | string, detail: string, properties: Partial<HTMLButtonElement>) =>
  button(properties, name, detail && el('small', {}, detail));

/** The one that is open already does nothing. */
const choice = (chosen: boolean, choose: () => void) => ({
  ariaPressed: String(chosen),
  onclick: chosen ? null : choose,
});

function tasks({ study, lge }: ShortAxisCandidate, reopen: Reopen): HTMLElement {
  const [longAxis, flow] = [use('VurareLax'), use('Flow')];
  return el(
    'div',
    { className: 'cd-sections' },
    task('Функция', 'объёмы, ФВ, масса', {
      ...choice(!lge, () => reopen(null, 'cine')),
      disabled: !usableCines([study]).length,
    }),
    longAxis?.found(study) && task('Длинные оси', '', { onclick: () => longAxis.open(null, study) }),
    flow?.found(study) && task('Потоки', 'объёмы, регургитация, Qp/Qs', { onclick: () => flow.open(null, study) }),
    lgeCandidates([study]).length
      ? task('Контраст', 'рубец, no-reflow, сегменты', {
          ...choice(!!lge, () => reopen(null, 'lge')),
          title: 'Позднее контрастирование: зона усиления миокарда по порогу, no-reflow, сегменты',
        })
      : task('Контраст', 'нет серии', {
          disabled: true,
          title: 'В исследовании нет срезов позднего контрастирования по короткой оси',
        }),
    task('Карты', 'скоро', { disabled: true, title: 'В работе: карты T1, T2 и ECV' }),
  );
}

export function leftColumn(open: ShortAxisCandidate, candidates: readonly ShortAxisCandidate[], reopen: Reopen) {
  const list = candidates.map((candidate) => {
    const { group, series, lge } = candidate;
    const { desc, images } = group[0]!;
    const name = plainName(desc) ? el('span', { className: 'no-i18n' }, plainName(desc)) : `Серия ${series.number}`;
    const size = lge ? `${images.length} ср., поздний контраст` : `${images.length} ср. × ${group.length} фаз`;
    return task(
      name,
      size,
      choice(candidate === open, () => reopen(series, lge ? 'lge' : 'cine')),
    );
  });
  return el(
    'aside',
    { className: 'cd-left' },
    tasks(open, reopen),
    el('h3', {}, 'Серии'),
    el('div', { className: 'cd-series' }, ...list),
  );
}
