/** The one way by which a finished measurement joins a viewport's list. */

import type { DrawnMeasurement, Measurement } from '../../base/records/measurements.ts';
import { pref } from '../../kit/preferences/preferences.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../display/app.ts';
import { viewerEvents } from '../display/events.ts';
import { homeTool } from '../display/mouseSchemes.ts';
import { studyOf } from '../display/openStudies.ts';
import { refreshUi } from '../display/redraw.ts';
import type { Viewport } from '../display/viewport.ts';
import { measuresChanged } from './changed.ts';
import { updateDerived } from './derived.ts';
import type { Draft } from './draft.ts';
import { findIn, imagesUnder } from './lists/heldImages.ts';
import { oblKey } from './lists/listKeys.ts';
import { measureKeyOf } from './lists/viewportLists.ts';
import { shapePts } from './shapes/millimetres.ts';
import { isClosed, kindOf, PALETTE } from './shapes/tools.ts';
import { ellCommit } from './spatial/ellipsoids.ts';
import { g3Freeze } from './spatial/grownRegions.ts';
import { nextSize, volumeSets, volumeText } from './volumes.ts';

/** Completes a finished measurement, stores it and selects it. */
export function commit(viewport: Viewport, mark: Draft | DrawnMeasurement): void {
  const { series, image } = viewport;
  if (!series) return;
  // The function ends here for this type: no colour, list entry, selection or event comes from the
  // code below, so whatever of these it needs is up to `ellCommit`.
  if (mark.type === 'ell3d') {
    ellCommit(viewport, mark);
    return;
  }
  // The object passed in is itself changed and stored, not a copy, so a caller that goes on using
  // its own must hand over a clone, as pasting does.
  const measurement = complete(viewport, mark);
  const others = (app.measures.get(measureKeyOf(viewport)) ?? []).filter(
    // A second symmetry axis takes the place of the first.
    ({ type }) => type !== 'mirror' || measurement.type !== 'mirror',
  );
  const colour = measurement.color ?? colourFor(measurement, others);
  if (colour) measurement.color = colour;
  app.measures.set(measureKeyOf(viewport), [...others, measurement]);
  // Cleared before `measuresChanged` redraws, or the same shape would be drawn twice, as stored
  // and as draft.
  viewport.draft = null;
  app.selected = measurement.type === 'draw' ? null : measurement;
  returnTool(measurement);

  if (image) viewerEvents.emit('measurementAdded', viewport, measurement);
  if (measurement.type === 'diam') tellVolume(viewport, measurement.vol);
  measuresChanged();
}

/** Adds what the measurement keeps of the view that it was made in. */
function complete(viewport: Viewport, mark: Draft | DrawnMeasurement): DrawnMeasurement {
  const { series, image, orientation } = viewport;
  if ('_stack' in mark) delete mark._stack;
  const measurement = mark as DrawnMeasurement;
  // `holdMeasures` reads this number later to look up the images in the phase that the region was
  // drawn on.
  if (isClosed(measurement) && orientation === 'native' && series?.phases)
    measurement.dcePhase = series.phaseIndex ?? series.phases.indexOf(series);
  const study = studyOf(series);
  if (measurement.type === 'diam' && study) Object.assign(measurement, nextSize(study));
  const plane = oblKey(viewport);
  if (plane) measurement.obl = plane;
  if (image && (measurement.type === 'perp' || measurement.type === 'axis'))
    measurement.pts = shapePts(image, measurement);
  if (measurement.type === 'grow3d') g3Freeze(viewport, measurement);
  // Must precede `imagesUnder`, because for `rvlv` it sets `sl`, whose slices are named too: on a
  // native view, slice 12 with `sl` [12, 15] gives the names of images 12, 12 and 15.
  updateDerived(viewport, measurement, image);
  if (series) measurement.images = imagesUnder({ series, orientation, slab: viewport.slab }, measurement);
  // A list that a perfusion map shares counts the slices of its source.
  const shared = app.roiShare !== false && series?.perfSource?.phases;
  // Comes after the naming, which looks images up by the map's own numbers. If the map's slice 3
  // bears the name of the source's image 12, `slice` becomes 12; when no phase holds all the
  // names, it stays 3.
  if (shared && measurement.images)
    measurement.slice = findIn(shared, measurement.images)?.slices[0] ?? measurement.slice;
  return measurement;
}

function colourFor({ type }: DrawnMeasurement, others: readonly Measurement[]): string | undefined {
  const { colour } = kindOf(type);
  // A null colour in the tool's description means that none is stored; undefined means that the
  // palette decides. With three coloured others the fourth entry is taken, starting over when the
  // palette runs out.
  if (colour !== undefined) return colour ?? undefined;
  const coloured = others.filter((one) => one.type !== 'mirror' && one.type !== 'vert' && one.color);
  return PALETTE[coloured.length % PALETTE.length];
}

/** By the doctor's choice a measuring tool is taken up for one measurement only. */
function returnTool({ type, ...measurement }: DrawnMeasurement): void {
  // A pencil outline marked `auto` counts as the work of the `grow` tool. If the left button holds
  // another tool, as it may when pasting, that one is kept.
  const own = type === 'pencil' && 'auto' in measurement && measurement.auto ? 'grow' : type;
  if (app.liver || pref('osr_tool_after') !== 'wl' || kindOf(type).toolStays || app.tools.left !== own) return;
  app.tools.left = homeTool();
  refreshUi();
}

/** Says what a size line's volume has come to. */
export function tellVolume({ series }: Viewport, vol: number): void {
  const study = studyOf(series);
  const set = study && volumeSets(study).find(([id]) => id === vol);
  if (set) showStatus(volumeText(set));
}
