/** The wave behind the round button. It moves only while something is going on. */
import { el } from '../../kit/dom.ts';
import { panelWindow } from '../elements/elements.ts';
import { isAssembling } from '../review/draftState.ts';
import { dictation } from './dictationState.ts';

/**
 * The canvas's own pixels, in which `paint` reckons.
 */
const WIDTH = 1280;
const HEIGHT = 300;

/**
 * `k` scales both the height and the drift of a line, so the lower ones also move more slowly.
 */
const LINES = [
  { colour: '--accent', k: 1, phase: 0, opacity: 1 },
  { colour: '--accent', k: 0.7, phase: 2.1, opacity: 0.45 },
  { colour: '--warning', k: 0.55, phase: 4.2, opacity: 0.95 },
];

function paint(canvas: HTMLCanvasElement, amplitude: number, seconds: number): void {
  const pen = canvas.getContext('2d')!;
  // Read at each frame, so a change of the colours shows in the next one.
  const style = panelWindow().getComputedStyle(canvas);
  const still = panelWindow().matchMedia('(prefers-reduced-motion: reduce)').matches;
  pen.clearRect(0, 0, WIDTH, HEIGHT);
  pen.lineWidth = 3;
  pen.shadowBlur = still ? 0 : 14;
  for (const { colour, k, phase, opacity } of LINES) {
    pen.strokeStyle = pen.shadowColor = style.getPropertyValue(colour);
    pen.globalAlpha = opacity;
    const shift = phase + (still ? 0 : 1.1 * k * seconds);
    // At amplitude 1 and `k` 1 this is 113 pixels, within the 150 on either side of the middle;
    // silence leaves a ripple of 5.
    const reach = 5 + amplitude * HEIGHT * 0.36 * k;
    pen.beginPath();
    for (let x = 0; x <= WIDTH; x += 4) {
      const u = x / WIDTH;
      // The squared sine is zero at both ends, which pins each line to the middle there.
      pen.lineTo(x, HEIGHT / 2 + Math.sin(9 * u + shift) * Math.sin(Math.PI * u) ** 2 * reach);
    }
    pen.stroke();
  }
}

/** `onFrame` gets the smoothed loudness. */
export function createWave(onFrame: (level: number) => void) {
  const canvas = el('canvas', { width: WIDTH, height: HEIGHT });
  let smooth = 0;
  /** Of the window that holds the panel, which may be another one at the next call. */
  let cancelFrame = () => {};

  function draw(): void {
    const view = panelWindow();
    // However often `draw` is called, one frame at most is pending.
    cancelFrame();
    const frame = view.requestAnimationFrame(step);
    cancelFrame = () => view.closed || view.cancelAnimationFrame(frame);
  }

  function step(ms: number): void {
    // A hidden canvas ends the loop; it takes another `draw` to start it again.
    if (!canvas.checkVisibility()) return;
    const { listening } = dictation;
    const assembling = isAssembling();
    const target = listening ? Math.min(1, dictation.level * 1.2) : assembling ? 0.32 : 0;
    // At level 0.5 the target is 0.6, and the first frame from rest moves 0.042 towards it.
    smooth += (target - smooth) * (listening ? 0.07 : 0.05);
    dictation.level *= 0.94;
    const seconds = ms / 1000;
    const moving = listening || assembling || smooth > 0.01;
    // While a draft is assembled the wave breathes between 0.12 and 0.24, whatever the loudness.
    // The last frame is painted at time 0, the resting shape.
    paint(canvas, assembling ? 0.18 + 0.06 * Math.sin(1.4 * seconds) : smooth, moving ? seconds : 0);
    onFrame(smooth);
    if (moving) draw();
  }

  return { canvas, draw };
}
