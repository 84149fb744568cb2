/*
 * Draws the tutorial section of the preferences dialog: a line on how far the doctor has come, and
 * buttons to begin, continue or repeat. Progress comes from two stored preferences, read anew at
 * each drawing. The start itself is left to the window's `Tutor` module or, without one, to
 * `TutorStart`.
 */
import { el } from '../dom.ts';
import { loadPref } from '../preferences/preferences.ts';
import { use } from '../registry.ts';
import { action, item, row } from './controls.ts';
import type { SettingsDialog } from './settingsDialog.ts';

declare module '../registry.ts' {
  interface PageModules {
    /** The tutorial of a viewer window. */
    Tutor: {
      readonly steps: number;
      start(restart: boolean): unknown;
      /** A study is being shown. */
      onStudy(): void;
      /** Its card is on the screen. */
      readonly running: boolean;
    };
    /** Starts the tutorial from the database window. */
    TutorStart(restart: boolean): unknown;
  }
}

/** Of the tutorial, for windows that don't have it themselves. */
const STEPS = 14;

const HINT =
  'Карточка в углу окна ведёт по основам на открытом исследовании: листание, яркость, масштаб, серии, измерения, окна и MIP прямо на снимке. Шаг засчитывается, когда вы его сделали; любой шаг можно пропустить, а обучение — закрыть и продолжить позже с того же места.';

export function drawTutorial(dialog: SettingsDialog): HTMLElement[] {
  const tutor = use('Tutor');
  const begin = tutor ? (restart: boolean) => tutor.start(restart) : use('TutorStart');
  const state = loadPref('osr_tutor_state', '');
  // The stored number counts from zero, the words from one: a stored 3 reads as step 4. What is no
  // number counts as 0, so step 1.
  const step = (Number(loadPref('osr_tutor_step', '0')) || 0) + 1;
  // A run still at step 1 counts as not begun; a paused one is under way even there.
  const underWay = state === 'paused' || (state === 'run' && step > 1);

  const start = (name: string, text: string, restart: boolean) => {
    // Closes first, since a modal dialog keeps the page beneath it out of reach.
    const button = action(name, text, () => {
      dialog.close();
      begin?.(restart);
    });
    button.disabled = !begin;
    return button;
  };
  const status =
    state === 'done'
      ? 'Обучение пройдено.'
      : underWay
        ? `Вы остановились на шаге ${step} из ${tutor?.steps ?? STEPS}.`
        : 'Обучение ещё не начато.';
  const buttons = underWay
    ? [start('tutor-go', `Продолжить с шага ${step}`, false), start('tutor-again', 'Начать заново', true)]
    : [start('tutor-again', state === 'done' ? 'Пройти заново' : 'Начать обучение', true)];
  return [item('Обучение по шагам', el('p', {}, status), HINT), row(...buttons)];
}
