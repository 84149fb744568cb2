/** The arc that marks the angle where the two lines of a Cobb measurement cross. */
import type { ViewportPoint } from '../../../../base/records/points.ts';
import { drawLine } from './strokes.ts';

type Step = [x: number, y: number];
type Size = [width: number, height: number];

export interface CobbSector {
  centre: ViewportPoint;
  radius: number;
  /** Angle of the first ray, and from there to the second the short way. */
  start: number;
  sweep: number;
  bisector: Step;
  /** Where the line to the value begins. */
  mark: ViewportPoint;
  /** Where the value stands. */
  anchor: ViewportPoint;
  /** Ends of drawn lines that stop short of the crossing. */
  extensions: ViewportPoint[];
}

/** Lines within about 0.6° count as parallel. */
const PARALLEL = 0.01;
const EDGE = 6;
const RADIUS = { least: 8, most: 24 };
/** So far a line may be carried on to the crossing. */
const GAP = 34;
const LABEL_AWAY = 12;
const DASH = [3, 3];

const step = (from: ViewportPoint, to: ViewportPoint): Step => [to[0] - from[0], to[1] - from[1]];
const dot = (a: Step, b: Step) => a[0] * b[0] + a[1] * b[1];
const cross = (a: Step, b: Step) => a[0] * b[1] - a[1] * b[0];
const unit = ([x, y]: Step): Step => [x / Math.hypot(x, y), y / Math.hypot(x, y)];
const reverse = ([x, y]: Step): Step => [-x, -y];
const away = ([x, y]: ViewportPoint, [dx, dy]: Step, by: number): ViewportPoint => [x + dx * by, y + dy * by];

/** Nothing for parallel lines, a crossing outside the canvas, and lines that end too far from it. */
export function cobbSector(pts: readonly ViewportPoint[], [width, height]: Size): CobbSector | undefined {
  if (pts.length !== 4) return undefined;
  const [a, b, c, d] = pts as [ViewportPoint, ViewportPoint, ViewportPoint, ViewportPoint];
  const [u, v] = [step(a, b), step(c, d)];
  const turn = cross(u, v);
  if (Math.abs(turn) <= PARALLEL * Math.hypot(...u) * Math.hypot(...v)) return undefined;
  const centre = away(a, u, cross(step(a, c), v) / turn);
  const edge = Math.min(centre[0], centre[1], width - centre[0], height - centre[1]);
  if (!(edge >= EDGE)) return undefined;

  const first = unit(Math.hypot(...step(centre, a)) > 0.5 ? step(centre, a) : u);
  const second = secondRay(centre, first, v, c, d);
  const lines = [step(centre, a), step(centre, b), step(centre, c), step(centre, d)] as const;
  return (
    sectorBetween(centre, first, second, lines, edge) ??
    sectorBetween(centre, reverse(first), reverse(second), lines, edge)
  );
}

/** The way along the second line that makes the acute angle; at a right angle, the way where more of the line lies. */
function secondRay(centre: ViewportPoint, first: Step, v: Step, c: ViewportPoint, d: ViewportPoint): Step {
  const lean = dot(first, v);
  const perpendicular = Math.abs(lean) < 1e-12 * Math.hypot(...v);
  const side = perpendicular ? dot(step(centre, d), v) + dot(step(centre, c), v) : lean;
  return unit(side < 0 ? reverse(v) : v);
}

function sectorBetween(
  centre: ViewportPoint,
  first: Step,
  second: Step,
  [a, b, c, d]: readonly [Step, Step, Step, Step],
  edge: number,
): CobbSector | undefined {
  const ends = [
    [dot(a, first), dot(b, first)],
    [dot(c, second), dot(d, second)],
  ] as const;
  const gaps = ends.map(([p, q]) => Math.max(0, Math.min(p, q)));
  const span = Math.min(...ends.map(([p, q]) => Math.max(p, q)));
  const radius = Math.min(RADIUS.most, span - 2, edge - 2);
  if (radius < RADIUS.least || gaps.some((gap) => gap > GAP)) return undefined;
  const bisector = unit([first[0] + second[0], first[1] + second[1]]);
  return {
    centre,
    radius,
    start: Math.atan2(first[1], first[0]),
    sweep: Math.atan2(cross(first, second), dot(first, second)),
    bisector,
    mark: away(centre, bisector, radius),
    anchor: away(centre, bisector, radius + LABEL_AWAY),
    extensions: [first, second].flatMap((ray, i) => (gaps[i]! > 1 ? [away(centre, ray, gaps[i]!)] : [])),
  };
}

export function drawCobbSector(ctx: CanvasRenderingContext2D, sector: CobbSector): void {
  const { centre, radius, start, sweep, extensions } = sector;
  for (const end of extensions) drawLine(ctx, [centre, end], DASH);
  ctx.beginPath();
  ctx.arc(centre[0], centre[1], radius, start, start + sweep, sweep < 0);
  ctx.stroke();
}

const BORDER = 3;

/** The place of a box as large as the value: on the sector's open side, inside the canvas unless the doctor moved it. */
export function cobbLabelBox(
  { anchor: [x, y], bisector }: CobbSector,
  [w, h]: Size,
  [width, height]: Size,
  [dx, dy]: Step,
): ViewportPoint {
  const bias = Math.min(0.5, Math.max(-0.5, bisector[0] * 2));
  const within = (at: number, size: number, whole: number) =>
    Math.min(Math.max(BORDER, whole - size - BORDER), Math.max(BORDER, at));
  return [within(x - w * (0.5 - bias), w, width) + dx, within(y - h / 2, h, height) + dy];
}
