/** Up to three long axes beside the short axis, at the same moment of the heartbeat. */
import { latestOnly } from '../../../../base/latestOnly.ts';
import { el } from '../../../../kit/dom.ts';
import { ensurePixels } from '../../../../viewer/display/pixels/pixelCache.ts';
import { sameSpaceStrict } from '../../../../viewer/display/spaces.ts';
import { button, type Choice, select } from '../../shared/controls.ts';
import { fmt } from '../../shared/format.ts';
import { type PhaseMatch, VurarePhase } from '../../shared/phaseMatch.ts';
import { boundsOf, firstImage, imageAt, type PhaseBounds, upTo } from '../state/analysis.ts';
import { stopCine } from '../state/frames.ts';
import type { Session } from '../state/session.ts';
import { ICONS } from '../view/menus.ts';
import { fillGround, setText } from '../view/painting.ts';
import { iconButton } from '../view/stage.ts';
import { type LongAxisStack, longAxisStacks } from './longAxisStacks.ts';
import { drawPaneImage, drawPaneLines, type PaneLines } from './paneDrawing.ts';
import { listenToPane } from './paneMouse.ts';

const HELP =
  'Линии — срезы короткой оси, серые не считаются. Щелчок открывает срез, ⇧ Shift + щелчок считает его или нет. Голубые линии — основание и верхушка ЛЖ этой фазы: их можно двигать, правая кнопка возвращает автоматические';
const SINGLE_FRAME = 'Один кадр, без синхронизации';

function timingText({ method }: PhaseMatch, triggerTime: number | undefined): string {
  if (method === 'rr') return `По R-R · ${fmt(triggerTime)} мс`;
  return method === 'trigger'
    ? `По времени, R-R неизвестен · ${fmt(triggerTime)} мс`
    : 'Приблизительно: по номеру кадра';
}

/**
 * Shared by the panes of one window: bounds dragged in one are drawn in the others before they are
 * stored.
 */
interface Dragging {
  bounds(): PhaseBounds | undefined;
  preview(bounds: PhaseBounds | undefined): void;
}

function paneStepper(step: (by: number) => void) {
  const up = iconButton(ICONS.up, 'Предыдущий срез длинной оси', () => step(-1));
  const down = iconButton(ICONS.down, 'Следующий срез длинной оси', () => step(1));
  const element = el('div', { className: 'cd-stepper' }, up, down);
  // The arrow keys click the buttons, so a disabled button also stops the key at the first or last
  // plane.
  element.onkeydown = ({ key }) => ({ ArrowUp: up, ArrowDown: down })[key]?.click();
  function show(plane: number, planes: number): void {
    // Read before the buttons change, because a button that is disabled can lose the focus. It
    // then passes to the other button, and the arrow keys go on working.
    const focused = element.contains(document.activeElement);
    element.toggleAttribute('hidden', planes < 2);
    up.toggleAttribute('disabled', plane === 0);
    down.toggleAttribute('disabled', plane === planes - 1);
    if (focused && (up.disabled || down.disabled)) (up.disabled ? down : up).focus();
  }
  return { element, show };
}

