/** The bar of late enhancement: the threshold and the tools that go with it. */
import { keepRows } from '../../../../kit/barRows/barRows.ts';
import { el } from '../../../../kit/dom.ts';
import { VurareBody } from '../../shared/body.ts';
import { button, type Choice, select } from '../../shared/controls.ts';
import { drawOnSlice, edited, setTool } from '../state/edits.ts';
import { mayEdit, type Session } from '../state/session.ts';
import { ICONS } from '../view/menus.ts';
import { type ToolRow, toolButton } from '../view/toolbar.ts';
import { contoursFromCine } from './fromCine.ts';
import type { LgeSettings } from './settings.ts';

// biome-ignore format: one tool a line
const LGE_TOOLS: ToolRow[] = [
  ['remote', 'Референс', ICONS.remote, 'Удалённый (здоровый) миокард, референс для порога: нажмите в тёмной здоровой стенке и ведите, круг задаст референс на этом срезе. Без круга программа предлагает самый тёмный сектор стенки'],
  ['excl', 'Исключить', ICONS.exclude, 'Обведите артефакт: внутри обводки миокард не считается усиленным'],
  ['mvo', 'No-reflow', ICONS.core, 'Обведите тёмное ядро внутри зоны усиления, не заходя на здоровую стенку: миокард ниже порога внутри обводки войдёт в no-reflow и в зону усиления'],
];
// biome-ignore format: one method a line
const METHODS: Choice[] = [
  ['nsd', 'Среднее + n SD удалённого миокарда', '5 SD рекомендован для инфаркта (SCMR 2020). Для неишемического поражения общепринятого порога нет: выберите n и укажите его в описании'],
  ['fwhm', 'Половина максимума (FWHM)', 'Воспроизводимее, но менее точен при пятнистом или «сером» усилении (SCMR 2020)'],
  ['manual', 'Вручную'],
];
/**
 * The option carries the number and shows it as text. Any choice but 5 adds a warning in
 * `lgeWarnings`.
 */
const MULTIPLES = [2, 3, 4, 5, 6, 8].map((n): Choice => [n, String(n)]);

/**
 * Builds the method, n and signal controls. All three write through `change`, which stores the
 * values in the analysis, reports the edit and then refreshes the fields from what was stored.
 */
function thresholdControls(s: Session): HTMLElement[] {
  // Read anew at each use, so the controls follow `s.a.lge` even if another settings object is put
  // there.
  const settings = () => s.a.lge!;
  function change(changes: Partial<LgeSettings>): void {
    Object.assign(settings(), changes);
    edited(s);
    show();
  }
  /** The threshold by hand starts where the automatic one stood. */
  function startingSignal(): number | null {
    // Uses the last result for the slice on screen. Without a row, or with a remote of no pixels,
    // there is nothing to start from and the field stays empty.
    const remote = s.lgeRes?.per.find(({ z }) => z === s.z)?.remote;
    if (!remote?.n) return null;
    // Mean 40.4, SD 6 and n 5 give 70.4, rounded to 70. With SD 0 the rounded 40 would lie below
    // the mean, so the second term lifts the start to 41.
    return Math.max(Math.round(remote.mean + settings().n * remote.sd), Math.floor(remote.mean) + 1);
  }

  const method = select(METHODS, settings().method, (value) => {
    // A signal entered earlier is kept through every change of method, even 0, since `??` replaces
    // only null or undefined. The automatic start is worked out only on a switch to the manual
    // method with nothing stored.
    const manual = settings().manual ?? (value === 'manual' ? startingSignal() : null);
    change({ method: value as LgeSettings['method'], manual });
  });
  method.name = 'method';
  const n = select(MULTIPLES, settings().n, (value) => change({ n: Number(value) }));
  const signal = el('input', {
    className: 'field',
    name: 'signal',
    inputMode: 'decimal',
    size: 6,
    autocomplete: 'off',
  });
  signal.onchange = () => {
    // Accepts a decimal comma: "12,5" becomes 12.5. Text without a leading number gives NaN and is
    // stored as null, which leaves the manual method without a threshold.
    const value = Number.parseFloat(signal.value.replace(',', '.'));
    change({ manual: Number.isFinite(value) ? value : null });
  };
  const nLabel = el('label', { title: 'Сколько стандартных отклонений над средним удалённого миокарда' }, 'n', n);
  const signalLabel = el('label', { title: 'Сигнал, с которого миокард считается усиленным' }, 'Сигнал от', signal);
  // Shows n only for the SD method and the signal only for the manual one. It also rewrites the
  // signal from the settings, so the field displays the value that was parsed, not the text that
  // was typed.
  function show(): void {
    nLabel.hidden = settings().method !== 'nsd';
    signalLabel.hidden = settings().method !== 'manual';
    signal.value = VurareBody.text(settings().manual);
  }
  show();
  // Locks the three controls while `s.running` is set. The state is taken over at each `controls`
  // event, so whoever changes `s.running` has to emit one.
  s.events.on('controls', () => {
    for (const control of [method, n, signal]) control.toggleAttribute('disabled', s.running);
  });
  return [el('label', { title: 'Как найти зону усиления' }, 'Порог', method), nLabel, signalLabel];
}

function resetSlice(s: Session): void {
  if (!mayEdit(s)) return;
  // An undefined entry is what `drawLgeOverlay` takes as no circle and no outlines for the slice.
  drawOnSlice(s, { roi: undefined, exclude: undefined, mvo: undefined });
}

export function createLgeBar(s: Session): HTMLElement {
  const tools = LGE_TOOLS.map((row) => {
    const [tool, label] = row;
    const element = toolButton(s, row);
    element.append(label);
    // A click on the tool in use goes back to `ring`. While the brush is on, the same click
    // selects the tool again instead.
    element.onclick = () => setTool(s, s.tool === tool && !s.brush ? 'ring' : tool);
    return element;
  });
  const colour = el('input', { type: 'checkbox', checked: true });
  // Colour affects only the drawing, so an `overlay` event is enough and the threshold and totals
  // are not touched.
  colour.onchange = () => {
    s.showColour = colour.checked;
    s.events.emit('overlay');
  };
  const fromCine = {
    title:
      'Перенести эндокард и эпикард с кино «Функции» (фаза, ближайшая по времени): на кино стенка видна там, где здесь её делает яркой контраст',
    onclick: () => contoursFromCine(s),
  };
  const reset = {
    title: 'Убрать на этом срезе свой участок удалённого миокарда, исключения и no-reflow',
    onclick: () => resetSlice(s),
  };
  const threshold = thresholdControls(s);
  const takeCine = button({ className: 'button cd-from-cine', ...fromCine }, 'Контуры с кино');
  const others = [
    button({ className: 'button', ...reset }, 'Сбросить срез'),
    el('label', { title: 'Показать зону усиления цветом (Shift на время скрывает контуры и цвет)' }, colour, 'Цвет'),
  ];
  const bar = el(
    'div',
    { className: 'cd-bar cd-lge-bar' },
    ...threshold,
    el('div', { className: 'cd-tools' }, ...tools),
    takeCine,
    ...others,
  );
  // The list names the controls from the right end of the bar to the left, except that the cine
  // button comes last. The drawing tools are not in it.
  keepRows(bar, 1, [...others.toReversed(), ...threshold.toReversed(), takeCine]);
  return bar;
}
