/** Lets the curve follow a vessel: through the doctor's points, or from a single one in both directions. */
import type { PatientPoint } from '../../base/records/points.ts';
import type { Volume } from '../../base/records/volumes.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { showStatus } from '../../kit/status/status.ts';
import { fixed } from '../../kit/wording/numbers.ts';
import { seriesVolume } from '../../viewer/display/pixels/seriesVolume.ts';
import { vesselPath } from '../../volumes/vessels/vesselPath.ts';
import { vesselTrack } from '../../volumes/vessels/vesselTrack.ts';
import { cprRebuild } from './rebuild.ts';
import { Cpr, curvedStackOf, thisSession } from './state.ts';

const POINT_EVERY_MM = 4;

/**
 * The key `problem` tells the two outcomes apart, and its text is shown as the status. `widens`
 * comes only from a trace that began at a single point.
 */
type Traced = { path: PatientPoint[]; widens?: boolean } | { problem: string };

/**
 * The callback merely raises a flag, which is read once `vesselTrack` has returned. A path of one
 * point counts as no vessel, since it makes no line.
 */
function traceFrom(volume: Volume, point: PatientPoint, ct: boolean): Traced {
  let widens = false;
  const path = vesselTrack(volume, point, POINT_EVERY_MM, ct, () => {
    widens = true;
  });
  if (path && path.length > 1) return { path, widens };
  return { problem: 'Здесь сосуд не найден: поставьте точку на яркий просвет сосуда' };
}

/**
 * Joins the points pair by pair, in their order. One failed pair discards the whole trace, so the
 * curve is never half replaced. Segments of 5 and 4 points give 8, because the shared point is
 * kept once. `i` is also the number, counted from 1, of the pair's first point: at `i` = 1 the
 * message names points 1 and 2.
 */
function traceThrough(volume: Volume, points: readonly PatientPoint[], ct: boolean): Traced {
  const path: PatientPoint[] = [];
  for (let i = 1; i < points.length; i++) {
    const segment = vesselPath(volume, points[i - 1]!, points[i]!, POINT_EVERY_MM, ct);
    if (!segment) return { problem: `Между точками ${i} и ${i + 1} сосуд не найден: поставьте точку ближе к нему` };
    // A segment begins where the one before it ends.
    path.push(...segment.slice(path.length ? 1 : 0));
  }
  return { path };
}

async function replacePoints(volume: Volume, stillOn: () => boolean): Promise<void> {
  const { pts } = Cpr;
  // Asked again although `cprVessel` has just asked: the mode may have stopped, or lost its
  // points, before this task began.
  if (!stillOn() || !pts.length) return;
  const ct = volume.slices[0]!.modality === 'CT';
  const began = performance.now();
  const traced = pts.length === 1 ? traceFrom(volume, pts[0]!, ct) : traceThrough(volume, pts, ct);
  // Taken before the rebuild, so the time shown is that of the tracing alone.
  const ms = Math.round(performance.now() - began);
  if ('problem' in traced) {
    showStatus(traced.problem);
    return;
  }
  Cpr.pts = traced.path;
  await cprRebuild();
  // The rebuild is a wait too, and a run that has ended must not show its status over the next
  // one.
  if (!stillOn()) return;
  if (traced.widens) {
    showStatus('Линия остановилась перед резким расширением сосуда. Если нужно и оно, продлите линию');
    return;
  }
  // Read after the rebuild, from the stack of the new curve. Without a curved stack in the
  // viewport the length shown is 0.
  const cm = fixed((curvedStackOf(Cpr.vp)?.length ?? 0) / 10, 1);
  showStatus(
    `Кривая проведена по сосуду: ${cm} см, ${traced.path.length} точек (${ms} мс). Проверьте её в трёх окнах; точку можно сдвинуть`,
  );
}

/** The points stay as they are when no vessel is found. */
export async function cprVessel(): Promise<void> {
  // Taken before the first wait. Taken later, it could belong to a newer run and would approve a
  // result meant for the old one.
  const stillOn = thisSession();
  const volume = Cpr.series && Cpr.pts.length ? await seriesVolume(Cpr.series, stillOn) : null;
  if (!volume || !stillOn()) return;
  showStatus('Ищу путь по сосуду…');
  await Progress.run('vessel-path', 'Поиск пути по сосуду', () => replacePoints(volume, stillOn));
}
