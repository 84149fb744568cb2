/** The series column: what is open in this window, by patient and study, with a picture of every series. */

import './column.css';
import type { PatientRecord, SeriesRecord } from '../../../base/records/series.ts';
import { button, el } from '../../../kit/dom.ts';
import { icon } from '../../../kit/look/icons.ts';
import { followPref, pref } from '../../../kit/preferences/preferences.ts';
import { provide, use } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { allSeries, shownStudy, studiesByDate } from '../../display/openStudies.ts';
import { onRefreshUi, refreshUi } from '../../display/redraw.ts';
import type { Shown } from '../../display/shown.ts';
import { Viewport } from '../../display/viewport.ts';
import { closeStudy } from '../closeStudy.ts';
import { listedUnder } from '../seriesFolders.ts';
import { acceptSeries } from '../viewports/drops.ts';
import { openGroup } from '../viewports/openGroup.ts';
import { breastTurn } from './breastTurn.ts';
import { foldByView, foldOrUnfoldAll, hasHeader, markFolded, patientFold, studyFold } from './folding.ts';
import { markPicked, takePicked } from './picking.ts';
import { patientGroup, studyGroup } from './studyGroup.ts';

/**
 * closeStudy.ts calls the list through this registry with `use('renderSeriesList')`, while this
 * module imports closeStudy.ts directly. An import back from there would make a cycle.
 */
declare module '../../../kit/registry.ts' {
  interface PageModules {
    renderSeriesList: typeof renderSeriesList;
    Support: { open(): void };
    breastTurn: typeof breastTurn;
  }
}

const column = () => document.getElementById('series');

function closeShown(): void {
  const study = shownStudy();
  if (study) void closeStudy(study);
}

/**
 * takePicked also clears the selection, so a second press finds nothing and opens nothing. The
 * members come in column order, and the topmost becomes the main one.
 */
function openPicked(): void {
  const members = takePicked();
  if (members.length) openGroup({ id: '', kind: 'pick', main: members[0]!, members });
}

function supportButton(): HTMLElement {
  const title = 'Сообщить о проблеме, задать вопрос или предложить идею — сообщение придёт разработчику';
  const support = button('', () => use('Support')?.open(), { className: 'sc-support', title });
  support.append(icon('support'), 'Поддержка');
  return support;
}

/**
 * The texts here are only a start. markPicked later puts the count on «▦ Окна» and hides it below
 * two picked series, and markFolded sets the wording of the fold button. Both look these buttons
 * up in the page, so they have to run after the bar is inserted.
 */
function bar(): HTMLElement {
  return el(
    'div',
    { className: 'sc-bar' },
    button('✕ Закрыть исследование', closeShown, {
      className: 'sc-close-study',
      title: 'Закрыть исследование из выбранного окна. Окна, срезы и измерения сохранятся — откроется как было',
    }),
    use('Support') && supportButton(),
    button('▦ Окна', openPicked, {
      className: 'sc-picked',
      title: 'Открыть выбранные серии, каждую в своём окне (Esc — снять выбор)',
    }),
    app.studies.length > 1 && button('Свернуть всё', foldOrUnfoldAll, { className: 'sc-fold-all' }),
  );
}

function patientElements(patient: PatientRecord): HTMLElement[] {
  // Whether there is a header can change between two renderings. With two patients open, one with
  // two studies is folded under its own key. Close the other patient and the header goes, so that
  // key is exchanged for the keys of both studies and they stay folded.
  const inGroup = hasHeader(patient);
  // Without a header of its own a folded patient is folded study by study.
  if (!inGroup && app.collapsed.delete(patientFold(patient)))
    for (const study of patient.studies) app.collapsed.add(studyFold(study));
  const studies = studiesByDate(patient).map(studyGroup);
  return inGroup ? [patientGroup(patient, studies)] : studies;
}

const EMPTY = 'Откройте папку с МРТ-исследованием (⌘O). Следующие папки добавляются к открытым';

export function renderSeriesList(): void {
  const panel = column();
  if (!panel) return;
  // Read before the old buttons are replaced, because removing the focused one loses the focus.
  const focused = document.activeElement?.closest<HTMLElement>('#series .sc-pacs')?.dataset.study;
  // folderEntry fills this map while the column is built, so it must exist before that. Starting
  // anew drops the folders of closed studies.
  app.groups = new Map();
  const open = new Set(allSeries());
  // Series that are no longer open leave the selection, or the count on the button would include
  // them.
  for (const series of app.picked) if (!open.has(series)) app.picked.delete(series);
  if (app.pickAnchor && !open.has(app.pickAnchor)) app.pickAnchor = null;
  if (!app.studies.length) {
    panel.replaceChildren(el('p', { className: 'sc-empty', textContent: EMPTY }));
    viewerEvents.emit('columnEmptied');
    return;
  }
  // From here on the order matters: the two marking calls search the page for the new elements,
  // and refreshUi runs markActive, without which no new entry would be highlighted.
  panel.replaceChildren(bar(), ...app.patients.flatMap(patientElements));
  markFolded();
  markPicked();
  refreshUi();
  if (focused !== undefined) focusAgain(focused);
}

/** The button that started a refresh keeps the keyboard, unless the doctor has gone on. */
function focusAgain(study: string): void {
  requestAnimationFrame(() => {
    const button = column()?.querySelector<HTMLButtonElement>(`.sc-pacs[data-study="${CSS.escape(study)}"]`);
    if (button && !button.hidden && document.activeElement === document.body) button.focus();
  });
}

const entryOf = (series: SeriesRecord | null | undefined) => (series ? listedUnder(series).el : undefined);

/** A film goes through the phases of one folder. */
function placeOf(series: SeriesRecord | null): Element | undefined {
  const entry = entryOf(series);
  return entry?.closest('.sc-folder') ?? entry;
}

/**
 * Brings a series into sight when a viewport gets it. Only then: a doctor who looks through the column and picks a
 * viewport for the next series must not lose the place.
 */
function followShown(now: Shown, before: Shown): void {
  // Unfolding comes first, since an entry inside a folded study can't be scrolled to.
  foldByView(now, before);
  const place = placeOf(now.series);
  // Going from one phase to another in the same folder gives the same place, so the column doesn't
  // move.
  if (before.inViewports.some((series) => placeOf(series) === place)) return;
  const entry = entryOf(now.series);
  // An entry in a closed folder has no offsetParent; the folder itself is scrolled to instead.
  (entry?.offsetParent ? entry : place)?.scrollIntoView({ block: 'nearest' });
}

function markActive(): void {
  const shown = entryOf(app.active?.series);
  for (const { el: entry } of allSeries()) entry?.classList.toggle('active', entry === shown);
}

function applyThumbs(): void {
  const size = pref('osr_thumbs');
  document.body.classList.toggle('thumbs-m', size === 'm');
  document.body.classList.toggle('thumbs-s', size === 's');
}

/**
 * The first rendering comes last, so that its refreshUi already reaches markActive.
 */
export function startColumn(): void {
  provide('renderSeriesList', renderSeriesList);
  provide('breastTurn', breastTurn);
  Viewport.wiring.push(acceptSeries);
  followPref('osr_thumbs', applyThumbs);
  onRefreshUi(markActive);
  viewerEvents.on('shownChanged', followShown);
  renderSeriesList();
}
