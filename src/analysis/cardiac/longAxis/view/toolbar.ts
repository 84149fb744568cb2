/** The bars above and below the panes. */
import { T } from '../../../../i18n/language.ts';
import { keepRows } from '../../../../kit/barRows/barRows.ts';
import { el } from '../../../../kit/dom.ts';
import { button, setPressed } from '../../shared/controls.ts';
import { MOUSE, mouseScheme } from '../../shared/mouseScheme.ts';
import { drawing, ICONS } from '../../shortAxis/view/menus.ts';
import { setThreshold } from '../state/marking.ts';
import { PHASE_NAMES } from '../state/phasePlan.ts';
import { shownDrafts } from '../state/search.ts';
import type { LaxSession, Tool } from '../state/session.ts';
import { PHASES } from '../state/stored.ts';
import { TOOL_NAMES, withPhase } from './drawPane.ts';
import { BRUSH_NAMES } from './previewPanel.ts';
import type { Stage } from './stage.ts';

const TOOLS: [Tool, label: string, hint: string, icon: string][] = [
  [
    'ann',
    'Кольцо МК',
    'Две точки кольца митрального клапана: щелчок в каждой точке крепления створок. Точку можно потянуть',
    '<circle cx="5" cy="12" r="2.5"/><circle cx="19" cy="12" r="2.5"/><path d="M7.5 12h9"/>',
  ],
  ['lv', 'ЛЖ', 'Щелчок в полости левого желудочка', '<path d="M6 4h12c0 9-2 16-6 16S6 13 6 4Z"/>'],
  ['la', 'ЛП', 'Щелчок в левом предсердии', '<path d="M7 18a7.5 7.5 0 1 1 10 0Z"/>'],
  [
    'tv',
    'Кольцо ТК',
    'Точка кольца трикуспидального клапана у свободной стенки ПЖ (для TAPSE), только на 4-камерной',
    '<circle cx="6" cy="12" r="2.5"/><path d="M11 12h10" stroke-dasharray="2 3"/>',
  ],
  [
    'edit',
    'Правка',
    'Правка: начните внутри контура и ведите наружу — расширится; снаружи внутрь — срежется',
    ICONS.pencil,
  ],
];
const PHASE_HINTS = { ed: 'Перейти в диастолу этой серии', es: 'Перейти в систолу этой серии' };

/**
 * Each button keeps itself up to date by listening to 'shown', so nothing outside has to hold
 * references to the buttons.
 */
function toolButtons(s: LaxSession): HTMLElement[] {
  return TOOLS.map(([tool, label, hint, icon]) => {
    const element = button({ title: `${T(label)} · ${T(hint)}`, className: `lax-tool-${tool}` }, drawing(icon), label);
    element.onclick = () => {
      s.tool = tool;
      s.repaint();
    };
    s.events.on('shown', () => {
      setPressed(element, s.activeTool === tool);
      // Marking needs a still frame with marks and no preview in progress. The tricuspid point has
      // the further condition of the 4-chamber view, as its hint says.
      element.disabled = s.playing || s.previewing || !s.marks || (tool === 'tv' && s.cine.view !== '4ch');
    });
    return element;
  });
}

/**
 * The slider works in whole percent and the session in fractions: 55 on the slider is passed to
 * `setThreshold` as 0.55, and the range is 0.3 to 0.7.
 */
function thresholdSlider(s: LaxSession): HTMLElement {
  const slider = el('input', { type: 'range', min: '30', max: '70', step: '5' });
  // 'change' fires when the handle is released, not during the drag, so one adjustment calls
  // `setThreshold` once.
  slider.onchange = () => setThreshold(s, slider.valueAsNumber / 100);
  s.events.on('shown', () => {
    slider.disabled = s.previewing || !s.marks;
    // Rounding removes floating-point residue: 100 · 0.55 is 55.00000000000001. Without marks the
    // slider rests at 50.
    slider.valueAsNumber = Math.round(100 * (s.marks?.frac ?? 0.5));
  });
  const title = 'Насколько ярким должен быть пиксель, чтобы войти в полость: середина между фоном и кровью — 50 %';
  return el('label', { className: 'lax-threshold', title }, 'Порог', slider);
}

