/** The flow of the open plane's vessels over the heartbeat. Triangles under it bound the part that is counted. */
import { T } from '../../../../i18n/language.ts';
import { el } from '../../../../kit/dom.ts';
import { fmt } from '../../shared/format.ts';
import { canvasPoint, followDrag } from '../../shared/pictureTools.ts';
import type { Point } from '../../shared/view.ts';
import type { PhaseRange } from '../core/measure.ts';
import type { FlowPlane } from '../state/planes.ts';
import type { FlowSession } from '../state/session.ts';
import { type FlowVessel, VESSELS } from '../state/vessels.ts';

/**
 * Draws flow against time for the measured vessels of the open plane, and turns presses on that
 * graph into phase jumps or changes of the counted range. Drawing and mouse share one time scale:
 * xOf places a phase, and phaseAt finds the phase nearest to the mouse by the same function.
 * flowCurve paints nothing by itself; each changed or phase event of the session redraws the whole
 * canvas. Colour, opacity and line width pass between the helpers through the context, so the
 * order of the drawing calls matters.
 */
const [WIDTH, HEIGHT] = [1400, 380];
const [LEFT, RIGHT, TOP, BOTTOM] = [78, WIDTH - 24, 40, HEIGHT - 34];
const GROUND = '#0b0c0d';

type Context = CanvasRenderingContext2D;

/**
 * Rounds span / parts to 1, 2, 5 or 10 times a power of ten, so that the grid gets round labels.
 * For flows from -20 to 430 in 5 parts, 90 gives power 10 and f 9, hence a step of 100.
 */
function niceStep(span: number, parts: number): number {
  const power = 10 ** Math.floor(Math.log10(span / parts));
  const f = span / parts / power;
  return power * (f < 1.5 ? 1 : f < 3.5 ? 2 : f < 7.5 ? 5 : 10);
}

const xOfTime = ({ times }: FlowPlane, time: number) =>
  LEFT + ((time - times[0]!) / Math.max(1, times.at(-1)! - times[0]!)) * (RIGHT - LEFT);
const xOf = (plane: FlowPlane, t: number) => xOfTime(plane, plane.times[t]!);
/**
 * Both ends are phase indexes and both are counted; a null range means the whole cycle.
 */
const countedOf = ({ range, nt }: FlowPlane): PhaseRange => range ?? [0, nt - 1];

/**
 * Leaves the path and its alpha on the context for the caller to stroke or fill. The first lineTo
 * on an empty path acts as a moveTo.
 */
function trace(context: Context, points: readonly Point[], alpha = 1): void {
  context.globalAlpha = alpha;
  context.beginPath();
  for (const point of points) context.lineTo(...point);
}

function write(context: Context, text: string, x: number, y: number, align: CanvasTextAlign): void {
  Object.assign(context, { globalAlpha: 1, textAlign: align });
  context.fillText(text, x, y);
}

function rule(context: Context, from: Point, to: Point, alpha: number): void {
  trace(context, [from, to], alpha);
  context.stroke();
}

/** Gives the height of a flow. */
function drawAxes(context: Context, plane: FlowPlane, flows: number[]): (flow: number) => number {
  // The scale reaches at least from 0 to 20, so small flows are not blown up and the zero line
  // stays in view.
  const [high, low] = [Math.max(20, ...flows), Math.min(0, ...flows)];
  const step = niceStep(high - low, 5);
  // Whole steps with 4 % of headroom: 430 and -20 at step 100 give most 5 and least -1, which puts
  // zero at y = 40 + 5/6 × 306 = 295.
  const [most, least] = [Math.ceil((1.04 * high) / step), Math.floor((1.04 * low) / step)];
  const yOf = (flow: number) => TOP + ((most - flow / step) / (most - least)) * (BOTTOM - TOP);
  for (let i = least; i <= most; i++) {
    rule(context, [LEFT, yOf(i * step)], [RIGHT, yOf(i * step)], i ? 0.16 : 0.6);
    write(context, fmt(i * step), LEFT - 10, yOf(i * step) + 7, 'right');
  }
  const [first, last] = [plane.times[0]!, plane.times.at(-1)!];
  const every = niceStep(last - first, 8);
  for (let time = Math.ceil(first / every) * every; time <= last; time += every) {
    const x = xOfTime(plane, time);
    rule(context, [x, TOP], [x, BOTTOM], 0.16);
    write(context, fmt(time), x, BOTTOM + 31, 'center');
  }
  write(context, T('Поток, мл/с · по времени от зубца R, мс'), LEFT, 24, 'left');
  return yOf;
}

function drawLimits(context: Context, plane: FlowPlane): void {
  const [from, to] = countedOf(plane).map((t) => xOf(plane, t)) as Point;
  // Runs after the grid and before the curves, so outside the counted part the grid is dimmed
  // while the curve keeps its full strength.
  Object.assign(context, { fillStyle: GROUND, globalAlpha: 0.62 });
  context.fillRect(LEFT, TOP, from - LEFT, BOTTOM - TOP);
  context.fillRect(to, TOP, RIGHT - to, BOTTOM - TOP);
  context.fillStyle = plane.range ? '#d9b36a' : '#8a8f96';
  for (const x of [from, to]) {
    trace(context, [
      [x, BOTTOM + 1],
      [x - 8, BOTTOM + 13],
      [x + 8, BOTTOM + 13],
    ]);
    context.fill();
  }
}

