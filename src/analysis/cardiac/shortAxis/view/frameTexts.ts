/** What is said of a frame: in the corners of its picture and under it. */
import { fmt } from '../../shared/format.ts';
import { MOUSE } from '../../shared/mouseScheme.ts';
import type { ContourLine } from '../core/contourLines.ts';
import { KINDS } from '../core/labels.ts';
import { counted, KEY_PHASES, leftOut } from '../state/analysis.ts';
import type { Session, ShownFrame, Tool } from '../state/session.ts';
import { COLORS, type Context, font, strokePath } from './painting.ts';

/**
 * The Record type makes the compiler demand a name for each Tool. MOUSE is spread last, so its
 * text wins over an earlier one with the same key.
 */
export const TOOL_NAMES: Record<Tool, string> = {
  ...{ ring: 'круг', pencil: 'карандаш', click: 'щелчками', drag: 'тянуть', thresh: 'порог' },
  ...{ remote: 'референс', excl: 'исключить', mvo: 'no-reflow' },
  ...MOUSE,
};
/**
 * Indexed by s.brush. A name found here takes the place of the tool's name in the corner.
 */
const BRUSH_NAMES = ['', 'кисть: ПЖ', 'кисть: миокард', 'кисть: ЛЖ'];
const ROLES = { ed: 'КД ЛЖ', es: 'КС ЛЖ', rved: 'КД ПЖ', rves: 'КС ПЖ' };
const LEGEND = { endo: 'эндокард ЛЖ', epi: 'эпикард ЛЖ', rv: 'эндокард ПЖ' };
const TEXT = 'rgb(207 212 221)';
const PAD = 12;
const SCALE_MM = 50;

/**
 * Falsy parts drop out, so callers can write `condition && text` without leaving a stray
 * separator.
 */
const joined = (parts: unknown[]) => parts.filter(Boolean).join(' · ');
/**
 * One phase may hold several roles, for example when both ventricles are fullest in it. Without
 * results nothing equals t, and the list is empty.
 */
const rolesOf = ({ res }: Session, t: number) =>
  KEY_PHASES.filter((name) => res?.[name] === t).map((name) => ROLES[name]);

export function positionText(s: Session): string {
  const { a, t, z } = s;
  const reason = leftOut(a, t, z)
    ? 'срез не считается'
    : a.auto[t]?.includes(z)
      ? 'ЛЖ не считается: меньше половины контура полости граничит с миокардом (обычно предсердие)'
      : 'ЛЖ не считается';
  // A late contrast stack gets no phase part. Indices count from zero and are shown from one: t =
  // 4 of 25 phases reads "фаза 5 из 25".
  const phase = a.lge ? [] : [`фаза ${t + 1} из ${a.nt}`, ...rolesOf(s, t)];
  return joined([`Срез ${z + 1} из ${a.nz}`, ...phase, !counted(a, t, z) && reason]);
}

/**
 * The phase comes from the frame that is passed in, not from s.t, so the text belongs to the
 * picture it is drawn on.
 */
function momentText(s: Session, { t, image: { triggerTime, inversionTime = 0 } }: ShownFrame): string {
  // Compared with undefined because a trigger time of 0 ms is a real time and must still be shown.
  const timed = triggerTime !== undefined;
  if (s.a.lge)
    return joined([
      'Поздний контраст',
      timed && `${fmt(triggerTime)} мс от R`,
      inversionTime > 0 && `TI ${fmt(inversionTime)} мс`,
    ]);
  return joined([`Фаза ${t + 1} / ${s.a.nt}`, timed && `${fmt(triggerTime)} мс`, rolesOf(s, t).join(', ')]);
}

export interface CornerOptions {
  lines: readonly ContourLine[];
  /** Device pixels for each screen pixel, and for each millimetre. */
  px: number;
  k: number;
  /** Several long axes share the room. */
  narrow: boolean;
}

/**
 * Needs s.shown to be set. The layout is in screen pixels: the canvas size is divided by px and
 * the context is scaled by px, so offsets and font sizes hold on any display.
 */
export function drawCorners(context: Context, s: Session, { lines, px, k, narrow }: CornerOptions): void {
  const [width, height] = [context.canvas.width / px, context.canvas.height / px];
  // Sets all text properties on every call, so one label's colour or alignment can't leak into the
  // next. `style` is applied after the defaults and overrides them.
  function write(text: string, x: number, y: number, style: Partial<Context> = {}): void {
    Object.assign(context, { font: font(11.5), fillStyle: TEXT, textAlign: 'left', textBaseline: 'top' }, style);
    // A dark edge keeps the text readable on bright fat.
    Object.assign(context, { strokeStyle: 'rgb(0 0 0 / 80%)', lineWidth: 3, lineJoin: 'round' });
    // The edge is stroked first so that the fill covers its inner half. The last argument squeezes
    // a long text to the room between the margins.
    context.strokeText(text, x, y, width - 2 * PAD);
    context.fillText(text, x, y, width - 2 * PAD);
  }
  context.save();
  context.scale(px, px);

  const top = narrow ? PAD : PAD + 18;
  if (!narrow) {
    write('Короткая ось', PAD, PAD, { font: font(12.5, 600), fillStyle: '#fff' });
    write(`Инструмент: ${BRUSH_NAMES[s.brush] || TOOL_NAMES[s.tool]}`, width - PAD, PAD, { textAlign: 'right' });
  }
  write(`Срез ${s.shown!.z + 1} / ${s.a.nz}`, PAD, top);
  write(momentText(s, s.shown!), PAD, top + 16);

  const drawn = KINDS.filter((kind) => lines.some((line) => line.kind === kind));
  drawn.forEach((kind, i) => {
    // Lines stack upwards from the bottom edge. With three kinds and a height of 400 they stand at
    // 354, 371 and 388.
    const y = height - PAD - 17 * (drawn.length - 1 - i);
    // biome-ignore format: one stroke
    strokePath(context, [[PAD, y - 6], [PAD + 14, y - 6]], COLORS[kind], 1.5);
    write(LEGEND[kind], PAD + 20, y, { fillStyle: COLORS[kind], textBaseline: 'bottom' });
  });

  // k counts device pixels, so px takes it back to screen pixels: with k = 4 and px = 2, 50 mm is
  // 100 pixels long.
  const bar = (SCALE_MM * k) / px;
  // A bar too short to read, or one that takes 60% of the width or more, is left out.
  if (bar > 20 && bar < 0.6 * width) {
    const [right, y] = [width - PAD, height - PAD - 16];
    // biome-ignore format: one stroke
    strokePath(context, [[right - bar, y - 5], [right - bar, y], [right, y], [right, y - 5]], TEXT, 1);
    write('50 мм', right, height - PAD, { textAlign: 'right', textBaseline: 'bottom' });
  }
  context.restore();
}
