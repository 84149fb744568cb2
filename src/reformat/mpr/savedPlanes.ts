/** How the orthogonal MPR stands, to be brought back with its study. */
import { normalOf } from '../../base/geometry/imagePlane.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { app } from '../../viewer/display/app.ts';
import { setActive } from '../../viewer/display/grid/activeViewport.ts';
import { drawAll } from '../../viewer/display/redraw.ts';
import { sliceThrough } from '../../viewer/display/spaces.ts';
import { showTurned } from '../../viewer/display/viewport/showing.ts';
import { knownView, type SavedPlanes } from '../../viewer/studies/session/sessionRecord.ts';
import { orthoMpr } from './orthoMode.ts';

/** Null while the three planes don't stand by themselves. */
export function planesAsTheyStand(): SavedPlanes | null {
  const { ortho, orthoVps: planes = [], orthoCenter: centre, mpr3d, preOrtho } = app;
  const series = planes[0]?.series;
  // The three planes must have a series, a crossing and a study to return to, and no 3D view may
  // be docked beside them. The record built below relies on each of these, so one missing value
  // gives null and not a partial record.
  if (!ortho || mpr3d || planes.length < 3 || !series || !centre || !preOrtho?.study) return null;
  return {
    study: preOrtho.study.uid,
    series: series.uid,
    centre,
    planes: planes.map(({ orientation, obl, view }) => ({
      turned: orientation === 'oblique' ? obl : null,
      view: { ...view },
    })),
  };
}

/** The grid that stands now is the one to go back to. */
export async function showSavedPlanes({ series, centre, planes }: SavedPlanes): Promise<void> {
  const isCut = ({ uid }: SeriesRecord) => uid === series;
  // The saved uid may belong to a block of a viewport's series and not to the series itself, so
  // both are searched. The block found here is handed to orthoMpr below; it gets undefined when
  // the series itself matched.
  const viewport = app.viewports.find((one) => one.series && [one.series, ...(one.series.blocks ?? [])].some(isCut));
  if (!viewport?.series) return;
  setActive(viewport);
  await orthoMpr(undefined, viewport.series.blocks?.find(isCut));
  const { ortho, orthoVps = [] } = app;
  // Read after the await, because the mode may not have opened or may show another series. Equal
  // lengths also let the loop pair viewports and saved planes by position.
  if (!ortho || orthoVps.length !== planes.length || orthoVps[0]!.series?.uid !== series) return;
  app.orthoCenter = centre;
  for (const [place, view] of orthoVps.entries()) {
    const { turned, view: saved } = planes[place]!;
    const normal = normalOf(view.image!);
    view.obl = turned;
    // A turned plane is stacked anew through the saved crossing, each time in fresh memory. An
    // unturned one keeps its stack and only moves to the slice through that crossing.
    if (turned) showTurned(view, centre, (count) => new Float32Array(count));
    else if (view.stack && normal) view.index = sliceThrough(view.stack, normal, centre);
    Object.assign(view.view, knownView(view.view, saved));
  }
  drawAll();
}