function dot(context: Context, [x, y]: Point, radius: number, colour: string, hollow = false): void {
  // A hollow dot takes its rim from the current strokeStyle, so drawVessel has to set the vessel's
  // colour first.
  Object.assign(context, { globalAlpha: 1, fillStyle: hollow ? GROUND : colour, lineWidth: 1.5 });
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  context.fill();
  if (hollow) context.stroke();
}

function drawVessel(context: Context, { id, kept }: FlowVessel, points: Point[], zero: number, open: number): void {
  const { colour } = VESSELS[id];
  Object.assign(context, { strokeStyle: colour, fillStyle: colour, lineWidth: 1.8, lineJoin: 'round' });
  trace(context, [[points[0]![0], zero], ...points, [points.at(-1)![0], zero]], 0.06);
  context.fill();
  trace(context, points);
  context.stroke();
  for (const [t, point] of points.entries()) {
    const lost = kept.includes(t);
    dot(context, point, t === open ? 6 : lost ? 4.5 : 2.6, colour, lost);
  }
}

function draw(context: Context, { plane, t }: FlowSession): void {
  context.reset();
  const font = '21px Inter, "Noto Sans Georgian", sans-serif';
  Object.assign(context, { font, fillStyle: '#c4c8ce', strokeStyle: '#c4c8ce' });
  // The filter makes a new array, so reverse leaves the plane's own order alone. Reversed, the
  // first vessel is painted last and lies on top, and the legend, laid out from the right, still
  // reads in the plane's order.
  const vessels = plane.vessels.filter(({ res }) => res).reverse();
  if (!vessels.length) {
    const text =
      plane.beat.dt > 0
        ? 'Кривая потока появится после обводки сосуда'
        : 'В DICOM нет времени фаз: объёмы не рассчитываются.';
    write(context, T(text), WIDTH / 2, HEIGHT / 2, 'center');
    return;
  }
  const yOf = drawAxes(
    context,
    plane,
    vessels.flatMap(({ res }) => res!.q),
  );
  drawLimits(context, plane);
  context.setLineDash([5, 5]);
  rule(context, [xOf(plane, t), TOP], [xOf(plane, t), BOTTOM], 0.55);
  context.setLineDash([]);
  let legendEnd = RIGHT;
  for (const vessel of vessels) {
    const points = vessel.res!.q.map((flow, phase): Point => [xOf(plane, phase), yOf(flow)]);
    drawVessel(context, vessel, points, yOf(0), t);
    const { name, colour } = VESSELS[vessel.id];
    // With a name 60 wide the dot sits at 1376 - 60 - 14 = 1302 and the next name ends at 1272.
    // The dot comes before the text because it also sets the fill colour of the name.
    const x = legendEnd - context.measureText(T(name)).width - 14;
    dot(context, [x, 17], 6, colour);
    write(context, T(name), legendEnd, 24, 'right');
    legendEnd = x - 30;
  }
}

function dragLimit(
  press: MouseEvent,
  session: FlowSession,
  signal: AbortSignal,
  phaseAt: (event: MouseEvent) => number,
) {
  const { plane } = session;
  const [first, last] = countedOf(plane).map((t) => Math.abs(t - phaseAt(press))) as Point;
  const limit = first <= last ? 0 : 1;
  function move(event: MouseEvent): void {
    const [from, to] = countedOf(plane).with(limit, phaseAt(event)) as PhaseRange;
    // At least two phases stay counted and the limits cannot cross. Reaching both ends of the
    // cycle stores null, the same as no range chosen.
    if (from >= to) return;
    plane.range = to - from === plane.nt - 1 ? null : [from, to];
    session.refresh();
  }
  move(press);
  followDrag(press, signal, { move, release: () => session.change({}) });
}

export function flowCurve(session: FlowSession, stopCine: () => void, signal: AbortSignal): HTMLCanvasElement {
  const canvas = el('canvas', {
    className: 'flow-curve',
    width: WIDTH,
    height: HEIGHT,
    title:
      'Поток по фазам. Щелчок по графику открывает эту фазу. Треугольники под графиком — границы расчёта: потяните их, чтобы считать часть цикла',
  });
  function phaseAt(event: MouseEvent): number {
    const { plane } = session;
    // Compares distances on the canvas, so uneven phase times are allowed for, and a press beside
    // the plot gives the first or the last phase.
    const away = plane.times.map((_, t) => Math.abs(xOf(plane, t) - canvasPoint(event, canvas)[0]));
    return away.indexOf(Math.min(...away));
  }
  canvas.onmousedown = (event) => {
    stopCine();
    const onLimits = canvasPoint(event, canvas)[1] > BOTTOM - 4 && session.plane.vessels.length;
    if (onLimits) dragLimit(event, session, signal, phaseAt);
    else session.showPhase(phaseAt(event));
  };
  for (const name of ['changed', 'phase'] as const)
    session.events.on(name, () => draw(canvas.getContext('2d')!, session));
  return canvas;
}
