/** The tasks of the cardiac windows, and the series that this one can open. */

import type { SeriesRecord } from '../../../../base/records/series.ts';
import { el } from '../../../../kit/dom.ts';
import type { ShortAxisCandidate } from '../../series/shortAxisSeries.ts';
import { plainName } from '../../series/slices.ts';
import { choice, taskButton, taskButtons } from '../../shared/taskButtons.ts';
import type { OpenMode } from '../open.ts';

/** Opens another series, or the best one of a mode, in the same study. */
export type Reopen = (series: SeriesRecord | null, mode: OpenMode) => void;

export function leftColumn(open: ShortAxisCandidate, candidates: readonly ShortAxisCandidate[], reopen: Reopen) {
  const list = candidates.map((candidate) => {
    const { group, series, lge } = candidate;
    const { desc, images } = group[0]!;
    const name = plainName(desc) ? el('span', { className: 'no-i18n' }, plainName(desc)) : `Серия ${series.number}`;
    const size = lge ? `${images.length} ср., поздний контраст` : `${images.length} ср. × ${group.length} фаз`;
    return taskButton(
      name,
      size,
      choice(candidate === open, () => reopen(series, lge ? 'lge' : 'cine')),
    );
  });
  return el(
    'aside',
    { className: 'cd-left' },
    taskButtons(open.lge ? 'lge' : 'cine', open.study),
    el('h3', {}, 'Серии'),
    el('div', { className: 'cd-series' }, ...list),
  );
}
