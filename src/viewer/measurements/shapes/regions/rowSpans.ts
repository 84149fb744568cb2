/**
 * The pixels inside a closed region, row by row. A region may hold most of a mammogram and is measured anew with every
 * move of the mouse, so no pixel is tested by itself.
 */
import { kindOf } from '../tools.ts';
import { ellipseOf, insideTest, rowCrossings, type Shape } from './insideTest.ts';

/** Columns from the first to the last. */
type Span = readonly [first: number, last: number];

/** The first pixel whose centre lies at or right of a place. */
const firstFrom = (x: number) => Math.ceil(x - 0.5);

/** Gives the spans of a row whose pixels' centres lie inside. */
export function rowSpans(shape: Shape): (row: number) => readonly Span[] {
  const [p, q] = shape.pts;
  if (!p || !q) return () => [];
  const drawn = kindOf(shape.type).shape;
  if (drawn === 'rectangle') {
    const inside = insideTest(shape);
    const span: Span = [firstFrom(Math.min(p[0], q[0])), Math.floor(Math.max(p[0], q[0]) - 0.5)];
    return (row) => (inside(p[0], row + 0.5) ? [span] : []);
  }
  return drawn === 'ellipse' ? ovalSpans(shape) : polygonSpans(shape);
}

function ovalSpans(shape: Shape): (row: number) => readonly Span[] {
  const { cx, cy, rx, ry } = ellipseOf(shape.pts);
  const inside = insideTest(shape);
  return (row) => {
    const y = row + 0.5;
    const half = rx * Math.sqrt(Math.max(0, 1 - ((y - cy) / ry) ** 2));
    // The root is rounded, so the pixels at both ends are asked.
    let [first, last] = [firstFrom(cx - half) - 1, firstFrom(cx + half)];
    while (first <= last && !inside(first + 0.5, y)) first++;
    while (first <= last && !inside(last + 0.5, y)) last--;
    return [[first, last]];
  };
}

function polygonSpans({ pts }: Shape): (row: number) => readonly Span[] {
  const rows = rowCrossings(pts);
  return (row) => {
    const crossings = rows.get(row + 0.5) ?? [];
    const spans: Span[] = [];
    for (let i = 0; i + 1 < crossings.length; i += 2)
      spans.push([firstFrom(crossings[i]!), firstFrom(crossings[i + 1]!) - 1]);
    return spans;
  };
}
