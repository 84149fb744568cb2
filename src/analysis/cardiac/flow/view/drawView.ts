/** What lies over the picture of a view: outlines, circles, texts and the colour scale. */
import { T } from '../../../../i18n/language.ts';
import { fmt } from '../../shared/format.ts';
import type { Mask } from '../../shared/masks.ts';
import type { Point } from '../../shared/view.ts';
import { outline } from '../core/outline.ts';
import { type FlowSession, TOOL_NAMES } from '../state/session.ts';
import { VESSELS } from '../state/vessels.ts';
import { STOPS, type ViewKind } from './phaseImages.ts';

/**
 * Paints what lies above the picture on one view's canvas. Outlines and circles come in image
 * pixels and go through at, so they follow the zoom and the shape of the pixels; texts and the
 * colour scale are laid out in screen pixels times u. The picture has to be on the canvas before
 * these functions run, since they only add to it. Texts and circles save and restore the context,
 * so their styles do not leak into the next shape.
 */
export interface Surface {
  context: CanvasRenderingContext2D;
  /** The surface's pixels for one of the screen, so that texts keep their size. */
  u: number;
  /** From image pixels to the surface's. */
  at(point: Point): Point;
}

const LIGHT = 'rgb(220 220 220 / 85%)';

export function phaseText({ t, plane }: FlowSession): string {
  const phase = T(`Фаза ${t + 1} из ${plane.nt}`);
  return plane.timed ? `${phase} · ${T(`${fmt(plane.times[t])} мс`)}` : phase;
}

interface TextLook {
  colour?: string;
  size?: number;
  bold?: boolean;
  align?: CanvasTextAlign;
}

function write({ context, u }: Surface, text: string, x: number, y: number, look: TextLook = {}): void {
  const { colour = 'rgb(255 255 255 / 72%)', size = 11.5, bold, align = 'left' } = look;
  context.save();
  context.font = `${bold ? 600 : 400} ${size * u}px Inter, "Noto Sans Georgian", sans-serif`;
  Object.assign(context, { fillStyle: colour, textAlign: align, textBaseline: 'middle' });
  // A mere shadow is lost in the noise of the air on a velocity image.
  Object.assign(context, { strokeStyle: 'rgb(0 0 0 / 80%)', lineWidth: 3 * u, lineJoin: 'round' });
  // The dark rim goes first, so the letters cover its inner half and keep their full width.
  context.strokeText(text, x, y);
  context.fillText(text, x, y);
  context.restore();
}

/** `brushed` stands in for the picked vessel's mask during a stroke. */
export function drawVessels(surface: Surface, session: FlowSession, brushed?: Mask): void {
  const { context, u } = surface;
  for (const { id, masks } of session.plane.vessels) {
    const picked = id === session.pick;
    const points = outline((picked && brushed) || masks[session.t]!, session.plane)?.map(surface.at);
    if (!points) continue;
    // Gives the middle of the side that ends at point k, wrapping round at both ends. The curve
    // runs from middle to middle with the corners as control points, which rounds the corners off;
    // between(points.length) equals between(0), so the outline closes.
    const between = (k: number): Point => {
      const [a, b] = [points.at(k - 1)!, points[k % points.length]!];
      return [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2];
    };
    const { name, colour } = VESSELS[id];
    Object.assign(context, { strokeStyle: colour, lineJoin: 'round', lineWidth: (picked ? 1.9 : 1.4) * u });
    context.beginPath();
    context.moveTo(...between(0));
    for (const [k, point] of points.entries()) context.quadraticCurveTo(...point, ...between(k + 1));
    // The point with the largest x + y is the lower right one. The label's short line starts near
    // it and shares the outline's stroke.
    const [x, y] = points.reduce((far, point) => (point[0] + point[1] > far[0] + far[1] ? point : far));
    context.moveTo(x + 2 * u, y + 2 * u);
    context.lineTo(x + 10 * u, y + 10 * u);
    context.stroke();
    write(surface, T(name), x + 13 * u, y + 13 * u, { colour });
  }
}

/** Without a colour it is the dashed circle of the background. */
export function drawCircle({ context, u, at }: Surface, [x, y]: Point, r: number, colour?: string): void {
  // Mapping one corner gives both radii at once: where at stretches x by 3 and y by 6, r = 5
  // becomes an ellipse of 15 by 30 that still covers the same image pixels.
  const [middle, corner] = [at([x, y]), at([x + r, y + r])];
  context.save();
  Object.assign(context, { strokeStyle: colour ?? LIGHT, lineWidth: (colour ? 1.5 : 1.2) * u });
  if (!colour) context.setLineDash([5 * u, 4 * u]);
  context.beginPath();
  context.ellipse(...middle, corner[0] - middle[0], corner[1] - middle[1], 0, 0, 2 * Math.PI);
  context.stroke();
  context.restore();
}

export function drawTexts(surface: Surface, session: FlowSession, kind: ViewKind): void {
  const { u, context } = surface;
  const { beat, scale } = session.plane;
  // A missing or zero VENC stays falsy, which selects the text for an unset one and drops the line
  // on the grey levels.
  const venc = scale?.venc && fmt(scale.venc);
  const lines =
    kind === 'mag'
      ? [T('Величина'), phaseText(session), beat.hr > 0 && T(`ЧСС ${fmt(beat.hr)} уд/мин`)]
      : [
          T('Скорость потока'),
          venc ? T(`VENC ${venc} см/с`) : T('VENC не задан'),
          venc && T(`серое — 0, белое и чёрное — ± ${venc} см/с`),
        ];
  const first = { colour: 'rgb(255 255 255 / 92%)', size: 12.5, bold: true };
  for (const [i, line] of lines.entries()) if (line) write(surface, line, 12 * u, (18 + 17 * i) * u, i ? {} : first);
  const { width, height } = context.canvas;
  // At the foot, since a narrow picture has no room for it beside the heading.
  if (kind === 'vel')
    write(surface, T(`Инструмент: ${T(TOOL_NAMES[session.tool])}`), width - 12 * u, height - 18 * u, {
      align: 'right',
    });
}

export function drawScale(surface: Surface, venc: number): void {
  const { context, u } = surface;
  const { width, height } = context.canvas;
  const [left, top, bottom] = [width - 20 * u, 0.28 * height, 0.72 * height];
  const gradient = context.createLinearGradient(0, bottom, 0, top);
  // Five stops at quarters from bottom to top put the pale middle one at zero velocity. Another
  // number of stops needs another divisor, as addColorStop throws beyond 1.
  for (const [i, stop] of STOPS.entries()) gradient.addColorStop(i / 4, `rgb(${stop.join(' ')})`);
  context.fillStyle = gradient;
  context.fillRect(left, top, 5 * u, bottom - top);
  // Here x counts screen pixels from the bar's left side, and the text ends there: -6 leaves a gap
  // beside the bar, 5 lines up with its right side.
  const label = (text: string, x: number, y: number) =>
    write(surface, text, left + x * u, y, { colour: LIGHT, size: 10.5, align: 'right' });
  label(fmt(venc), -6, top);
  label('0', -6, height / 2);
  label(`−${fmt(venc)}`, -6, bottom);
  label(T('вперёд, см/с'), 5, top - 16 * u);
  label(T('назад'), 5, bottom + 16 * u);
}
