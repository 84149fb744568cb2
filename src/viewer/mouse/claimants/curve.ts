/** The curved reformat: its points, the place of the cut across it, and the vessel on that cut. */

import { use } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import type { Claim, Press } from '../press.ts';
import { following } from './orthoPlanes.ts';

export function vesselContour({ viewport, event, point, transform }: Press): Claim {
  const vessels = use('Vessels');
  const cpr = use('Cpr');
  if (!cpr?.on || cpr.sec !== viewport || !vessels?.on) return null;
  if (!vessels.editStart(viewport, event, point, transform)) return null;
  return { ...following((to) => vessels.editMove(viewport, to)), release: () => vessels.editEnd() };
}

export function curvePoints({ viewport, event, tool, point, transform }: Press): Claim {
  const cpr = use('Cpr');
  if (!cpr?.on || tool !== 'cpr') return null;
  const { orientation, series } = viewport;
  if (orientation === 'curved') {
    if (viewport !== cpr.vp && viewport !== cpr.vp2) return null;
    use('cprLevelAt')?.(viewport, point, true);
    return following((to) => use('cprLevelAt')?.(viewport, to, false));
  }
  if (series !== cpr.series || orientation === 'section') return null;
  const grabbed = use('cprMouse')?.(viewport, event, point, transform);
  if (!grabbed) return null;
  return following((to) => {
    const place = viewport.worldAt(viewport.image, to);
    if (!place) return;
    cpr.pts[grabbed.ci] = place;
    use('cprRebuild')?.();
  });
}

const DOUBLE_CLICK_MS = 450;

/** The first press of a double click has added a point that nobody wanted. */
export function takeBackCurvePoint(): void {
  const cpr = use('Cpr');
  const last = cpr?.added?.at(-1);
  if (!cpr?.on || app.tools.left !== 'cpr' || !last) return;
  if (Date.now() - last.t < DOUBLE_CLICK_MS) cpr.pts = cpr.pts.filter((point) => point !== last.w);
  cpr.added = [];
  use('cprRebuild')?.();
}

/** The artery that the perfusion maps are computed from. */
export function perfusionArtery({ viewport, point }: Press): Claim {
  const perfusion = use('Perf');
  return perfusion?.picking && perfusion.pick(viewport, point) ? 'done' : null;
}
