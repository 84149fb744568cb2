/** Puts a DWI's maps into the viewports beside it. */
import type { DiffusionGroup, SeriesRecord } from '../../base/records/series.ts';
import { quoted } from '../../i18n/language.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../../viewer/display/app.ts';
import { setActive } from '../../viewer/display/grid/activeViewport.ts';
import { setLayout } from '../../viewer/display/grid/grid.ts';
import { leaveModes } from '../../viewer/display/modes.ts';
import { nearestSlice } from '../../viewer/display/spaces.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { latestRecord } from '../../viewer/launcher/seriesChoice.ts';
import { renderToolBody } from '../../viewer/launcher/steps/stepColumn.ts';
import { scannerAdc } from '../../viewer/studies/seriesFolders.ts';
import { setLink } from '../../viewer/workspace/links/setLink.ts';
import { build, rebuild } from './maps.ts';
import { stateOf } from './state.ts';

export const NO_DWI = 'Для расчёта выберите DWI с двумя измеренными b-факторами';

/**
 * `dwi` is what the viewport shows at the moment, which can be another b-value of the group than
 * the tool's series.
 */
export interface Source {
  viewport: Viewport;
  dwi: SeriesRecord;
  group: DiffusionGroup;
}

/** The first viewport that shows the DWI being worked on. */
export function currentSource(): Source | undefined {
  // With the ADC tool open its own series decides, so activating another viewport does not change
  // the source.
  const series = app.tool === 'adc' && app.toolSeries ? latestRecord(app.toolSeries) : app.active?.series;
  const group = series?.bGroup;
  const viewport = group && app.viewports.find((one) => one.series?.bGroup === group);
  return viewport && { viewport, dwi: viewport.series!, group };
}

/**
 * Tries in turn a viewport that already shows the map, an empty one and, only with the ADC tool
 * open, the viewport of the other ADC map or a larger layout. The source's own viewport is never
 * given away.
 */
function targetFor({ viewport, dwi, group }: Source, map: SeriesRecord, place: 2 | 3): Viewport | undefined {
  const showing = (wanted: SeriesRecord | null | undefined) =>
    wanted ? app.viewports.find((one) => one !== viewport && one.series === wanted) : undefined;
  const free = () => {
    const empty = app.viewports.filter(({ series }) => !series);
    return empty.find((one) => app.viewports.indexOf(one) > app.viewports.indexOf(viewport)) ?? empty[0];
  };
  const found = showing(map) ?? free();
  if (found || app.tool !== 'adc') return found;
  // The scanner's map and the computed one take each other's place.
  const alternate = place === 2 ? showing(map === group.adc ? scannerAdc(dwi) : group.adc) : undefined;
  // With `place` viewports or more on the screen and none to take over, the answer is undefined
  // rather than a larger grid.
  if (alternate || app.viewports.length >= place) return alternate;
  leaveModes('planes');
  setLayout(`1x${place}`, { keepEmpty: true });
  // `free` reads the viewports again, so it sees those of the new layout.
  return free();
}

/** `place` is the viewport, from 1, that the program's window grows to when it has no room. False without a viewport. */
export function showBeside(source: Source, map: SeriesRecord, place: 2 | 3 = 2): boolean {
  const target = targetFor(source, map, place);
  if (!target) return false;
  if (target.series !== map) target.setSeries(map);
  const { image } = source.viewport;
  if (image && target.stack) target.index = nearestSlice(target.stack, image);
  target.draw();
  // The DWI stays active, because `currentSource` goes by the active viewport when the ADC tool is
  // closed.
  setActive(source.viewport);
  if (app.autoWindowLinks) setLink('slices', true);
  return true;
}

export function showScannerMap(): void {
  const source = currentSource();
  const map = source && scannerAdc(source.dwi);
  if (!source) showStatus(NO_DWI);
  else if (map && showBeside(source, map))
    showStatus(`Карта ADC томографа открыта рядом: «${quoted(map.desc)}», серия ${map.number}`);
}

export async function calculateAndShow(): Promise<void> {
  const source = currentSource();
  if (!source) return showStatus(NO_DWI);
  const { dwi, group } = source;
  const state = stateOf(group);
  // No `await` lies between this check and setting `busy`, so a second call cannot start another
  // calculation for the same group.
  if (state.busy) return;
  const { options } = state;
  state.busy = true;
  renderToolBody();
  try {
    const map = await (state.dirty && group.adc ? rebuild(dwi) : build(dwi));
    if (!map) return;
    // `changeOptions` puts a new object in place, so a different identity means that the options
    // changed during the calculation and these maps are already out of date.
    state.dirty = state.options !== options;
    // The doctor may have moved on meanwhile.
    const now = currentSource();
    if (now?.group === group) showBeside(now, map);
  } catch (error) {
    console.error(error);
    showStatus('Не удалось прочитать исходные кадры ADC');
  } finally {
    // Also runs after a null map or a failure; if `busy` stayed set, the check at the top would
    // turn away each later call for this group.
    state.busy = false;
    renderToolBody();
  }
}