export function toolbar(s: LaxSession, toggleCine: () => void, speed: HTMLElement): HTMLElement {
  const phases = PHASES.map((phase) => {
    const element = button({ title: PHASE_HINTS[phase], onclick: () => s.showPhase(phase) }, PHASE_NAMES[phase]);
    // The session is passed as the frame to test, since it carries the current `cine` and `frame`
    // itself. On a frame that is neither phase, neither button is pressed.
    s.events.on('shown', () => setPressed(element, s.phaseOf(s) === phase));
    return element;
  });
  const play = button({ title: 'Фазы одна за другой, в темпе сердца', onclick: toggleCine });
  s.events.on('shown', () => {
    // 'shown' also comes when only the frame changes, so the icon and caption are replaced only
    // when playing starts or stops. This relies on `setPressed` below keeping the pressed state
    // equal to `s.playing`.
    if (play.ariaPressed === String(s.playing)) return;
    play.replaceChildren(drawing(s.playing ? ICONS.pause : ICONS.play), s.playing ? 'Стоп' : 'Кино');
    setPressed(play, s.playing);
  });
  const undo = button(
    { className: 'button', title: 'Отменить последнее изменение', onclick: () => s.undo() },
    'Отменить',
  );
  s.events.on('shown', () => undo.toggleAttribute('disabled', !s.canUndo));
  const threshold = thresholdSlider(s);
  const bar = el(
    'div',
    { className: 'cd-bar' },
    el('div', { className: 'cd-tools' }, ...toolButtons(s)),
    threshold,
    undo,
    el('div', { className: 'cd-cine-controls' }, ...phases, play, speed),
  );
  keepRows(bar, 1, [threshold, speed, play, undo]);
  return bar;
}

function mouseJobs(s: LaxSession): HTMLElement[] {
  const { brush } = s.preview;
  const { right, middle } = mouseScheme();
  // A brush counts only while drafts are shown; otherwise the left button is described by the
  // active tool. With neither, the fallback below prints a dash.
  const left = brush && shownDrafts(s).length ? BRUSH_NAMES[brush] : s.activeTool && TOOL_NAMES[s.activeTool];
  const jobs = [
    ['Л', left ?? '—'],
    ['П', MOUSE[right]],
    ['К', MOUSE[middle]],
    ['колесо', s.playing ? 'скорость кино' : 'фазы'],
  ];
  // Flattened into alternating key and job elements, which sit directly in the legend without a
  // wrapper for each pair.
  return jobs.flatMap(([key, job]) => [el('b', {}, T(key)), el('span', {}, T(job))]);
}

export function phaseBar(stage: Stage): HTMLElement {
  const { session: s } = stage;
  const position = el('output', { className: 'no-i18n' });
  const legend = el('div', { className: 'lax-mouse no-i18n' });
  const slider = el('input', { type: 'range', min: '0', ariaLabel: 'Фаза' });
  // 'input' fires during the drag, so the picture follows the handle, unlike the threshold slider.
  slider.oninput = () => s.showFrame(slider.valueAsNumber);
  s.events.on('shown', () => {
    // Frames count from 0 and the label from 1: frame 0 of 25 reads as phase 1 of 25, and the
    // slider's maximum is 24.
    position.textContent = withPhase(s, s, `Фаза ${s.frame + 1} из ${s.cine.nt}`);
    // The order of the two properties matters, because a range input limits its value to the
    // current maximum. Going from 20 phases to frame 25 of 30, setting the value first would leave
    // it at 19.
    Object.assign(slider, { max: String(s.cine.nt - 1), value: String(s.frame) });
    legend.replaceChildren(...mouseJobs(s));
  });
  const whole = button({ className: 'button', onclick: () => stage.setView(null) }, 'Весь снимок');
  return el('div', { className: 'cd-bar lax-phases' }, position, slider, whole, legend);
}
