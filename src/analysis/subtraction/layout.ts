/** Three viewports that scroll together: the mask, the current contrast series and its result. */
import type { SeriesRecord } from '../../base/records/series.ts';
import { T } from '../../i18n/language.ts';
import { app } from '../../viewer/display/app.ts';
import { setActive } from '../../viewer/display/grid/activeViewport.ts';
import { setLayout } from '../../viewer/display/grid/grid.ts';
import { leaveModes } from '../../viewer/display/modes.ts';
import { drawAll, refreshUi } from '../../viewer/display/redraw.ts';
import { nearestSlice } from '../../viewer/display/spaces.ts';
import type { HeaderSeriesGroup } from '../../viewer/display/viewport/header.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { setLink } from '../../viewer/workspace/links/setLink.ts';
import { contrastText, label, maskText, pairText } from './names.ts';
import { choice, type Result, selection, state } from './state.ts';

/**
 * Before there is a result, the first selected contrast series stands in its place.
 */
const shownContrast = () => state.current?.contrast ?? selection()[0]?.contrast;

/**
 * Puts the mask, contrast and result in their places and redraws; safe to repeat, since a layout
 * or series already in place is left alone.
 */
export function arrange(): void {
  // Read first: the steps below can change the layout and the series, and with them the active
  // image.
  const level = app.active?.image;
  leaveModes('planes');
  if (app.layout !== '1x3' || app.viewports.length !== 3) setLayout('1x3', { keepEmpty: true });
  // The order is that of the viewports. roleHeader and headerGroup count on the same places: 0
  // mask, 1 contrast, 2 result.
  const wanted = [choice().mask, shownContrast(), state.current?.preview];
  for (const [i, viewport] of app.viewports.entries()) {
    const series = wanted[i];
    if (!series) viewport.clear();
    else if (viewport.series !== series) viewport.setSeries(series);
    // Brings all three to the slice nearest to the one seen before, also where the series did not
    // change.
    if (level && viewport.stack) viewport.index = nearestSlice(viewport.stack, level);
  }
  setActive(app.viewports[state.current ? 2 : 0]!);
  setLink('slices', true);
  drawAll();
}

/** Only what the images show changes: place, zoom and brightness stay. */
function show(viewport: Viewport, series: SeriesRecord): void {
  // Taken before setSeries, which may reset them. The view is copied so that a change to the
  // object itself cannot reach what is kept.
  const { view, preset, image } = viewport;
  const kept = { ...view };
  viewport.setSeries(series);
  // An empty viewport had no place or zoom to keep.
  if (!image) return;
  Object.assign(viewport, { view: kept, preset, pendingPreset: null, index: nearestSlice(viewport.stack!, image) });
  viewport.draw();
}

export function setCurrent(result: Result): void {
  // Set before anything is shown, because arrange and shownContrast read the current result from
  // the state.
  state.current = result;
  const [, middle, right] = app.viewports;
  if (middle && right) {
    show(middle, result.contrast);
    show(right, result.preview);
    // Passes on the present `app.sync`, whereas arrange turns the link on regardless.
    setLink('slices', app.sync);
  } else arrange();
  refreshUi();
}

/** False at either end of the results. */
export function moveCurrent(by: number): boolean {
  // An index outside the list gives undefined: with 3 results, a step of 1 from index 2 asks for
  // index 3, so nothing moves and the answer is false.
  const next = state.current && state.results[state.results.indexOf(state.current) + by];
  if (next) setCurrent(next);
  return !!next;
}

/** Null for a viewport that shows something else than its place stands for: it keeps its own title. */
export function roleHeader(viewport: Viewport): string | null {
  const place = app.viewports.indexOf(viewport);
  const { series } = viewport;
  const { current, results } = state;
  // An empty viewport tells what belongs there; a place beyond the three has no title.
  if (!series) return [T('Маска (до контраста)'), T('После контраста'), T('Результат')][place] ?? null;
  if (place === 0 && series === choice().mask) return maskText(label(series));
  if (place === 1 && series === shownContrast()) return contrastText(label(series));
  if (place !== 2 || series !== current?.preview) return null;
  return `${T(`Результат ${results.indexOf(current) + 1}`)} · ${pairText(label(current.contrast), label(current.mask))}`;
}

/** The mask's viewport never switches. */
export function headerGroup(viewport: Viewport): HeaderSeriesGroup | null {
  const { results } = state;
  const place = app.viewports.indexOf(viewport);
  // Built in the order of the results, so a member's index also finds its result in `select`.
  const members = results.map(({ contrast, preview }) => (place === 1 ? contrast : preview));
  // One result leaves nothing to switch to, and a viewport showing some other series gets no
  // group.
  if (results.length < 2 || (place !== 1 && place !== 2) || !members.includes(viewport.series!)) return null;
  const select: HeaderSeriesGroup['select'] = (member) => setCurrent(results[members.indexOf(member as SeriesRecord)]!);
  return { kind: place === 1 ? 'contrast' : 'result', members, select };
}
