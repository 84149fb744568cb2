/** Left of the panes the tasks and the series; right of them the models, the patient's size and the results. */
import { T } from '../../../../i18n/language.ts';
import { el } from '../../../../kit/dom.ts';
import type { ProgramResult } from '../../../../report/addToReport.ts';
import { VIEWS } from '../../series/longAxisCines.ts';
import type { LongAxisView } from '../../series/planeCines.ts';
import type { LongAxisCine } from '../../series/preparedCine.ts';
import { type BodyField, VurareBody } from '../../shared/body.ts';
import { button, type Choice, noteLine, select } from '../../shared/controls.ts';
import { HEART_NUMBERS } from '../../shared/heartFindings.ts';
import { resultButtons } from '../../shared/resultButtons.ts';
import { taskButtons } from '../../shared/taskButtons.ts';
import { compute, laxFinds, reportLines } from '../state/results.ts';
import type { LaxSession } from '../state/session.ts';
import { warnings } from '../state/warnings.ts';
import { hasDraftCavity, previewSections } from './previewPanel.ts';
import { showResults } from './resultsPanel.ts';

/**
 * Builds the button and the view selector of one series. Both are made anew at each 'changed', so
 * nothing may hold on to them; the cine needs at least one image, whose number and description
 * give the name.
 */
function seriesRow(s: LaxSession, cine: LongAxisCine, focusPane: () => void): HTMLElement[] {
  const { seriesNumber, seriesDesc } = cine.images[0]!;
  // Counts phases with an outlined left ventricle; an atrium alone does not count. A zero is
  // falsy, so the filter below drops it and the row shows just the number of phases.
  const outlined = [cine.ph.ed, cine.ph.es].filter(({ lv }) => lv).length;
  const name = [`${T('Серия')} ${seriesNumber ?? ''}`, seriesDesc.trim()];
  const details = [T(`${cine.nt} фаз`), outlined && T(`обведено фаз: ${outlined} из 2`)];
  const row = button(
    { className: 'no-i18n', ariaPressed: String(cine === s.cine) },
    name.filter(Boolean).join(' · '),
    el('small', {}, details.filter(Boolean).join(' · ')),
  );
  row.onclick = () => {
    s.select(cine);
    focusPane();
  };
  // The guess is an option of its own: choosing the same view must count as confirming it.
  const guess = cine.guessed ? VIEWS.find(([id]) => id && id === cine.view) : undefined;
  const choices: readonly Choice[] = guess ? [['guess', `${T(guess[1])}?`], ...VIEWS] : VIEWS;
  const view = select(choices, guess ? 'guess' : cine.view, (chosen) => s.setView(cine, chosen as LongAxisView));
  // With a guess, the first option is the guess itself: hiding it keeps it out of the open list
  // while it still shows as the current value. Without one, the first option is an ordinary view
  // and must stay visible.
  view.options[0]!.hidden = !!guess;
  view.title = guess ? 'Вид этой длинной оси: определён по положению плоскости, проверьте' : 'Вид этой длинной оси';
  return [row, view];
}

export function leftColumn(s: LaxSession, focusPane: () => void): HTMLElement {
  const list = el('div', { className: 'cd-series' });
  // The list is empty until the first 'changed'. The selectors it creates start out enabled, so a
  // 'shown' has to follow before a lock reaches them.
  s.events.on('changed', () => list.replaceChildren(...s.cines.flatMap((cine) => seriesRow(s, cine, focusPane))));
  s.events.on('shown', () => {
    for (const view of list.querySelectorAll('select')) view.disabled = s.locked;
  });
  return el('aside', { className: 'cd-left' }, taskButtons('lax', s.cine.st), el('h3', {}, 'Серии'), list);
}

/**
 * Typing stores the value and recomputes at once, but leaves the typed text alone. The text is
 * replaced by the stored form only when the field is left or its change is confirmed.
 */
function bodyFields({ cine: { st: study } }: LaxSession, recompute: () => void, signal: AbortSignal): HTMLElement {
  function field(name: BodyField, label: string): HTMLElement {
    const input = el('input', { className: 'field', name, inputMode: 'decimal', autocomplete: 'off', size: 4 });
    // Object.assign returns the input itself, which lets the same function refresh the field and
    // hand it to the label below.
    const show = () => Object.assign(input, { value: VurareBody.text(VurareBody.read(study)[name]) });
    input.oninput = () => {
      VurareBody.set(study, name, input.value);
      recompute();
    };
    input.onchange = input.onblur = show;
    // Browsers send 'storage' to the other documents of the same origin, so this picks up a size
    // entered in another window. The field in use is skipped, or the text would change under the
    // user's cursor.
    addEventListener('storage', () => input === document.activeElement || show(), { signal });
    return el('label', {}, label, show());
  }
  addEventListener('storage', (event) => VurareBody.onChange(study, event) && recompute(), { signal });
  return el('div', { className: 'lax-body' }, field('height', 'Рост, см'), field('weight', 'Вес, кг'));
}

export function rightColumn(s: LaxSession, signal: AbortSignal, focusPane: () => void): HTMLElement {
  const results = el('div', { className: 'cd-results lax-results' });
  const { element: guidance, note } = noteLine();
  // Replaced as a whole by each recompute. The buttons receive a function instead of the object,
  // so that they read the newest result and not this empty one.
  let result: ProgramResult = { source: 'heart-long-axis', ...HEART_NUMBERS, lines: [], finds: [] };
  const actions = resultButtons(s.cine.st, () => result, note);
  // Goes from the outlines to the panel, the report lines and the findings in one pass, so the
  // three agree. When compute gives no numbers, the lines and findings are empty and the result
  // buttons are disabled.
  function recompute(): void {
    const numbers = compute(s.cines, VurareBody.bsa(VurareBody.read(s.cine.st)), s.sex);
    showResults(results, s, numbers);
    const lines = numbers ? reportLines(numbers, warnings(numbers, s.cines)) : [];
    result = { ...result, lines, finds: numbers ? laxFinds(numbers) : [] };
    actions.enable(lines.length > 0);
  }
  s.events.on('note', note);
  s.events.on('changed', recompute);
  s.events.on('shown', () => {
    // The result buttons are out of the way while a phase plan is open, and the guidance line
    // while a shown draft holds a cavity.
    actions.element.hidden = !!s.preview.plan;
    guidance.hidden = hasDraftCavity(s);
  });
  const pages = el(
    'div',
    { className: 'cd-pages' },
    ...previewSections(s, focusPane),
    bodyFields(s, recompute, signal),
    results,
  );
  return el('aside', { className: 'cd-right' }, pages, actions.element, guidance);
}