function createPane(s: Session, stacks: readonly LongAxisStack[], first: number, dragging: Dragging) {
  const { a } = s;
  const canvas = el('canvas', { width: 372, height: 372 });
  const context = canvas.getContext('2d')!;
  const timing = el('p', { className: 'cd-timing quiet' });
  const drawings = latestOnly();
  let [stack, plane] = [stacks[first]!, 0];
  // What the mouse may hit. It is undefined from the start of a drawing until its lines are on the
  // canvas, and stays so if none can be drawn.
  let lines: PaneLines | undefined;
  const frames = () => stack.planes[plane]!;

  const names = stacks.map(({ name }, i): Choice => [i, name]);
  const choice = select(names, first, (value) => {
    // Back to the first plane, since the chosen stack may have fewer planes than the one before.
    [stack, plane] = [stacks[Number(value)]!, 0];
    void draw();
  });
  choice.classList.add('no-i18n');
  const stepper = paneStepper((by) => {
    // No stepping during a drag, which still refers to the plane it began on, nor past either end,
    // where no plane exists.
    if (s.pressed || s.clicks || !stack.planes[plane + by]) return;
    plane += by;
    stopCine(s);
    void draw();
  });

  function tell(...texts: (string | false | undefined)[]): void {
    // With the second of five planes shown, the text begins "Срез 2 / 5"; a stack of one plane has
    // no position, and falsy parts are left out.
    const position = stack.planes.length > 1 && `Срез ${plane + 1} / ${stack.planes.length}`;
    setText(timing, [position, ...texts].filter(Boolean).join(' · '));
  }

  async function draw(): Promise<void> {
    const isLatest = drawings.begin();
    const single = frames().length === 1;
    // The timing comes from the current slice in each phase, or from the phase's first image where
    // that slice is absent.
    const source = upTo(a.nt).map((t) => imageAt(a, t, s.z) ?? firstImage(a, t));
    const match = VurarePhase.match(source, s.t, frames());
    const image = frames()[match.index]!;
    // Cleared before the wait for pixels, so a click meanwhile cannot act on the lines of the
    // earlier picture.
    lines = undefined;
    stepper.show(plane, stack.planes.length);
    canvas.title = single ? SINGLE_FRAME : HELP;
    if (!image.pixels) {
      fillGround(context);
      tell('…');
      await ensurePixels(image);
      // A newer drawing began during the wait and owns the canvas now.
      if (!isLatest()) return;
    }
    if (!image.pixels) return tell('Нет данных');
    const view = drawPaneImage(context, image);
    const moment = single ? SINGLE_FRAME : timingText(match, image.triggerTime);
    // Levels along the heart's axis mean something on this image only if all slices of the phase
    // share its space. Otherwise the picture stays without lines, and the mouse finds nothing to
    // act on.
    if (stack.viewOnly || !a.stacks[s.t]!.images.every((slice) => sameSpaceStrict(slice, image)))
      return tell(moment, 'Другая система координат: линии недоступны');
    // Bounds being dragged take precedence over those of the phase.
    const bounds = dragging.bounds() ?? boundsOf(a, s.t);
    lines = drawPaneLines(context, s, { image, view }, bounds);
    tell(moment, single && bounds && 'Голубые линии по короткой оси · только просмотр');
  }

  listenToPane(s, {
    canvas,
    // Passed as functions because the lines and the chosen stack change after the listener is
    // attached.
    lines: () => lines,
    isSingleFrame: () => frames().length === 1,
    preview: dragging.preview,
  });
  const picture = el('div', { className: 'cd-pane-picture' }, canvas, stepper.element);
  return { element: el('div', { className: 'cd-pane' }, choice, timing, picture), draw };
}

/** Nothing for a study without long axes. */
export function createPanes(s: Session, root: HTMLElement): HTMLElement | undefined {
  const stacks = longAxisStacks(s.a.candidate, firstImage(s.a));
  if (!stacks.length) return undefined;
  // One value for all panes; setting it redraws them, and undefined returns them to the phase's
  // own bounds.
  let dragged: PhaseBounds | undefined;
  const dragging: Dragging = {
    bounds: () => dragged,
    preview(bounds) {
      dragged = bounds;
      draw();
    },
  };
  // Pane 0 starts on stack 0, pane 1 on stack 1 and so on, but each may choose from the whole
  // list, including stacks beyond the third.
  const panes = stacks.slice(0, 3).map((_, i) => createPane(s, stacks, i, dragging));
  function draw(): void {
    // Without the multiple layout only the first pane is drawn. The others may be out of date by
    // then, so the layout button draws again after switching.
    for (const pane of root.classList.contains('cd-multi') ? panes : panes.slice(0, 1)) void pane.draw();
  }

  const [several, title] =
    stacks.length === 2
      ? ['Две оси', 'Показать одну крупную ось или две оси']
      : ['Три оси', 'Показать одну крупную ось или три оси'];
  const layout = button({ className: 'button', title, hidden: stacks.length < 2 }, several);
  layout.onclick = () => {
    layout.textContent = root.classList.toggle('cd-multi') ? 'Одна ось' : several;
    s.events.emit('overlay');
    draw();
  };
  // Nothing is drawn while the panes are created; the first picture comes with one of these
  // events.
  s.events.on('frame', draw);
  s.events.on('results', draw);
  const head = el('div', { className: 'cd-line' }, el('h3', {}, 'Длинная ось'), layout);
  return el('div', { className: 'cd-panes' }, head, el('div', {}, ...panes.map(({ element }) => element)));
}
