/** Steps and plays through the phases of a dynamic series. */
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { showFullWindow } from '../lifecycle.ts';
import { fillsWindow, refreshControls, view } from '../state.ts';
import { button, follow, group, setText, shownWhile } from './controls.ts';

const CINE_MS = 700;

let cine = 0;
let loading = false;

const phases = () => view.series?.phases ?? [];
/**
 * Counts from 0, and is -1 when the current series isn't among the phases.
 */
const place = () => phases().indexOf(view.series!);

export const hasPhases = (): boolean => fillsWindow() && phases().length > 1;

/** The ends wrap around. */
async function showPhase(index: number): Promise<void> {
  // Steps that come during a load are dropped and not queued, so a slow load makes the cine skip
  // ticks instead of piling them up.
  if (loading) return;
  loading = true;
  // With 5 phases, index 5 becomes 0, the first. Index -1 stays -1, which `at` reads as the last.
  await showFullWindow(phases().at(index % phases().length)!, view.st.mode);
  loading = false;
  refreshControls();
}

function setCine(on: boolean): void {
  // The former timer is stopped first, so no more than one runs. Clearing 0 does nothing.
  clearInterval(cine);
  cine = on ? window.setInterval(() => showPhase(place() + 1), CINE_MS) : 0;
  refreshControls();
}

/**
 * Stepping by hand ends the cine. The order matters: `showPhase` has set `loading` before
 * `setCine` refreshes the controls, so the slider isn't thrown back to the old phase meanwhile.
 */
function goToPhase(index: number): void {
  void showPhase(index);
  setCine(false);
}

export const stepPhase = (by: 1 | -1): void => goToPhase(place() + by);

export function phaseControls(): HTMLElement {
  const slider = el('input', { type: 'range', name: 'phase', min: '0', ariaLabel: T('Фаза') });
  slider.oninput = () => goToPhase(slider.valueAsNumber);
  const counter = el('output', { className: 'v3d-value' });
  follow(() => {
    // Stops the timer once the phases are gone or the view leaves the full window. `cine` is 0
    // before the refresh inside, so this doesn't call itself endlessly.
    if (cine && !hasPhases()) setCine(false);
    if (loading || !hasPhases()) return;
    slider.max = String(phases().length - 1);
    slider.valueAsNumber = place();
    setText(counter, `${place() + 1} / ${phases().length}`);
  });
  const controls = group(
    button('◀', () => stepPhase(-1), { action: 'previousPhase', hint: 'Предыдущая фаза (←)' }),
    slider,
    counter,
    button('▶', () => stepPhase(1), { action: 'nextPhase', hint: 'Следующая фаза (→)' }),
    button('Кино фаз', () => setCine(!cine), { action: 'cine', hint: 'Фазы по кругу, как кино', on: () => !!cine }),
  );
  controls.title = T('Фазы многофазной серии (например, TRICKS): MIP каждой фазы, листается как кино');
  return shownWhile(hasPhases, controls);
}
