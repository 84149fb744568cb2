/** The curve over the three planes, and the surface that the straightened image shows. */
import { hasPatientPlane } from '../../base/geometry/imagePlane.ts';
import type { PatientPoint, ViewportPoint } from '../../base/records/points.ts';
import { use } from '../../kit/registry.ts';
import type { Layer } from '../../viewer/display/frame/layers.ts';
import { cprLevelDraw } from './drawLevel.ts';
import { cprPlane, cprProject, isInSlice, type ProjectedPoint } from './projection.ts';
import { Cpr, curvedStackOf, isPlaneView } from './state.ts';
import { between, COLOURS, fillDot, strokeLines, strokeRing } from './strokes.ts';

type Context = CanvasRenderingContext2D;
type Path = readonly ProjectedPoint[];

const onScreen = (path: Path) => path.map(({ s }) => s);
/**
 * Pairs each point with the one after it; a path of one point or none gives no segments.
 */
const segmentsOf = (path: Path) => path.slice(1).map((point, i) => [path[i]!, point] as const);

/** The part of a segment that lies within the slice. */
function withinSlice(a: ProjectedPoint, b: ProjectedPoint): ViewportPoint[] {
  // Finds the fractions of the segment at which its depth meets the slice's two faces, then clips
  // them to 0 and 1. With a half of 1 and depths from -3 to 5 the rise is 8 and the faces lie at
  // 0.25 and 0.5, so just that quarter is kept.
  const rise = b.depth - a.depth;
  // A segment parallel to the plane would divide by zero; it is either wholly inside or wholly
  // outside.
  if (!rise) return isInSlice(a) ? [a.s, b.s] : [];
  const faces = [(-a.half - a.depth) / rise, (a.half - a.depth) / rise];
  const [from, to] = [Math.max(0, Math.min(...faces)), Math.min(1, Math.max(...faces))];
  // Outside the slice the range turns round: depths from 2 to 5 with a half of 1 give 0 and -0.33,
  // and nothing is drawn.
  return from < to ? [between(a.s, b.s, from), between(a.s, b.s, to)] : [];
}

/** Solid only where the path runs through the shown slice; the rest of it, if asked for, faint and dashed. */
function drawAngioPath(context: Context, path: Path, showProjection: boolean, colour: string): void {
  if (showProjection) strokeLines(context, { colour, width: 1, dash: [3, 4], opacity: 0.36 }, [onScreen(path)]);
  const inSlice = segmentsOf(path).map(([a, b]) => withinSlice(a, b));
  strokeLines(context, { colour, width: 1, opacity: 0.96 }, inSlice);
}

function drawPlain(context: Context, points: Path, surface: Path): void {
  // The colour may change from one segment to the next, so each is stroked by itself. The curve
  // and its dots come afterwards and lie on top.
  for (const segment of segmentsOf(surface)) {
    const colour = segment.some(({ near }) => near) ? COLOURS.level : COLOURS.levelFar;
    strokeLines(context, { colour, width: 1.5 }, [onScreen(segment)]);
  }
  strokeLines(context, { colour: COLOURS.curve, width: 1.5 }, [onScreen(points)]);
  for (const { s, near } of points) fillDot(context, near ? COLOURS.curve : COLOURS.curveFar, s, near ? 4 : 2.5);
}

export const cprDraw: Layer = (viewport, context, image, transform) => {
  if (!Cpr.on) return;
  // These two run before the check for a plane, because they also mark the straightened images.
  cprLevelDraw(viewport, context, image, transform);
  use('Vessels')?.draw(viewport, context, image, transform);
  if (!isPlaneView(viewport) || !hasPatientPlane(image) || !Cpr.pts.length) return;

  const project = (path: readonly PatientPoint[]) => path.map((point) => cprProject(image, transform, point));
  const points = project(Cpr.pts);
  const result = curvedStackOf(Cpr.vp);
  // At the centre depth the surface runs through the curve itself, so it is drawn only once the
  // image has been scrolled away from there.
  const surface = result && Cpr.vp!.index !== result.center ? project(result.surfaceAt(Cpr.vp!.index)) : [];
  if (!Cpr.vessel) {
    drawPlain(context, points, surface);
    return;
  }
  // Seen from above, a vessel's whole course would only be a tangle around its lumen.
  const showProjection = cprPlane(viewport, image) !== 'axial';
  // Until there is a result, straight lines between the placed points stand in for the course.
  drawAngioPath(context, result ? project(result.C) : points, showProjection, COLOURS.vessel);
  drawAngioPath(context, surface, showProjection, COLOURS.vesselSurface);
  for (const { s } of points.filter(isInSlice)) strokeRing(context, { colour: COLOURS.vessel, width: 1 }, s, 2.4);
};
