/** What lies over the picture of a pane: outlines, points, landmarks and corner texts. */
import { T } from '../../../../i18n/language.ts';
import type { LaxPhaseRecord, LongAxisCine } from '../../series/preparedCine.ts';
import { fmt } from '../../shared/format.ts';
import type { Mask } from '../../shared/masks.ts';
import type { Point } from '../../shared/view.ts';
import { midpoint, outline } from '../core/measure.ts';
import { CAVITIES, measureCavity } from '../state/cavities.ts';
import type { Frame } from '../state/preview.ts';
import { type Companion, type LaxSession, storedPhase } from '../state/session.ts';

export const SIDE = 900;

/**
 * The keys are shared with the mark records and with TOOL_NAMES, because the legend looks up both
 * the colour and the name by the same kind.
 */
const COL = { lv: 'rgb(232 117 107)', la: 'rgb(176 150 214)', ann: 'rgb(217 179 106)', tv: 'rgb(127 168 217)' };
export const LANDMARK_COLOURS = { annulus: '#66c9ff', apex: '#ffbc59' };
export const TOOL_NAMES = { ann: 'кольцо МК', lv: 'полость ЛЖ', la: 'ЛП', tv: 'кольцо ТК', edit: 'правка' };

const GREY = 'rgb(207 212 221)';
const MARGIN = 12;
const MATCHES = {
  index: 'Приблизительно: по номеру кадра',
  rr: 'По R-R',
  marked: 'По отмеченной фазе',
  trigger: 'По времени',
  none: 'По времени',
};

/** Draws in screen pixels, so that marks keep their size in a pane of any size. */
export interface Surface {
  context: CanvasRenderingContext2D;
  /**
   * Side of the square pane, in the same pixels that `at` returns. Right-aligned texts, the legend
   * and the scale are placed from it.
   */
  size: number;
  /** Where an image point is shown. */
  at(point: Point): Point;
}

/** Masks are never changed once they are shown. */
const outlines = new WeakMap<Mask, Point[] | null>();

function line({ context }: Surface, points: Point[], colour: string, width: number, dashed = false): void {
  Object.assign(context, { strokeStyle: colour, lineWidth: width });
  // The dash pattern stays on the context after the stroke, so it is set on every call, to an
  // empty list for a solid line.
  context.setLineDash(dashed ? [4, 4] : []);
  context.beginPath();
  // On an empty path the first lineTo acts as a moveTo, so no separate start is needed, and an
  // empty list of points draws nothing.
  for (const point of points) context.lineTo(...point);
  context.stroke();
}

function dot({ context, at }: Surface, point: Point, colour: string): void {
  context.fillStyle = colour;
  context.beginPath();
  context.arc(...at(point), 4.5, 0, 2 * Math.PI);
  context.fill();
}

/** A negative `x` counts from the right edge and aligns the text there. */
function write({ context, size }: Surface, text: string, [x, y]: Point, colour = GREY, px = 11.5): void {
  // Font, alignment and line settings are put back at the end, so that the next line drawn is not
  // affected by them.
  context.save();
  // A dark edge keeps the text readable on bright fat.
  Object.assign(context, { fillStyle: colour, strokeStyle: 'rgb(0 0 0 / 80%)', lineWidth: 3, lineJoin: 'round' });
  context.setLineDash([]);
  Object.assign(context, {
    font: `${px}px Inter, "Noto Sans Georgian", sans-serif`,
    textAlign: x < 0 ? 'right' : 'left',
  });
  // The edge goes first and the fill over it; the other way round the dark stroke would cover half
  // of each letter's strokes. With a size of 900, an x of -12 puts the right end of the text at
  // 888.
  context.strokeText(text, x < 0 ? size + x : x, y);
  context.fillText(text, x < 0 ? size + x : x, y);
  context.restore();
}

function drawOutline({ context, at }: Surface, cine: LongAxisCine, mask: Mask, colour: string): void {
  // The test is `has` and not the value, because null is kept too: a mask without an outline is
  // not traced again at each repaint. The key is the mask object, so an edit must put a new mask
  // in place, as beginStroke does; a mask changed in place would keep its old outline.
  if (!outlines.has(mask)) outlines.set(mask, outline(mask, cine));
  const points = outlines.get(mask)?.map(at);
  if (!points) return;
  Object.assign(context, { strokeStyle: colour, lineWidth: 1.6, lineJoin: 'round' });
  context.setLineDash([]);
  context.beginPath();
  // The curve runs through the midpoints between neighbouring points, and the points themselves
  // are only control points, which rounds the pixel steps. It starts between the last point and
  // the first. With four points, the last curve takes point 3 as its control and, through the
  // modulo, ends between points 3 and 0, where the path began.
  context.moveTo(...midpoint(points.at(-1)!, points[0]!));
  for (const [i, point] of points.entries())
    context.quadraticCurveTo(...point, ...midpoint(point, points[(i + 1) % points.length]!));
  context.stroke();
}

/**
 * A draft shows its outlines without the length lines and the annulus; those are drawn for stored
 * marks only.
 */
