/** Presses of the left button while the curved reformat is on. */
import { use } from '../../kit/registry.ts';
import { following } from '../../viewer/mouse/claimants/orthoPlanes.ts';
import type { Claim, Press } from '../../viewer/mouse/press.ts';
import { cprLevelAt } from './levels.ts';
import { cprMouse, setPoints } from './points.ts';
import { Cpr, curvedStackOf, isPlaneView } from './state.ts';

function vesselContour({ viewport, event, point, transform }: Press): Claim {
  const vessels = use('Vessels');
  // Without the vessel analysis, or where no edit can start at this place, the press is left
  // unclaimed.
  if (!vessels?.on || !vessels.editStart(viewport, event, point, transform)) return null;
  return { ...following((to) => vessels.editMove(viewport, to)), release: () => vessels.editEnd() };
}

function sectionLevel({ viewport, point }: Press): Claim {
  // Only the press itself passes true, so a waiting pick is answered once; the drag that follows
  // can move the level but picks nothing.
  cprLevelAt(viewport, point, true);
  return following((to) => cprLevelAt(viewport, to, false));
}

function curvePoint(press: Press): Claim {
  const { viewport } = press;
  const index = cprMouse(press);
  // No point is left to drag, yet the press counts as used.
  if (index === null) return 'done';
  return following((to) => {
    const place = viewport.worldAt(viewport.image, to);
    // A shaking hand moves no point, and one may have been removed by a key meanwhile.
    if (place && press.moved && index < Cpr.pts.length) setPoints(Cpr.pts.with(index, place));
  });
}

export function claimCurve(press: Press): Claim {
  const { viewport, tool } = press;
  // Asked before the mode and the tool, so a contour can be edited with whichever tool the left
  // button holds. While the mode is off this field is null and matches no viewport.
  if (viewport === Cpr.sec) return vesselContour(press);
  if (!Cpr.on || tool !== 'cpr') return null;
  if (curvedStackOf(viewport)) return sectionLevel(press);
  return isPlaneView(viewport) ? curvePoint(press) : null;
}
