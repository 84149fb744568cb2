/** Builds the straightened images and the cross-section anew from the curve's points. */
import type { SeriesRecord } from '../../base/records/series.ts';
import type { Volume } from '../../base/records/volumes.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../../viewer/display/app.ts';
import { drawAll, refreshUi } from '../../viewer/display/redraw.ts';
import { type BuiltStack, type Reformat, withSlab } from '../../viewer/display/viewport/buildStack.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { numberedMeasures } from '../../viewer/measurements/lists/viewportLists.ts';
import { curvedStack } from '../../volumes/curvedStack.ts';
import { sectionStack } from '../../volumes/sectionStack.ts';
import { carryBrightness } from '../mpr/carryBrightness.ts';
import { cprLayout } from './curveLayout.ts';
import { Cpr, curvedStackOf, planeViews, resultViews, sectionStackOf, thisSession } from './state.ts';

/** A cross-section at every so many samples of the curve, reaching so many millimetres to each side: the lumen may run at the edge of an aneurysm of 100 mm. */
const SECTION_EVERY = 2;
const SECTION_HALF = { plain: 40, vessel: 100 };

/** The depth and the place along the curve stay while the curve is edited, so that the picture does not jump. */
export async function curvedStacks(
  viewport: Viewport,
  { orientation, slab }: Reformat,
  volumeOf: () => Promise<Volume | null>,
): Promise<BuiltStack | null> {
  const volume = await volumeOf();
  // After the wait: a mode that has stopped meanwhile has taken these away.
  const { cpr, sec, index } = viewport;
  if (volume && cpr && orientation === 'curved') {
    const stack = curvedStack(volume, cpr.pts, cpr.n, cpr.along, cpr.turn);
    const sameDepths = curvedStackOf(viewport)?.count === stack.count;
    return { stack: withSlab(stack, slab), index: sameDepths ? index : stack.center };
  }
  // A cross-section is always thin, and its header must not call it a slab.
  if (!volume || !sec || orientation !== 'section' || slab.mode !== 'none') return null;
  const stack = sectionStack(volume, sec, SECTION_EVERY, SECTION_HALF[Cpr.vessel ? 'vessel' : 'plain']);
  const lastBefore = (sectionStackOf(viewport)?.count ?? 1) - 1;
  return { stack, index: Math.round((lastBefore ? index / lastBefore : 0.5) * (stack.count - 1)) };
}

function show(viewport: Viewport, series: SeriesRecord, orientation: 'curved' | 'section'): Promise<boolean> {
  if (viewport.series !== series) {
    const brighten = carryBrightness(app.active?.series === series ? app.active : planeViews()[0]);
    viewport.setSeries(series);
    brighten(viewport);
  }
  // The doctor's zoom and pan stay while the curve is edited.
  return viewport.orientation === orientation ? viewport.updateStack() : viewport.setOrientation(orientation);
}

/** Measurements belong to the curve that they were made on. */
const areMeasured = () => resultViews().some((viewport) => viewport.stack?.curve && numberedMeasures(viewport).length);

async function showResults(series: SeriesRecord): Promise<void> {
  const { vp, vp2, sec, angle } = Cpr;
  // A turn is taken back by the wheel, and another vessel by its button.
  const wereMeasured = !Cpr.vessel && vp!.cprAngle === angle && areMeasured();
  const points = [...Cpr.pts];
  const stillOn = thisSession();
  for (const [viewport, turn] of [
    [vp!, angle],
    [vp2!, angle + 90],
  ] as const) {
    viewport.cpr = cprLayout(points, turn);
    viewport.cprAngle = turn;
    await show(viewport, series, 'curved');
    if (!stillOn()) return;
  }
  sec!.sec = curvedStackOf(vp);
  if (sec!.sec) await show(sec!, series, 'section');
  if (wereMeasured && stillOn() && !areMeasured()) showStatus('Кривая изменена: измерения остались на прежней');
}

async function clearResults(): Promise<void> {
  for (const viewport of resultViews()) {
    viewport.sec = null;
    if (viewport.series) viewport.clear();
  }
}

let running: Promise<void> | null = null;
let again = false;

async function rebuildWhileAsked(): Promise<void> {
  try {
    do {
      again = false;
      await (Cpr.pts.length < 2 ? clearResults() : showResults(Cpr.series!));
      drawAll();
      refreshUi();
    } while (again && Cpr.on);
  } finally {
    running = null;
  }
}

/** However many calls come during a rebuild, one more follows it. Resolves when the results show the latest points. */
export async function cprRebuild(): Promise<void> {
  if (running) again = true;
  else if (Cpr.on) running = rebuildWhileAsked();
  await running;
}
