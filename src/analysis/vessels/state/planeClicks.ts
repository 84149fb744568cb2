/** Clicks in the three planes that add to a line: a branch, a bridge through an occlusion, an extension. */

import { distance } from '../../../base/geometry/vectors.ts';
import type { PatientPoint } from '../../../base/records/points.ts';
import { askConfirmation } from '../../../kit/dialogs/confirm.ts';
import { showHint, showStatus } from '../../../kit/status/status.ts';
import { setPoints } from '../../../reformat/curved/points.ts';
import { Cpr, thisSession } from '../../../reformat/curved/state.ts';
import { cprVessel } from '../../../reformat/curved/trace.ts';
import { app } from '../../../viewer/display/app.ts';
import { seriesVolume } from '../../../viewer/display/pixels/seriesVolume.ts';
import { refreshUi } from '../../../viewer/display/redraw.ts';
import { runReported } from '../../../viewer/launcher/programs.ts';
import { sampler } from '../../../volumes/sampling.ts';
import { vesselPath } from '../../../volumes/vessels/vesselPath.ts';
import { isOutlined, leastBy, num } from '../core/line.ts';
import { emptyPart, extended, nearerEnd, nearestIndex, POINT_EVERY_MM, straightPath } from '../core/lineEdits.ts';
import { saveSoon } from './saving.ts';
import { current, type NextClick, onCt, state, vesselEvents } from './state.ts';

/** Clicks reach vessel mode only through the curve's tool, which a ruler may have replaced on the left button. */
export function takeLeftButton(): void {
  app.tools.left = 'cpr';
  refreshUi();
}

export function setNextClick(next: NextClick | null): void {
  state.nextClick = next;
  vesselEvents.emit('vessels');
}

export function awaitPlaneClick(next: NextClick, prompt: string): void {
  setNextClick(next);
  takeLeftButton();
  showHint(prompt, () => state.nextClick === next);
}

export function toggleBridge(): void {
  if (state.nextClick?.kind === 'bridge') setNextClick(null);
  else awaitPlaneClick({ kind: 'bridge' }, 'Через окклюзию: щёлкните там, где сосуд появляется снова');
}

export function changeLine(points: PatientPoint[], told: string): void {
  setPoints(points);
  saveSoon();
  showStatus(told);
}

/** Follows the lumen between two points and hands the path on, unless the line has changed meanwhile. */
function alongLumen(from: PatientPoint, to: PatientPoint, notFound: string, take: (path: PatientPoint[]) => void) {
  const [stillOn, vessel, { pts }] = [thisSession(), current(), Cpr];
  void runReported(async () => {
    const volume = await seriesVolume(Cpr.series!, stillOn);
    if (!volume || !stillOn() || current() !== vessel || Cpr.pts !== pts) return;
    const path = vesselPath(volume, from, to, POINT_EVERY_MM, onCt());
    if (path && path.length > 1) take(path);
    else showStatus(notFound);
  });
}

function branch(base: readonly PatientPoint[], to: PatientPoint): void {
  alongLumen(base[nearestIndex(base, to)]!, to, 'Ветвь не найдена: щёлкните ближе к сосуду', (path) =>
    changeLine(path, 'Ветвь проведена от линии'),
  );
}

/** Beyond an occlusion, collaterals fill a vessel with this part of its contrast at least. */
const REFILLED = 0.4;

/** At least half as bright as the vessel is at that end of its line, or at the click where it is dimmer, and no calcium. */
function contrastBetween(end: PatientPoint, click: PatientPoint): (point: PatientPoint) => boolean {
  const lumen = leastBy(current().Q.filter(isOutlined), ({ centre }) => distance(centre, end));
  const volume = Cpr.series?.volume;
  if (!lumen || !volume) return () => false;
  const valueAt = sampler(volume);
  const { tissue, half, calc } = lumen;
  const refilled = valueAt(click) - tissue;
  const least = refilled > REFILLED * (lumen.lumen - tissue) ? Math.min(half, tissue + refilled / 2) : half;
  return (point) => valueAt(point) >= least && !(valueAt(point) > calc);
}

function bridge(to: PatientPoint): void {
  const end = nearerEnd(Cpr.pts, to);
  const empty = emptyPart(end, to, contrastBetween(end, to));
  if (!empty) {
    extend(to);
    return;
  }
  Cpr.bridges = [...Cpr.bridges, empty];
  changeLine(
    extended(Cpr.pts, end, straightPath(end, to)),
    `Участок через окклюзию: ${num(distance(...empty) / 10)} см, на нём просвет не считается. Щёлкните с Shift дальше по сосуду, чтобы продолжить линию`,
  );
}

function extend(to: PatientPoint): void {
  const end = nearerEnd(Cpr.pts, to);
  alongLumen(end, to, 'Продлить не удалось: щёлкните ближе к сосуду', (path) =>
    changeLine(extended(Cpr.pts, end, path.slice(1)), 'Осевая линия продлена'),
  );
}

const TRACE_ANEW = 'Провести линию заново от этой точки? Прежняя линия, измерения и правки контуров на ней пропадут.';

function holdsWork(): boolean {
  const { measures, readBack, Q, checked } = current();
  return (
    checked || Cpr.bridges.length > 0 || measures.length > 0 || !!readBack?.length || Q.some((lumen) => lumen?.edited)
  );
}

/** The click may have been meant only to make the viewport active. */
async function traceAnew(point: PatientPoint): Promise<void> {
  const [stillOn, vessel] = [thisSession(), current()];
  if (!(await askConfirmation(TRACE_ANEW, 'Начать заново')) || !stillOn() || current() !== vessel) return;
  setPoints([point]);
  await cprVessel();
}

/** False leaves the click to the curved reformat, which inserts a point or traces the vessel anew. */
export function planeClick(point: PatientPoint, event: MouseEvent): boolean {
  if (event.ctrlKey || event.metaKey) return false;
  const next = state.nextClick;
  const drawn = Cpr.pts.length > 0;
  if (next && (next.kind !== 'bridge' || drawn)) setNextClick(null);
  if (next?.kind === 'branch') branch(next.from, point);
  else if (next?.kind === 'bridge' && drawn) bridge(point);
  else if (event.shiftKey && drawn) extend(point);
  else if (holdsWork()) void runReported(() => traceAnew(point));
  else return false;
  return true;
}
