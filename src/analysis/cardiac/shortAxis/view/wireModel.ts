/** The contours of one phase as a stack of rings that turns with the mouse. */
import { el } from '../../../../kit/dom.ts';
import { playPhases } from '../../shared/cine.ts';
import { button } from '../../shared/controls.ts';
import { followDrag } from '../../shared/pictureTools.ts';
import type { Point } from '../../shared/view.ts';
import { meanPoint } from '../core/strokes.ts';
import { type Analysis, levelOf, linesAt, outlinedPhases, upTo } from '../state/analysis.ts';
import type { Session } from '../state/session.ts';
import { COLORS, type Context, fillGround, strokePath } from './painting.ts';

/**
 * This many millimetres fit the shorter side of the canvas: at 420 pixels high, 2.8 pixels a
 * millimetre.
 */
const FIELD_MM = 150;
const STEP_MS = 60;
/**
 * A drag of 100 pixels turns the model by 1 radian, about 57°.
 */
const RADIANS_PER_PIXEL = 0.01;

/** `turn` is about the vertical axis, then about the horizontal one. */
function drawWire(context: Context, a: Analysis, t: number, turn: Point): void {
  const { width, height } = context.canvas;
  // Every third point is enough for a wire drawing and keeps redrawing light while the model turns
  // or plays.
  const rings = upTo(a.nz).flatMap((z) =>
    linesAt(a, t, z).map(({ kind, pts }) => ({ kind, level: levelOf(a, z), pts: pts.filter((_, i) => i % 3 === 0) })),
  );
  // The model turns about the mean of all its points. The level is averaged over points as well,
  // not over rings, so that all three coordinates are weighted alike; it is packed into a pair to
  // suit meanPoint.
  const [cx, cy] = meanPoint(rings.flatMap(({ pts }) => pts));
  const [middle] = meanPoint(rings.flatMap(({ level, pts }) => pts.map((): Point => [level, 0])));
  const scale = Math.min(width, height) / FIELD_MM;
  function project([x, y]: Point, depth: number): Point {
    // A parallel projection: `away` only feeds the second rotation and never changes the size.
    // With a turn of [0, 0] depth drops out and the rings lie over each other; at a first angle of
    // π/2 `across` equals the depth, so the stack is seen from the side.
    const across = (x - cx) * Math.cos(turn[0]) + depth * Math.sin(turn[0]);
    const away = -(x - cx) * Math.sin(turn[0]) + depth * Math.cos(turn[0]);
    const down = (y - cy) * Math.cos(turn[1]) - away * Math.sin(turn[1]);
    return [width / 2 + across * scale, height / 2 + down * scale];
  }
  // The last drawing left the opacity at 0.8. Without this reset the ground would be see-through
  // and the old rings would shimmer under the new ones.
  context.globalAlpha = 1;
  fillGround(context);
  context.globalAlpha = 0.8;
  for (const { kind, level, pts } of rings) {
    const points = pts.map((point) => project(point, level - middle));
    strokePath(context, points, COLORS[kind], 1.2, true);
  }
}

export function createWireModel(s: Session) {
  const canvas = el('canvas', {
    className: 'cd-wire',
    width: 600,
    height: 420,
    title: 'Тяните мышью, чтобы повернуть',
  });
  const play = button({ className: 'button', hidden: s.a.nt < 2, onclick: togglePlay }, 'Кино');
  const model = el(
    'div',
    { className: 'cd-section' },
    el('div', { className: 'cd-line' }, el('h3', {}, 'Модель сердца'), play),
    canvas,
  );
  const element = el('div', {}, model);
  // Radians, about 34° and -29°. Kept outside draw(), so the view stays as turned when the phase
  // or the results change.
  let turn: Point = [0.6, -0.5];
  // While it plays, the model has its own phase and leaves s.t alone; undefined means stopped, and
  // then draw() follows s.t.
  let playing: { t: number; stop(): void } | undefined;

  function draw(): void {
    model.toggleAttribute('hidden', !s.res);
    // Nothing is painted while the element is hidden, so the returned draw() is there to bring it
    // up to date once it is shown.
    if (s.res && !element.hidden) drawWire(canvas.getContext('2d')!, s.a, playing?.t ?? s.t, turn);
  }
  function nextPhase(): void {
    const phases = outlinedPhases(s.a);
    // Takes the next outlined phase and wraps round: with phases 0, 3 and 7, phase 4 leads to 7
    // and 7 leads to 0.
    playing!.t = phases.find((t) => t > playing!.t) ?? phases[0] ?? 0;
    draw();
  }
  function togglePlay(): void {
    // Stops the old playback before its handle is overwritten; after that nothing could stop it.
    playing?.stop();
    playing = playing ? undefined : { t: s.t, stop: playPhases(nextPhase, () => STEP_MS) };
    play.textContent = playing ? 'Стоп' : 'Кино';
    draw();
  }

  canvas.onmousedown = (press) => {
    // The angles at the press are kept because each move sets the turn from them plus the drag's
    // offset, instead of adding to the last turn.
    const [first, second] = turn;
    followDrag(press, s.signal, {
      move(_event, [dx, dy]) {
        turn = [first + dx * RADIANS_PER_PIXEL, second + dy * RADIANS_PER_PIXEL];
        draw();
      },
    });
  };
  s.events.on('frame', draw);
  s.events.on('results', draw);
  // Playback runs by itself, so closing the window has to stop it.
  s.signal.addEventListener('abort', () => playing?.stop());
  return { element, draw };
}
