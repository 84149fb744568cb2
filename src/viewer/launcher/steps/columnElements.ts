/*
 * Builds the elements of a program's step column and returns the parts that change later. Nothing
 * is wired or put on the page here: `enterTool` adds the click handlers and inserts `root`, then
 * `markStep` and `renderToolBody` fill the hint, the body and the footer buttons.
 */
import type { SeriesRecord } from '../../../base/records/series.ts';
import { calcNote } from '../../../kit/calcNote/calcNote.ts';
import { el } from '../../../kit/dom.ts';
import { groupDesc } from '../../studies/seriesNames.ts';
import type { Step, Tool } from './tool.ts';

export const RECALCULATE = 'Настройки изменены · Пересчитать';

const button = (className: string, title: string, ...content: (Node | string)[]) =>
  el('button', { type: 'button', className, title }, ...content);

function stepButton({ id, name, hint = '' }: Step, index: number): HTMLButtonElement {
  const made = button('step', hint, el('span', { className: 'step-number' }, String(index + 1)), name);
  // `enterTool` hands this id to `toolStep` on a click, and `markStep` compares it to find the
  // current button.
  made.dataset.step = id;
  return made;
}

export function buildColumn(tool: Tool, series: SeriesRecord) {
  const heading = el('span', { className: 'no-i18n' }, groupDesc(series));
  const close = button(
    'button plain step-close',
    'Закрыть это окно анализа. Основное окно программы остаётся открытым',
    '✕ Закрыть окно',
  );
  // `renderToolBody` matches these buttons to `tool.steps` by index, so the order must stay the
  // same.
  const steps = tool.steps.map(stepButton);
  const hint = el('p', { className: 'step-hint', role: 'status' });
  const slot = el('div', { id: 'toolside-slot' });
  const body = el('div', { className: 'step-body' });
  const scroll = el('div', { className: 'step-scroll' }, hint, slot, body);
  if (tool.calcNote) calcNote(scroll);
  const recalculate = button('button', 'Настройки изменены после расчёта', RECALCULATE);
  const main = button('button primary step-main', '');
  // Both stay hidden until `renderToolBody` finds an action for the step or outdated results.
  recalculate.hidden = main.hidden = true;
  const root = el(
    'aside',
    { id: 'toolside', className: 'side-panel step-column' },
    el('header', {}, el('b', {}, tool.name), heading, close),
    el('nav', { className: 'step-list', hidden: !!tool.hideSteps }, ...steps),
    scroll,
    el('footer', {}, recalculate, main),
  );
  return { root, heading, close, steps, hint, slot, body, scroll, recalculate, main };
}

export type Column = ReturnType<typeof buildColumn>;
