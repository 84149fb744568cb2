/** The panel of a calculation's maps: every region on any slice counts in the liver's total. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Region } from '../../../base/records/measurements.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { T } from '../../../i18n/language.ts';
import { button, el } from '../../../kit/dom.ts';
import { Charts } from '../../../viewer/charts/charts.ts';
import type { ChartResult } from '../../../viewer/charts/records.ts';
import { app } from '../../../viewer/display/app.ts';
import { withPinned } from '../../../viewer/display/pixels/pixelCache.ts';
import { drawAll } from '../../../viewer/display/redraw.ts';
import type { Viewport } from '../../../viewer/display/viewport.ts';
import { runReported } from '../../../viewer/launcher/programs.ts';
import { measuresChanged } from '../../../viewer/measurements/changed.ts';
import { measureList, measureNum, measureSlice } from '../../../viewer/measurements/lists/viewportLists.ts';
import { removeMeasureObjects } from '../../../viewer/measurements/remove.ts';
import { clearCurveColours } from '../../../viewer/measurements/shapes/curveColours.ts';
import { regionStats } from '../../../viewer/measurements/shapes/regions/regionStats.ts';
import { isClosed } from '../../../viewer/measurements/shapes/tools.ts';
import { hintNext } from '../../../viewer/workspace/nextStep.ts';
import { setTool } from '../../../viewer/workspace/tools/toolChoice.ts';
import { type Acquisition, ENOUGH_REGIONS, type LiverTotal, liverTotal, type RegionMeans } from '../core/liverTotal.ts';
import { fix, one, pct } from '../core/numberText.ts';
import { fatFraction, fieldOf } from '../core/physics.ts';
import { save } from '../maps/calculation.ts';
import { mainMap, mapOf } from '../maps/mapTable.ts';
import { teOf } from '../series/imageChecks.ts';
import { measuringOf, ROLE_COLOURS, type Role } from '../state.ts';
import { calculator } from './calculator.ts';
import { copyButton, LABELS, message, noFatNote, result } from './parts.ts';
import { copiedTotal, pairNote, stepHint, totalLines, warnings } from './totalTexts.ts';

/**
 * The region stays with its numbers so that a row in the list can select or remove it.
 */
type Row = RegionMeans & { region: Region };

/**
 * Takes regions from every slice, not just the shown one. The source must have a main map, and its
 * slice numbers are those of the viewport.
 */
function measureRows(viewport: Viewport, source: SeriesRecord): Promise<Row[]> {
  const [main, r2] = [mainMap(source)!, mapOf(source, 'r2')];
  // Only closed shapes marked for this measurement count, and those on a slice without a map image
  // are left out. Sorting by slice keeps the drawing order within a slice.
  const placed = measureList(viewport)
    .filter((one): one is Region => isClosed(one))
    .filter(({ obl, dixonQ, liverRole }) => !obl && (dixonQ || liverRole))
    .map((region) => ({ region, slice: measureSlice(viewport, region) }))
    .filter(({ slice }) => main.images[slice])
    .sort((a, b) => a.slice - b.slice);
  // Without a partner series the list is empty, so both echo statistics below are taken from
  // undefined.
  const pairAt = (slice: number): ImageRecord[] => (source.dixonPartner && main.images[slice]!.dixonEchoes) || [];
  // Several regions can lie on one slice, so the set names each echo only once for pinning.
  return withPinned([...new Set(placed.flatMap(({ slice }) => pairAt(slice)))], () =>
    placed.map(({ region, slice }) => ({
      region,
      slice,
      spleen: region.liverRole === 'spleen',
      main: regionStats(main.images[slice], region),
      r2: regionStats(r2?.images[slice], region),
      ip: regionStats(pairAt(slice)[0], region),
      op: regionStats(pairAt(slice)[1], region),
    })),
  );
}

function stepBar({ dual, regions, hasSpleen, step }: LiverTotal): HTMLElement {
  const enough = regions >= ENOUGH_REGIONS;
  const item = (name: string, done: boolean, current = false) =>
    el('li', { className: done ? 'done' : '', ariaCurrent: current ? 'step' : null }, name);
  // A two-echo total ends with the spleen as a step of its own. For other maps the last step is
  // the result, done as soon as there are enough liver regions.
  const last = dual ? item('Селезёнка', hasSpleen, step === 3) : item('Итог', enough);
  return el(
    'ol',
    { className: 'liver-steps' },
    item('Серия', true),
    item('Карта', true),
    item('Печень', enough, step < 3),
    last,
  );
}

function dot(role: Role): HTMLElement {
  const mark = el('i', { className: 'chart-dot' });
  mark.style.background = ROLE_COLOURS[role];
  return mark;
}

/**
 * The role is kept in the shared `measuring` record, because the refresh after a click builds
 * these buttons anew. The oval tool is selected along with it, so the user can outline the chosen
 * organ at once.
 */
function roleChoice(measuring: { role: Role }): HTMLElement {
  function choice(role: Role, name: string): HTMLElement {
    const toggle = button(name, () => {
      measuring.role = role;
      setTool('oval');
      Charts.refresh();
    });
    toggle.ariaPressed = String(measuring.role === role);
    toggle.prepend(dot(role));
    return toggle;
  }
  const group = { className: 'liver-roles', role: 'group', ariaLabel: 'Что обводите' };
  return el('div', group, 'Обводите:', choice('liver', 'Печень'), choice('spleen', 'Селезёнка'));
}

