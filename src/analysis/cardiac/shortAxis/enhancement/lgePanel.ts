/** The results of late enhancement: totals, a row for each slice, and warnings. */
import { calcNote } from '../../../../kit/calcNote/calcNote.ts';
import { el } from '../../../../kit/dom.ts';
import { withPinned } from '../../../../viewer/display/pixels/pixelCache.ts';
import { amount, paragraphs } from '../../shared/figures.ts';
import { fmt } from '../../shared/format.ts';
import { DENSITY } from '../core/labels.ts';
import { goTo } from '../state/frames.ts';
import { refresh, type Session } from '../state/session.ts';
import { lgeWarnings, methodText } from './lgeResults.ts';
import { isUndecided, type LgeSliceResult, type LgeStackResult } from './quantify.ts';

const INVITATION =
  'Нажмите «Обвести автоматически»: эндокард и эпикард появятся на всех срезах. Проверьте их: яркий слой у эндокарда — это миокард, не кровь. Затем программа найдёт зону усиления по порогу.';

const tableRow = (name: string, ...cells: (Node | string)[]) =>
  el('tr', {}, el('th', {}, name), ...cells.map((cell) => el('td', {}, cell)));

function totals({ a }: Session, result: LgeStackResult): HTMLElement {
  // Without a judged slice the sums are 0, which would read as a measured absence of enhancement,
  // so `measured` passes NaN instead. The mass of the myocardium rests on the contours alone and
  // is still shown.
  const undecided = isUndecided(result);
  const measured = (value: number, unit: string) => amount(undecided ? Number.NaN : value, unit, 1);
  const noReflow = result.mvoG > 0 ? 'в зоне усиления' : 'не отмечен';
  const outlined = result.per.length;
  return el(
    'table',
    { className: 'cd-table' },
    tableRow('Миокард ЛЖ', amount(result.myoG, 'г'), amount(result.myoMl, 'мл')),
    tableRow('Зона позднего усиления', measured(result.scarG, 'г'), measured(result.scarMl, 'мл')),
    tableRow(
      'Доля от миокарда',
      measured(result.scarPct, '%'),
      outlined < a.nz ? `на ${outlined} из ${a.nz} срезов` : '',
    ),
    tableRow('No-reflow (МВО)', measured(result.mvoG, 'г'), undecided ? '' : noReflow),
    result.excludedG > 0 && tableRow('Исключено', amount(result.excludedG, 'г', 1), ''),
  );
}

function sliceRow(
  s: Session,
  result: LgeStackResult,
  { z, myo, scar, mvo, threshold, remote, thickness }: LgeSliceResult,
) {
  const stats = `${fmt(remote.mean)} ± ${fmt(remote.sd)}`;
  // An area of 1000 mm² and a thickness of 8 mm make 8 ml, which is 8.4 g at 1.05 g/ml. The share
  // is null, not 0, where the slice has no threshold. With the refusal `none` the threshold is
  // infinite, so a word stands in its place.
  const row = tableRow(
    String(z + 1),
    fmt(((myo * thickness) / 1000) * DENSITY, 1),
    fmt(isUndecided(result) || threshold === undefined ? null : ((scar + mvo) / myo) * 100),
    result.refusal === 'none' ? 'нет' : fmt(threshold),
    !remote.n ? '—' : remote.auto ? `${stats} авто` : `${stats} врач`,
  );
  // Marks the slice on screen. The panel is rebuilt at each `frame` event, so the mark follows
  // when the slice changes.
  row.ariaSelected = String(z === s.z);
  row.onclick = () => goTo(s, { z });
  return row;
}

function content(s: Session, result: LgeStackResult): HTMLElement[] {
  const head = tableRow('Срез', 'Миокард, г', 'Усиление, %', 'Порог', 'Референс');
  const rows = result.per.map((row) => sliceRow(s, result, row));
  return [
    el('p', {}, `Порог: ${methodText(s.a.lge!)}`),
    totals(s, result),
    el('table', { className: 'cd-table cd-slices' }, el('thead', {}, head), el('tbody', {}, ...rows)),
    ...paragraphs(lgeWarnings(s.a, result), 'cd-warn'),
    el(
      'p',
      { className: 'quiet' },
      `Объём: миокард в контуре × шаг между срезами ${fmt(s.a.spacing, 1)} мм (по координатам срезов); масса × 1,05 г/мл. Справочный расчёт: контуры, норму и порог проверяет врач.`,
    ),
  ];
}

/**
 * Returns the box at once and fills it on `results` and `frame` events. The pixels load in the
 * meantime, and their arrival triggers the calculation through `refresh`.
 */
export function createLgePanel(s: Session): HTMLElement {
  const box = el('div', { className: 'cd-results selectable' });
  const { images } = s.a.stacks[0]!;

  // The order of the tests matters: first no contours, then pixels still loading, then a finished
  // load. After loading, one readable image is enough to point to the contours as the cause; the
  // reading error is told only if no image has pixels.
  function waitingText(): string {
    if (!s.a.labels[0]) return INVITATION;
    if (!s.lgePixels) return 'Считаю…';
    return s.lgePixels.some(Boolean)
      ? 'Нет срезов с миокардом: проверьте контуры и счёт срезов в сетке.'
      : 'Не удалось прочитать снимки этой серии. Закройте Vurare и откройте снова.';
  }
  function show(): void {
    // A result without rows is treated like no result, since its percentage would be 0 divided by
    // 0.
    if (s.lgeRes?.per.length) {
      box.replaceChildren(...content(s, s.lgeRes));
      // `replaceChildren` has just removed the former content of the box, so this has to be called
      // again after each rebuild.
      calcNote(box);
    } else box.replaceChildren(el('p', {}, waitingText()));
  }
  s.events.on('results', show);
  s.events.on('frame', show);
  // Pixels are taken inside the callback, while the images are pinned, and kept in slice order
  // because `lgeResult` looks them up by slice index. The panel may have been closed during
  // loading, hence the check before `refresh`.
  void withPinned(images, () => {
    s.lgePixels = images.map(({ pixels }) => pixels);
    if (s.isOpen()) refresh(s);
  });
  return box;
}
