/** The volume of the left ventricle through the phases. */
import { el } from '../../../../kit/dom.ts';
import { fmt } from '../../shared/format.ts';
import type { Point } from '../../shared/view.ts';
import { outlinedPhases, upTo } from '../state/analysis.ts';
import type { FunctionResults } from '../state/functionResults.ts';
import type { Session } from '../state/session.ts';
import { COLORS, type Context, displayedSize, fillGround, font, strokePath, watchSize } from './painting.ts';

/**
 * Canvas pixels per drawing unit. The canvas is sized with it, and drawCurve divides by it and
 * sets it as the transform, so the numbers below are in unscaled units.
 */
const SCALE = 2;

function drawCurve(context: Context, r: FunctionResults, phases: number[]): void {
  const [width, height] = [context.canvas.width / SCALE, context.canvas.height / SCALE];
  const volumes = phases.map((t) => r.vols[t]!.lv);
  const top = Math.max(...volumes);
  // At least 1, so that equal volumes give a flat line at the top instead of a division by zero.
  const span = Math.max(1, top - Math.min(...volumes));
  // Leaves 8 units free at each side: with 20 phases and a width of 320, phase 0 lies at 8 and
  // phase 19 at 312.
  const xOf = (t: number) => 8 + (t / Math.max(1, r.vols.length - 1)) * (width - 16);
  const upright = (t: number, from: number, to: number) => [from, to].map((y): Point => [xOf(t), y]);

  function mark(t: number, text: string, colour: string, y: number): void {
    // The dashes are switched off again after the line, or the curve drawn later would be dashed
    // too.
    context.setLineDash([2, 3]);
    strokePath(context, upright(t, 18, height - 14), colour, 1);
    context.setLineDash([]);
    // In the last 30% of the width the text goes left of its line, where it has room.
    const onLeft = xOf(t) > 0.7 * width;
    Object.assign(context, { font: font(11), fillStyle: colour, textAlign: onLeft ? 'right' : 'left' });
    context.fillText(text, xOf(t) + (onLeft ? -4 : 4), y);
  }

  // Sets the scale outright instead of multiplying it, since a redraw without a resize finds the
  // transform of the last one still in place.
  context.setTransform(SCALE, 0, 0, SCALE, 0, 0);
  // Every fifth phase, counted from 0, gets a longer tick: 7 units instead of 4.
  for (const t of upTo(r.vols.length))
    strokePath(context, upright(t, height - 12, height - (t % 5 ? 8 : 5)), '#6b7079', 1);
  mark(r.ed, `КД · ${fmt(r.edv)} мл`, COLORS.rv, 16);
  mark(r.es, `КС · ${fmt(r.esv)} мл`, COLORS.endo, height - 15);
  // The largest volume lies at 26 and the smallest at height - 26 when they differ by 1 or more.
  // For 150 to 50 ml and a height of 120, 100 ml gives 26 + 0.5 * 68 = 60.
  const points = phases.map((t, i): Point => [xOf(t), 26 + ((top - volumes[i]!) / span) * (height - 52)]);
  strokePath(context, points, '#dcdee1', 1.6);
}

export function createVolumeCurve(s: Session): HTMLElement {
  const canvas = el('canvas', { className: 'cd-curve' });
  const section = el('div', { className: 'cd-section' }, el('h3', {}, 'Объём ЛЖ по фазам'), canvas);
  function draw(): void {
    const phases = outlinedPhases(s.a);
    section.toggleAttribute('hidden', phases.length < 2);
    const context = canvas.getContext('2d')!;
    fillGround(context, '#0f1011');
    if (s.res && phases.length > 1) drawCurve(context, s.res, phases);
  }
  s.events.on('results', draw);
  watchSize(canvas, s.signal, () => {
    // A new size wipes the canvas, so the curve has to be drawn again at once.
    Object.assign(canvas, displayedSize(canvas, SCALE));
    draw();
  });
  return section;
}
