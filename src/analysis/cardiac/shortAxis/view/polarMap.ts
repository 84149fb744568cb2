/** One bull's-eye of 16 segments: anterior up, the septum on the left. */
import { clamp } from '../../../../base/numbers.ts';
import { fmt } from '../../shared/format.ts';
import type { Point } from '../../shared/view.ts';
import { type SegmentValues, segmentOf } from '../core/segments.ts';
import { wrapAngle } from '../core/sliceMarks.ts';
import { type Context, drawCircle, font, strokePath } from './painting.ts';

type Colour = readonly number[];

// biome-ignore format: one list
const STOPS: Colour[] = [[68, 1, 84], [59, 82, 139], [33, 145, 140], [94, 201, 98], [253, 231, 37]];
/**
 * Used for segments without a finite value and for the disc in the centre, which belongs to no
 * segment.
 */
const NO_DATA: Colour = [28, 29, 31];
/** From the outer edge of the base to the inner edge of the apex, as shares of the canvas. */
const RADII = [0.47, 0.34, 0.22, 0.09];
/** The segments of the anterior descending, the right and the circumflex artery. */
const TERRITORIES = [
  [1, 2, 7, 8, 13, 14],
  [3, 4, 9, 10, 15],
  [5, 6, 11, 12, 16],
];
const DEGREE = Math.PI / 180;
const BORDER = 'rgb(255 255 255 / 90%)';

const css = (colour: Colour) => `rgb(${colour.join(' ')})`;
export const SCALE_GRADIENT = `linear-gradient(to right, ${STOPS.map(css).join(', ')})`;

/**
 * Blends the two nearest stops. For 25 with a maximum of 40 the place is 2.5, halfway between the
 * third and fourth stops, which gives 64, 173, 119.
 */
function colourOf(value: number, maximum: number): Colour {
  if (!Number.isFinite(value)) return NO_DATA;
  const place = clamp(value / maximum, 0, 1) * 4;
  // Capped at 3 so that `stop + 1` exists: a value at or above the maximum has place 4 and gets
  // the whole of the last colour.
  const stop = Math.min(3, Math.floor(place));
  return STOPS[stop]!.map((from, i) => Math.round(from + (STOPS[stop + 1]![i]! - from) * (place - stop)));
}

/**
 * Computes the relative luminance from linearised sRGB. At about 0.179 black and white text have
 * equal contrast, so black is chosen above it.
 */
function isLight(colour: Colour): boolean {
  const [r, g, b] = colour.map((c) => (c / 255 <= 0.04045 ? c / 255 / 12.92 : ((c / 255 + 0.055) / 1.055) ** 2.4));
  return 0.2126 * r! + 0.7152 * g! + 0.0722 * b! > 0.179;
}

/** Canvas angles are degrees, clockwise from the right; the middle of the septum lies at 180. */
const segmentAt = (ring: number, angle: number) => segmentOf(ring, wrapAngle((180 - angle) * DEGREE) / DEGREE);
/**
 * Returns the list itself, so two places can be compared by identity to see whether they share an
 * artery.
 */
const territoryAt = (ring: number, angle: number) => TERRITORIES.find((list) => list.includes(segmentAt(ring, angle)));

/** The first angle and the width of each sector of a ring. */
const sectorsOf = (ring: number) =>
  ring < 2
    ? [0, 60, 120, 180, 240, 300].map((from) => [from, 60] as const)
    : [45, 135, 225, 315].map((from) => [from, 90] as const);

/**
 * Uses the width for both axes, so the canvas must be square. Canvas y grows downwards, which
 * makes the angles run clockwise.
 */
function pointAt({ canvas: { width } }: Context, radius: number, angle: number): Point {
  return [width * (0.5 + radius * Math.cos(angle * DEGREE)), width * (0.5 + radius * Math.sin(angle * DEGREE))];
}

function drawTerritories(context: Context): void {
  const line = (...ends: Point[]) => strokePath(context, ends, BORDER, 3);
  for (const ring of [0, 1, 2]) {
    const [outer, inner] = [RADII[ring]!, RADII[ring + 1]!];
    // Looks one degree to either side of each sector's edge and draws the radial line only where
    // the artery changes.
    for (const [angle] of sectorsOf(ring))
      if (territoryAt(ring, angle - 1) !== territoryAt(ring, angle + 1))
        line(pointAt(context, outer, angle), pointAt(context, inner, angle));
    // Walks the ring's inner circle in steps of 3 degrees and compares the rings on both sides.
    // Sector edges are multiples of 3, so no step straddles one. The last ring is skipped because
    // no segments lie inside it.
    for (let angle = 0; ring < 2 && angle < 360; angle += 3)
      if (territoryAt(ring, angle + 1.5) !== territoryAt(ring + 1, angle + 1.5))
        line(pointAt(context, inner, angle), pointAt(context, inner, angle + 3));
  }
}

export interface PolarMap {
  values: SegmentValues;
  caption: string;
  maximum: number;
  digits: number;
}

export function paintPolar(
  canvas: HTMLCanvasElement,
  { values, maximum, digits }: PolarMap,
  territories: boolean,
): void {
  const context = canvas.getContext('2d')!;
  const { width } = canvas;
  const middle = width / 2;
  context.clearRect(0, 0, width, width);
  Object.assign(context, { font: font(Math.round(width / 16), 600), textAlign: 'center', textBaseline: 'middle' });
  for (const ring of [0, 1, 2])
    for (const [from, span] of sectorsOf(ring)) {
      const [outer, inner] = [RADII[ring]!, RADII[ring + 1]!];
      // The segment is looked up at the sector's middle, well away from the edges where rounding
      // could pick a neighbour.
      const value = values[segmentAt(ring, from + span / 2)]!;
      const colour = colourOf(value, maximum);
      Object.assign(context, { fillStyle: css(colour), strokeStyle: 'rgb(20 20 22)', lineWidth: 2 });
      context.beginPath();
      context.arc(middle, middle, outer * width, from * DEGREE, (from + span) * DEGREE);
      // Runs backwards along the inner radius, so that the two arcs enclose one piece of the ring.
      context.arc(middle, middle, inner * width, (from + span) * DEGREE, from * DEGREE, true);
      context.closePath();
      context.fill();
      context.stroke();
      context.fillStyle = isLight(colour) ? '#000' : '#fff';
      context.fillText(
        fmt(value, digits),
        ...pointAt(context, (outer + inner) / 2, from + span / 2),
        (outer - inner) * width - 4,
      );
    }
  // The centre and then the artery borders come last, so that the sectors' fills and outlines
  // can't cover them.
  drawCircle(context, [middle, middle], RADII[3]! * width, css(NO_DATA));
  if (territories) drawTerritories(context);
}
