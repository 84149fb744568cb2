/** The doctor names the two echoes of a pair. */
import type { SeriesRecord } from '../../../base/records/series.ts';
import { T } from '../../../i18n/language.ts';
import { bindDialogKeys } from '../../../kit/dialogs/dialogKeys.ts';
import { openModal } from '../../../kit/dialogs/modal.ts';
import { el } from '../../../kit/dom.ts';
import { app } from '../../../viewer/display/app.ts';
import { numberedSeriesTitle } from '../../../viewer/display/names.ts';
import { studyOf } from '../../../viewer/display/openStudies.ts';
import { runReported } from '../../../viewer/launcher/programs.ts';
import { buildDual } from '../maps/calculation.ts';
import { type EchoPair, goTogether, linkedDual, liverPairCandidates, manualPair } from '../series/pairs.ts';
import { calculation } from '../state.ts';
import { selectLiverSource, showSideBySide } from './layouts.ts';
import { echoLabel } from './partner.ts';

type Choice = [first: SeriesRecord, second: SeriesRecord];

/**
 * The two echoes may be chosen in either order, so the swapped order is tried when the first gives
 * no pair.
 */
const pairOf = ([first, second]: Choice) => manualPair(first, second) ?? manualPair(second, first);

function compare(choice: Choice, pair: EchoPair | null): void {
  const [first] = choice;
  const { series, source } = app.liver!;
  // Linked echoes open through the usual source layout, which keeps the current slice only if the
  // open series belongs to the same echo group. Two separately chosen series are shown side by
  // side, with or without a pair.
  if (linkedDual(first)) selectLiverSource(first, series.echoGroup === first.echoGroup ? source?.index : undefined);
  else showSideBySide(choice, pair);
}

function seriesList(candidates: SeriesRecord[], chosen: SeriesRecord | undefined): HTMLSelectElement {
  const options = candidates.map((series) =>
    el('option', { className: 'no-i18n' }, `${numberedSeriesTitle(series)} · ${echoLabel(series.images[0]!, null)}`),
  );
  const list = el('select', { className: 'field' }, el('option', {}, T('Выберите серию')), ...options);
  // Option 0 is the prompt, so candidate i sits at option i + 1: the third candidate, index 2, is
  // option 3. A series that is missing or not a candidate gives -1 + 1 = 0, which selects the
  // prompt.
  list.selectedIndex = candidates.indexOf(chosen!) + 1;
  return list;
}

const button = (text: string, className = 'button') => el('button', { type: 'button', className }, text);

export function chooseLiverPair(initial: SeriesRecord): void {
  const liver = app.liver!;
  const study = studyOf(initial);
  const candidates = study ? liverPairCandidates(study) : [];
  // The dialog does not open during a calculation, with fewer than two candidates, or while
  // another copy of it is in the document.
  if (calculation.progress || candidates.length < 2 || document.querySelector('.liver-pair')) return;
  const first = seriesList(candidates, liver.manualSelection?.[0] ?? initial);
  const second = seriesList(candidates, liver.manualSelection?.[1]);
  const status = el('p', { className: 'liver-warning', role: 'status' });
  const show = button('Показать рядом');
  const calculate = button('Рассчитать по двум эхо', 'button primary');
  const cancel = button('Отмена');
  // Undoes the shift of `seriesList`. With the prompt selected the index is -1, which reads as
  // undefined.
  const seriesIn = (list: HTMLSelectElement) => candidates[list.selectedIndex - 1];

  function chosen(): Choice | undefined {
    const [a, b] = [seriesIn(first), seriesIn(second)];
    return a && b && [a, b];
  }

  // For a linked series, replaces whatever the other list held with another echo of its group. If
  // that echo is not among the candidates, the other list falls back to the prompt. An unlinked
  // series leaves the other list alone.
  function bringSibling(from: HTMLSelectElement, to: HTMLSelectElement): void {
    const series = seriesIn(from);
    if (series && linkedDual(series))
      to.selectedIndex = candidates.indexOf(series.echoGroup!.find((echo) => echo !== series)!) + 1;
  }

  // Derives both buttons and the status line from the two lists, so it must run after every change
  // to them. Comparison needs `goTogether`; calculation needs a pair from `pairOf`.
  function update(): void {
    const choice = chosen();
    show.disabled = !choice || !goTogether(...choice);
    calculate.disabled = !choice || !pairOf(choice);
    // The line stays hidden until both lists are filled, and again once calculation is possible.
    // In between it tells either that the two do not go together or that they can only be
    // compared.
    status.hidden = !choice || !calculate.disabled;
    status.textContent = show.disabled
      ? 'Выберите два разных эха одного сбора.'
      : 'Доступно сравнение. Пара для расчёта доли жира не подтверждена.';
  }

  // The choice is read again on the click, and nothing happens if the study of either series is no
  // longer open. It is remembered before the dialog closes, so that the next opening starts from
  // it. The action runs last, through `runReported`, with the pair worked out anew.
  function accept(act: (choice: Choice, pair: EchoPair | null) => unknown): void {
    const choice = chosen();
    if (!choice?.every(studyOf)) return;
    liver.manualSelection = choice;
    modal.close();
    void runReported(() => act(choice, pairOf(choice)));
  }

  const modal = openModal({
    title: 'Два эха: ручной выбор',
    className: 'liver-pair',
    content: [
      el(
        'p',
        {},
        'Выберите два эха одного сбора. Если они записаны в одну серию, второе эхо подставится автоматически.',
      ),
      el('label', {}, 'Первое эхо', first),
      el('label', {}, 'Второе эхо', second),
      status,
      el('div', { className: 'answers' }, show, calculate, cancel),
    ],
  });
  for (const list of [first, second])
    list.onchange = () => {
      // Setting `selectedIndex` from code fires no `change` event, so the two lists cannot set
      // each other off in a loop, and `update` has to be called by hand.
      bringSibling(list, list === first ? second : first);
      update();
    };
  show.onclick = () => accept(compare);
  // `buildDual` gets the echoes in the order of the pair, in phase first, whichever list each was
  // chosen in.
  calculate.onclick = () => accept((_, pair) => pair && buildDual(pair.ip, pair.op));
  cancel.onclick = modal.close;
  bindDialogKeys(modal.element, modal.close);
  // Only an empty second list is filled in, so a remembered manual choice is not overwritten. This
  // comes before the first `update`, which reads both lists.
  if (!seriesIn(second)) bringSibling(first, second);
  update();
  // Focus goes to the list that still needs an answer: the second one if the first is already
  // filled.
  (seriesIn(first) ? second : first).focus();
}
