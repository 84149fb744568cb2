/** The ways between the cardiac windows, at the top of each one's left column. */
import type { StudyRecord } from '../../../base/records/series.ts';
import { el } from '../../../kit/dom.ts';
import { Flow } from '../flow.program.ts';
import { VurareLax } from '../lax.program.ts';
import { lgeCandidates, usableCines } from '../series/shortAxisSeries.ts';
import { Vurare } from '../vurare.program.ts';
import { button } from './controls.ts';

/**
 * 'cine' and 'lge' are two modes of one window, `Vurare`; the other two open windows of their own.
 */
export type CardiacTask = 'cine' | 'lge' | 'lax' | 'flow';

/**
 * An empty `detail` is passed on as it is, so no `small` element is made for it.
 */
export const taskButton = (name: Node | string, detail: string, properties: Partial<HTMLButtonElement>) =>
  button(properties, name, detail && el('small', {}, detail));

/** The one that is open already does nothing. */
export const choice = (chosen: boolean, choose: () => unknown) => ({
  ariaPressed: String(chosen),
  onclick: chosen ? null : choose,
});

/**
 * The button of the task in `open` is marked pressed and gets no click handler. Long axes and flow
 * appear only if found in the study, while cine and contrast keep their place and are disabled
 * when there is no suitable series.
 */
export function taskButtons(open: CardiacTask, study: StudyRecord): HTMLElement {
  // Compares modes, not windows: while cine is open the contrast button still works, and opens
  // `Vurare` in its other mode.
  const shortAxis = (mode: 'cine' | 'lge') => choice(open === mode, () => Vurare.open(null, study, mode));
  // The contrast button without a series does not go through `choice`, so it has neither a pressed
  // state nor a handler.
  return el(
    'div',
    { className: 'cd-sections' },
    taskButton('Функция', 'объёмы, ФВ, масса', { ...shortAxis('cine'), disabled: !usableCines([study]).length }),
    VurareLax.found(study) &&
      taskButton(
        'Длинные оси',
        '',
        choice(open === 'lax', () => VurareLax.open(null, study)),
      ),
    Flow.found(study) &&
      taskButton(
        'Потоки',
        'объёмы, регургитация, Qp/Qs',
        choice(open === 'flow', () => Flow.open(null, study)),
      ),
    lgeCandidates([study]).length
      ? taskButton('Контраст', 'рубец, no-reflow, сегменты', {
          ...shortAxis('lge'),
          title: 'Позднее контрастирование: зона усиления миокарда по порогу, no-reflow, сегменты',
        })
      : taskButton('Контраст', 'нет серии', {
          disabled: true,
          title: 'В исследовании нет срезов позднего контрастирования по короткой оси',
        }),
    taskButton('Карты', 'скоро', { disabled: true, title: 'В работе: карты T1, T2 и ECV' }),
  );
}
