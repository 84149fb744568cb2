/** What the doctor does with a whole ellipsoid volume. */

import type { MeasurementKey, SizeLine } from '../../base/records/measurements.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import type { Orientation } from '../../base/records/volumes.ts';
import { seriesOfMeasureKey } from '../../dicom/recognising/savedSeries.ts';
import { T } from '../../i18n/language.ts';
import { askNumber } from '../../kit/dialogs/askNumber.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../display/app.ts';
import { setActive } from '../display/grid/activeViewport.ts';
import { leaveModes } from '../display/modes.ts';
import { studyOf } from '../display/openStudies.ts';
import { drawAll } from '../display/redraw.ts';
import type { Viewport } from '../display/viewport.ts';
import { measuresChanged } from './changed.ts';
import { tellVolume } from './commit.ts';
import { legacyNativeMeasureView } from './lists/earlierLists.ts';
import { measureSlice, studyMeasureLists } from './lists/viewportLists.ts';
import { removeMeasureObjects } from './remove.ts';
import { volumeSets, volumeText } from './volumes.ts';

/**
 * Looks a volume up by its number in the study of the viewport's series. Without such a study, or
 * for a number no line carries, the answer is an empty list. The lines are the study's own objects
 * sorted by axis, so what is written to them, as askPsa does, changes the measurements themselves.
 */
function linesOf({ series }: Viewport, id: number): SizeLine[] {
  const study = studyOf(series);
  return (study && volumeSets(study).find(([vol]) => vol === id)?.[1]) ?? [];
}

export function removeVolume(viewport: Viewport, id: number): void {
  const lines = linesOf(viewport, id);
  // The lines had to be gathered first: a volume has no record of its own, so once they are gone
  // its number finds nothing.
  removeMeasureObjects(lines);
  // A selection left on a removed line would still be offered to whatever acts on the selected
  // measurement.
  if (app.selected && lines.includes(app.selected as SizeLine)) app.selected = null;
  measuresChanged();
  showStatus(`Объём ${id} удалён`);
}

/** Brings the viewport to the volume's first line and selects it. */
export function showVolumeLine(viewport: Viewport, id: number): void {
  const study = studyOf(viewport.series);
  if (!study) return;
  // The lists are taken in their own order, so the line shown is the first one met, which need not
  // be the size with the lowest axis.
  for (const [key, list] of studyMeasureLists(study)) {
    const line = list.find((one): one is SizeLine => one.type === 'diam' && one.vol === id);
    const series = line && seriesOfMeasureKey(study, key);
    // In a combined series a line of an earlier one lies on another slice.
    const seen = series && (key.startsWith(`${series.uid}|`) ? line : legacyNativeMeasureView(series, key, line));
    // No line of this volume in the list, no series for its key, or no view of the line in that
    // series: the search goes on with the next list.
    if (!seen) continue;
    void bring(viewport, series, key, seen as SizeLine);
    return;
  }
}

/** Phases and b-values share their measurements, so the viewport may stay on its own. */
const sharesList = (a: SeriesRecord | null, b: SeriesRecord) =>
  a === b || !!a?.phases?.includes(b) || !!a?.bGroup?.includes(b);

/**
 * The steps depend on each other: series, then slab, then plane, and only then the slice, because
 * measureSlice is asked about the viewport as it stands. Both awaits keep the slice from being
 * looked up before those changes are through.
 */
async function bring(viewport: Viewport, series: SeriesRecord, key: MeasurementKey, line: SizeLine): Promise<void> {
  // The key reads series, plane and, for lines drawn on a slab, a third part. A key with two parts
  // leaves slab undefined.
  const [, plane, slab] = key.split('|') as [string, Orientation, string?];
  setActive(viewport);
  if (!sharesList(viewport.series, series)) {
    leaveModes('planes');
    viewport.setSeries(series);
  }
  // Thin slices hide what was drawn on a slab, and the other way round.
  if (!slab && viewport.slab.mode !== 'none') await viewport.setSlab('none', viewport.slab.mm);
  // For these three planes the orientation is left as it is; unless the viewport already shows
  // that plane, the line is selected without a change of slice.
  const standard = plane !== 'oblique' && plane !== 'curved' && plane !== 'section';
  if (standard && viewport.orientation !== plane) await viewport.setOrientation(plane);
  const slice = measureSlice(viewport, line);
  // A negative slice means the line has no place here and the index stays. A slice past the end is
  // held to the last one: 25 in a stack of 20 gives 19.
  if (viewport.orientation === plane && viewport.stack && slice >= 0)
    viewport.index = Math.min(viewport.stack.count - 1, slice);
  app.selected = line;
  drawAll();
}

export async function volumeAction(viewport: Viewport, action: 'del' | 'copy' | 'psa', id: number): Promise<void> {
  const lines = linesOf(viewport, id);
  // Past this point there is at least one line, which askPsa relies on when it writes to the
  // first.
  if (!lines.length) return;
  if (action === 'del') removeVolume(viewport, id);
  else if (action === 'copy') {
    const text = T(volumeText([id, lines]));
    // The message waits for the copy, so a copy that fails is not reported as done.
    await api.net.copy(text);
    showStatus(`${T('Скопировано: ')}${text}`);
  } else await askPsa(viewport, id, lines);
}

async function askPsa(viewport: Viewport, id: number, lines: SizeLine[]): Promise<void> {
  const title = T(`ПСА для объёма ${id}, нг/мл (пусто — убрать)`);
  const psa = await askNumber(title, lines.find((line) => line.psa)?.psa);
  // Null leaves the stored value alone, unlike zero, which goes on to clear it.
  if (psa === null) return;
  // The value is wiped from all lines before it is set on one, so a volume never holds two
  // different ones. volumeText takes it from whichever line has it: 5.2 with a volume of 52 cm³
  // gives a density of 0.10.
  for (const line of lines) delete line.psa;
  if (psa > 0) lines[0]!.psa = psa;
  measuresChanged();
  tellVolume(viewport, id);
}
