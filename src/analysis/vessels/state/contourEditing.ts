/** The mouse on the cross-section: dragging the contour corrects it, dragging its centre moves the line. */

import { hasPatientPlane } from '../../../base/geometry/imagePlane.ts';
import { distance } from '../../../base/geometry/vectors.ts';
import { toScreen } from '../../../base/geometry/viewTransform.ts';
import type { ImagePoint, PatientPoint } from '../../../base/records/points.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { cprLevelMoved } from '../../../reformat/curved/levels.ts';
import { cprProject } from '../../../reformat/curved/projection.ts';
import { Cpr } from '../../../reformat/curved/state.ts';
import { app } from '../../../viewer/display/app.ts';
import type { Viewport } from '../../../viewer/display/viewport.ts';
import { BY_ID } from '../../../viewer/measurements/shapes/tools.ts';
import { ContourStroke } from '../core/contour.ts';
import { frameOf } from '../core/line.ts';
import { recentred } from '../core/lineEdits.ts';
import { outlineLumen } from '../core/outlineLumen.ts';
import { finishedVessel } from './outlining.ts';
import { changeLine } from './planeClicks.ts';
import { current, onCt, shownLumen, state } from './state.ts';
import { measureAgain, pickOuterEdge } from './tools.ts';
import { rememberStroke, rememberVessels } from './undo.ts';

/** Viewport pixels. */
const CENTRE_REACH = 6;
const CONTOUR_REACH = 9;
const LEAST_SHIFT_MM = 0.1;

/**
 * Chosen at the press and kept until the release: a stroke on the contour, or the centre's old and
 * new place. While it is null, moves and the release change nothing.
 */
let drag: ContourStroke | { from: PatientPoint; to: PatientPoint } | null = null;

/** True when vessel mode takes the press. */
export function editStart(viewport: Viewport, _event: MouseEvent, point: ImagePoint): boolean {
  drag = null;
  // A ruler is put on the very wall that the contour follows.
  if (viewport !== Cpr.sec || (app.tools.left !== 'cpr' && BY_ID.has(app.tools.left))) return false;
  const { image } = viewport;
  const place = viewport.worldAt(image, point);
  if (!place || !hasPatientPlane(image)) return false;
  const transform = viewport.transform(image);
  const vessel = finishedVessel();
  // The waiting wall tool takes the press as a click: `drag` stays null, yet the press counts as
  // taken.
  if (vessel && state.pending?.kind === 'wall') {
    pickOuterEdge(vessel, place);
    return true;
  }
  const lumen = shownLumen();
  if (!lumen) return false;
  const [x, y] = toScreen(transform, point);
  // Measured on the screen, so the reach is the same at any zoom.
  const away = (to: PatientPoint) => {
    const { s } = cprProject(image, transform, to);
    return Math.hypot(s[0] - x, s[1] - y);
  };
  const toContour = Math.min(...lumen.contour.map(away));
  // The centre wins only within 6 pixels and when nearer than every contour point. In a lumen
  // shown so small that the centre is 4 pixels away and the contour 3, the press takes the
  // contour.
  if (away(lumen.centre) < Math.min(CENTRE_REACH, toContour)) drag = { from: lumen.centre, to: lumen.centre };
  else if (toContour < CONTOUR_REACH) drag = new ContourStroke(lumen, place);
  return !!drag;
}

export function editMove(viewport: Viewport, point: ImagePoint): void {
  const place = viewport.worldAt(viewport.image, point);
  if (!drag || !place) return;
  // The centre's target is only noted, and the line changes on release. A stroke bends its contour
  // at once, but only while its own lumen is still the one shown.
  if (!(drag instanceof ContourStroke)) {
    drag.to = place;
    showStatus('Отпустите: осевая линия пройдёт здесь');
  } else if (drag.lumen === shownLumen() && drag.moveTo(place)) {
    viewport.draw();
    cprLevelMoved();
  }
}

export function editEnd(): void {
  const ended = drag;
  drag = null;
  if (!ended || !state.on) return;
  if (!(ended instanceof ContourStroke)) {
    // Under 0.1 mm the press was a mere click, and the line stays as it is.
    if (distance(ended.from, ended.to) < LEAST_SHIFT_MM || !Cpr.pts.length) return;
    changeLine(recentred(Cpr.pts, ended.from, ended.to), 'Осевая линия сдвинута на этом уровне');
  } else if (ended.moved && current().Q.includes(ended.lumen)) {
    // Reached only while `Q` still holds this very object: a section outlined anew during the drag
    // has another lumen, and the stroke on the old one is dropped.
    rememberStroke(ended);
    measureAgain();
    showStatus('Контур поправлен только на этом сечении');
  }
}

/** Gives every corrected section its automatic contour back. */
export function autoAgain(): void {
  // Finishing the outlines first also applies corrections that were still waiting to be read back,
  // so they are found below.
  const vessel = finishedVessel();
  if (!vessel) return;
  const { Q, line, volume } = vessel;
  const edited = [...Q.keys()].filter((s) => Q[s]?.edited);
  // Must come before the loop, which replaces the sections in `Q` itself.
  if (edited.length) rememberVessels();
  // The old lumen's level is read before its place is overwritten, so the new outline is made at
  // the same one.
  for (const s of edited) Q[s] = outlineLumen(volume, frameOf(line, s), onCt(), Q[s]!.level);
  if (edited.length) measureAgain();
  showStatus(edited.length ? `Контур программы возвращён на ${edited.length} сеч.` : 'Поправленных сечений нет');
}