function totalBlock(total: LiverTotal): HTMLElement {
  const { kind, value, grade, dual } = total;
  // The grades rest on PDFF thresholds, so for a two-echo estimate the caption calls them
  // approximate.
  const by = dual
    ? 'по порогам PDFF (Tang и соавт., 2013), для двух эхо ориентировочно'
    : 'по порогам PDFF (Tang и соавт., 2013)';
  // A total that is not finite is shown as a dash, and the grade appears only if `liverTotal` gave
  // one.
  return el(
    'section',
    { className: 'quant-card liver-total' },
    el('span', {}, kind === 'r2' ? 'R2* печени' : LABELS[kind].name),
    el('output', {}, Number.isFinite(value) ? `${one(value)} ${T(LABELS[kind].unit)}` : '—'),
    ...totalLines(total).map((line) => message(line)),
    ...warnings(total).map((line) => message(line, 'liver-warning')),
    grade &&
      el(
        'p',
        { className: 'liver-grade' },
        el('b', {}, grade.grade),
        ' ',
        el('span', {}, grade.name),
        el('small', {}, by),
      ),
  );
}

/**
 * For two echoes the fraction comes from the mean signals, not from the mean of the map, and the
 * two differ. Pixels of 400/300 and 100/100 have fractions of 12.5% and 0%, on average 6.25%,
 * while their mean signals 250 and 200 give 50 / 500 = 10%.
 */
function rowValue({ main, ip, op }: Row, { kind }: LiverTotal): string {
  if (kind === 'r2') return `${fix(main?.mean ?? NaN)} ${T(LABELS.r2.unit)}`;
  return pct(kind === 'sff' ? fatFraction(ip?.mean ?? NaN, op?.mean ?? NaN) : (main?.mean ?? NaN));
}

function rowView(viewport: Viewport, row: Row, number: number, value: string): HTMLElement {
  const { region, slice, spleen } = row;
  function select(): void {
    app.selected = region;
    app.multi.clear();
    // `step` takes a difference: from index 4 to slice 9 it is 5.
    if (viewport.index !== slice) viewport.step(slice - viewport.index);
    drawAll();
    Charts.refresh();
  }
  function remove(): void {
    removeMeasureObjects([region]);
    // The selection must let go of the region, or later actions would work on one that is no
    // longer drawn.
    if (app.selected === region) app.selected = null;
    app.multi.delete(region);
    measuresChanged();
  }
  const cross = button('✕', remove, { className: 'button plain' });
  cross.title = cross.ariaLabel = 'Удалить область';
  const view = el(
    'div',
    { className: 'liver-row', role: 'button', tabIndex: 0 },
    dot(spleen ? 'spleen' : 'liver'),
    el('span', {}, spleen ? `Селезёнка ${number}` : `Печень ${number}`),
    el('small', {}, `срез ${slice + 1}`),
    el('b', {}, value),
    cross,
  );
  view.classList.toggle('here', slice === viewport.index);
  view.classList.toggle('selected', region === app.selected);
  // A click on the cross bubbles up to the row. Without this test the row would select the region
  // that has just been removed.
  view.onclick = ({ target }) => void (target === cross || select());
  view.onkeydown = (event) => {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    // Keeps the space bar from scrolling, and Enter on the cross from also causing the button's
    // own click, which would remove twice.
    event.preventDefault();
    event.stopPropagation();
    // The click goes to the focused element, so the same handler selects from the row and removes
    // from the cross.
    (event.target as HTMLElement).click();
  };
  return view;
}

function saveButton(source: SeriesRecord): HTMLElement {
  const control = button('Сохранить карты в исследование', async () => {
    // Disabled at once, so a second click cannot start another save. The refresh then rebuilds the
    // panel, without the button if the source is marked as saved.
    control.disabled = true;
    await runReported(() => save(source));
    Charts.refresh();
  });
  return control;
}

export async function totalPanel(viewport: Viewport, source: SeriesRecord): Promise<ChartResult> {
  const rows = await measureRows(viewport, source);
  // The record belongs to the source and outlives the panel: role, typed signals and the last
  // hinted step carry over between refreshes.
  const measuring = measuringOf(source);
  const { typed } = measuring;
  const first = source.images[0]!;
  const kind = mainMap(source)!.dixon as Acquisition['kind'];
  // The opposed echo time comes from the partner series, which only a two-echo calculation has.
  const acquisition = { kind, field: fieldOf(first), teIp: teOf(first), teOp: teOf(source.dixonPartner?.images[0]) };
  // Typed signals go in beside the measured rows. The calculator edits this same `typed` object,
  // so its changes reach the total at the next refresh.
  const total = liverTotal(rows, acquisition, typed);
  // Kept in a variable because `bind` needs this very element to point the hint at.
  const hint = message(stepHint(total), 'liver-hint');
  // As on the image, whatever organ the others outline.
  const numberOf = ({ region }: Row) => measureNum(viewport, region);
  return {
    ...result(
      stepBar(total),
      total.dual && roleChoice(measuring),
      hint,
      el('h4', {}, 'Итог по печени'),
      totalBlock(total),
      rows.length > 0 && el('h4', {}, 'Области'),
      el('div', {}, ...rows.map((row) => rowView(viewport, row, numberOf(row), rowValue(row, total)))),
      total.dual && calculator(total, typed),
      total.regions > 0 &&
        copyButton('Копировать итог', () => copiedTotal(total, Object.keys(typed).length > 0), 'Итог скопирован'),
      !source.dixonSaved && saveButton(source),
      ...(total.dual ? pairNote(total) : []).map((line) => message(line)),
      kind === 'r2' && noFatNote(source),
    ),
    bind() {
      // Here a region's colour tells its organ.
      clearCurveColours();
      // The hint is repeated only when the step has changed since the last one, so adding a region
      // within the same step does not call for attention again.
      if (measuring.hinted !== total.step) hintNext(hint);
      measuring.hinted = total.step;
    },
  };
}
