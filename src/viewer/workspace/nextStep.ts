/** The button of the next step pulses, so that nobody has to look for it. */
import { followPref, pref } from '../../kit/preferences/preferences.ts';

export function hintNext(element: HTMLElement | null | undefined): void {
  if (!element) return;
  element.classList.remove('step-next');
  // Asking for the size makes the page notice, so that the pulse starts anew.
  void element.offsetWidth;
  element.classList.add('step-next');
}

export function followStepHints(): void {
  followPref('osr_step_hint', () => {
    document.documentElement.dataset.stepHint = pref('osr_step_hint') === '1' ? 'on' : 'off';
  });
}