function drawMarks(surface: Surface, cine: LongAxisCine, marks: LaxPhaseRecord, draft: boolean): void {
  const { at, size } = surface;
  for (const kind of CAVITIES) {
    if (marks[kind]) drawOutline(surface, cine, marks[kind], COL[kind]);
    // The dashed line joins the two ends of the measured length. It is absent when measureCavity
    // gives nothing.
    const measured = !draft && measureCavity(cine, marks, kind);
    if (measured) line(surface, [at(measured.mid), at(measured.tip)], COL[kind], 1, true);
  }
  if (!draft) {
    line(surface, marks.ann.map(at), COL.ann, 1.4);
    for (const point of marks.ann) dot(surface, point, COL.ann);
  }
  if (marks.tv) dot(surface, marks.tv, COL.tv);
  // The legend appears as soon as anything is marked and then lists all four kinds, not only the
  // marked ones. Row 0 is the lowest: with a size of 900 the baselines lie at 888, 871, 854 and
  // 837.
  if (!(marks.lv || marks.la || marks.tv || marks.ann.length)) return;
  for (const [row, kind] of (['tv', 'ann', 'la', 'lv'] as const).entries()) {
    const y = size - MARGIN - 17 * row;
    line(
      surface,
      [
        [MARGIN, y - 5],
        [MARGIN + 14, y - 5],
      ],
      COL[kind],
      1.5,
    );
    write(surface, T(TOOL_NAMES[kind]), [MARGIN + 20, y], COL[kind]);
  }
}

function drawLandmarks(surface: Surface, points: Point[]): void {
  const { annulus, apex } = LANDMARK_COLOURS;
  // The order of the points carries their meaning: two annulus points, then the apex. The crosses
  // below rely on it too, colouring indexes 0 and 1 as annulus and index 2 as apex.
  const [a, b, tip] = points.map(surface.at) as [Point, Point, Point];
  line(surface, [a, b], annulus, 1.2, true);
  line(surface, [midpoint(a, b), tip], apex, 1.2, true);
  for (const [i, [x, y]] of [a, b, tip].entries()) {
    line(
      surface,
      [
        [x - 6, y],
        [x + 6, y],
      ],
      i < 2 ? annulus : apex,
      2,
    );
    line(
      surface,
      [
        [x, y - 6],
        [x, y + 6],
      ],
      i < 2 ? annulus : apex,
      2,
    );
  }
}

function drawScale(surface: Surface, { cs }: LongAxisCine): void {
  const { at, size } = surface;
  // Fifty millimetres are turned into image pixels and then measured on the screen, so the bar
  // follows the zoom. With a `cs` of 1.25 that is 40 image pixels, or 120 on the screen at
  // threefold enlargement.
  const length = at([50 / cs, 0])[0] - at([0, 0])[0];
  // Too short or too long a bar is left out. The negated form also catches NaN, for which both
  // comparisons are false.
  if (!(length > 20 && length < 0.6 * size)) return;
  const [right, y] = [size - MARGIN, size - MARGIN - 16];
  line(
    surface,
    [
      [right - length, y - 5],
      [right - length, y],
      [right, y],
      [right, y - 5],
    ],
    GREY,
    1,
  );
  write(surface, T('50 мм'), [-MARGIN, size - MARGIN]);
}

/** The parts, then "диастола" or "систола" when the frame is one. */
export function withPhase(s: LaxSession, frame: Frame, ...parts: (string | false)[]): string {
  // The phase is added last, and parts that are false or empty vanish together with their
  // separator. Each part is translated by itself, so callers pass untranslated text.
  const phase = s.phaseOf(frame);
  return [...parts, phase && (phase === 'ed' ? 'диастола' : 'систола')]
    .flatMap((part) => (part ? T(part) : []))
    .join(' · ');
}

/** `method` is given for the reference pane. */
export function drawOverlay(surface: Surface, s: LaxSession, shown: Frame, method?: Companion['method']): void {
  const { cine, frame } = shown;
  const { preview, activeTool } = s;
  const [draft, proposal, phase] = [preview.drafts.get(shown), preview.proposals.get(shown), storedPhase(shown)];
  // A draft hides the stored marks of the same frame. Without a draft, only a frame that is a
  // stored phase has marks to show.
  const marks = draft?.marks ?? (phase && cine.ph[phase]);
  if (marks) drawMarks(surface, cine, marks, !!draft);
  // While the draft brush is on, the proposed landmarks and their caption are not drawn, which
  // leaves the cavity edge clear for the brush.
  if (draft && preview.brush) write(surface, T('Правка черновика'), [MARGIN, 48], LANDMARK_COLOURS.apex);
  else if (proposal) {
    drawLandmarks(surface, proposal.points);
    const caption = draft ? 'Проверьте автообводку' : 'Предварительно, не в расчёте';
    write(surface, T(caption), [MARGIN, 65], LANDMARK_COLOURS.apex, 11);
  }
  // A frame without a finite time gives false here, and withPhase leaves that part out.
  const time = Number.isFinite(cine.times[frame]) && `${fmt(cine.times[frame])} мс`;
  write(surface, withPhase(s, shown, `Фаза ${frame + 1} / ${cine.nt}`, time), [MARGIN, 30]);
  // The top line tells how the reference frame was matched. On the main pane it names the tool
  // instead, unless a preview is on or the pane is narrower than 320 pixels.
  if (method) write(surface, T(MATCHES[method]), [MARGIN, 15], GREY, 10.5);
  else if (!s.previewing && surface.size >= 320)
    write(surface, T(`Инструмент: ${activeTool ? T(TOOL_NAMES[activeTool]) : '—'}`), [-MARGIN, 15]);
  drawScale(surface, cine);
}
