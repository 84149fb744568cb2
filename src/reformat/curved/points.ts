/** Placing, grabbing and removing the curve's points. */
import { hasPatientPlane } from '../../base/geometry/imagePlane.ts';
import type { PatientPoint } from '../../base/records/points.ts';
import { use } from '../../kit/registry.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../../viewer/display/app.ts';
import { runReported } from '../../viewer/launcher/programs.ts';
import { segDist } from '../../viewer/measurements/shapes/hitTest.ts';
import type { Press } from '../../viewer/mouse/press.ts';
import { cprProject, type ProjectedPoint } from './projection.ts';
import { cprRebuild } from './rebuild.ts';
import { Cpr } from './state.ts';
import { cprVessel } from './trace.ts';

/** Viewport pixels. */
const GRAB_REACH = 9;
const ADDED_KEPT_MS = 1000;
const DOUBLE_CLICK_MS = 450;

export function setPoints(points: PatientPoint[]): void {
  Cpr.pts = points;
  void cprRebuild();
}

/** The place in the curve of a new point that goes into the segment nearest on the screen. */
function placeInNearestSegment(shown: readonly ProjectedPoint[], x: number, y: number): number {
  const distances = shown.slice(1).map(({ s }, i) => segDist(x, y, shown[i]!.s, s));
  return distances.indexOf(Math.min(...distances)) + 1;
}

/** A press of the curve tool in a plane. Gives the index of the point that a drag then moves. */
export function cprMouse({ viewport, image, transform, event, point, x, y }: Press): number | null {
  const w = viewport.worldAt(image, point);
  if (!w || !hasPatientPlane(image)) return null;
  const shown = Cpr.pts.map((one) => cprProject(image, transform, one));
  const grabbed = shown.findIndex(({ s, near }) => near && Math.hypot(s[0] - x, s[1] - y) <= GRAB_REACH);
  if (grabbed >= 0) return grabbed;
  if (Cpr.vessel && use('Vessels')?.planeClick(w, event)) return null;

  const inserts = event.metaKey || event.ctrlKey;
  if (Cpr.vessel ? !event.shiftKey && !inserts : event.shiftKey) {
    setPoints([w]);
    void runReported(cprVessel);
    return null;
  }
  if (inserts && shown.length > 1) {
    const place = placeInNearestSegment(shown, x, y);
    setPoints(Cpr.pts.toSpliced(place, 0, w));
    return place;
  }
  const now = Date.now();
  Cpr.added = [...Cpr.added.filter(({ t }) => now - t < ADDED_KEPT_MS), { w, t: now }];
  setPoints([...Cpr.pts, w]);
  return Cpr.pts.length - 1;
}

/** The first press of a double click has added a point that nobody wanted. */
export function takeBackCurvePoint(): void {
  const last = Cpr.added.at(-1);
  if (!Cpr.on || app.tools.left !== 'cpr' || !last) return;
  Cpr.added = [];
  if (Date.now() - last.t < DOUBLE_CLICK_MS) setPoints(Cpr.pts.filter((point) => point !== last.w));
}

/** False when the key is meant for something else: a selected measurement goes first. */
export function removeLastCurvePoint(): boolean {
  if (!Cpr.pts.length || app.selected) return false;
  setPoints(Cpr.pts.slice(0, -1));
  return true;
}

export function removeAllPoints(): void {
  app.tools.left = 'cpr';
  setPoints([]);
  showStatus('Точки удалены — ставьте новые');
}
