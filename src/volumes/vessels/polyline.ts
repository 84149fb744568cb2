/** Lines of patient points, and the planes across them. */
import { add, cross, direction, distance, moved, unit } from '../../base/geometry/vectors.ts';
import type { PatientPoint, Vector } from '../../base/records/points.ts';

export type Polyline = PatientPoint[];

/** An end that lies less than this part of a step beyond the last point gets no point of its own. */
const SHORT_END = 0.3;

/** Two unit vectors square to a unit direction and to each other. */
export function sectionAxes(t: Vector): [u: Vector, v: Vector] {
  const u = unit(cross(t, Math.abs(t[0]) < 0.9 ? [1, 0, 0] : [0, 1, 0]));
  return [u, cross(t, u)];
}

/** The line's direction at a point, between the points `reach` places before and after it. */
export function tangentAt(line: Polyline, index: number, reach = 1): Vector {
  return direction(line[Math.max(0, index - reach)]!, line[Math.min(line.length - 1, index + reach)]!);
}

/** Picks points about `every` millimetres apart, and the end when it lies more than `shortEnd` beyond the last. */
export function thinCurve(line: Polyline, every: number, shortEnd = SHORT_END * every): Polyline {
  const kept = line.slice(0, 1);
  let walked = 0;
  for (let i = 1; i < line.length; i++) {
    walked += distance(line[i - 1]!, line[i]!);
    if (walked < every) continue;
    kept.push(line[i]!);
    walked = 0;
  }
  if (walked > shortEnd) kept.push(line.at(-1)!);
  return kept;
}

/** Points evenly `step` millimetres apart along the line, ending at its end. */
export function resample(line: Polyline, step: number): Polyline {
  const even = line.slice(0, 1);
  let toNext = step;
  for (let i = 1; i < line.length; i++) {
    const [from, to] = [line[i - 1]!, line[i]!];
    const size = distance(from, to);
    for (; toNext <= size; toNext += step) even.push(moved(from, direction(from, to), toNext));
    toNext -= size;
  }
  const end = line.at(-1)!;
  if (distance(end, even.at(-1)!) <= SHORT_END * step) even.pop();
  return [...even, end];
}

/** Each inner point moves half way to the middle of its neighbours, so many times; the ends stay. */
export function smoothed(line: Polyline, times: number): Polyline {
  let points = line;
  for (let round = 0; round < times; round++) {
    const before = points;
    points = before.map((point, i) => {
      const [previous, next] = [before[i - 1], before[i + 1]];
      return previous && next ? (add(add(previous, next), point, 2).map((sum) => sum / 4) as PatientPoint) : point;
    });
  }
  return points;
}
