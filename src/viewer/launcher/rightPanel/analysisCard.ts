/** The card under the analysis button of the full view: the programs for the study and the tools for the series. */
import { clamp } from '../../../base/numbers.ts';
import type { StudyRecord } from '../../../base/records/series.ts';
import type { StudyProgram } from '../../../database/opening/studyPrograms.ts';
import { hasPhases, isDsc } from '../../../dicom/recognising/dynamics.ts';
import { byId, el } from '../../../kit/dom.ts';
import { closeMenus } from '../../../kit/menu/oneMenu.ts';
import { app } from '../../display/app.ts';
import { studyOf } from '../../display/openStudies.ts';
import { launcherIcon } from '../icons.ts';
import { analysisItems, runAnalysis } from '../offers.ts';
import type { AnalysisItem } from '../programEntry.ts';
import { openStudyWindow } from '../programWindow.ts';
import { optionsFor, programList } from './programList.ts';

/**
 * The card's least distance in pixels from the window's edges. In a low window LEAST_HEIGHT goes
 * before it, so the card may then reach past the bottom edge.
 */
const MARGIN = 8;
const LEAST_HEIGHT = 120;
const NO_TOOLS = 'Для этой серии инструментов анализа нет. Они появляются у DWI, карт ADC и DCE.';

const card = () => byId('analysis-pop');
const opener = () => byId('btn-analysis');

const closeButton = el('button', { type: 'button', className: 'button plain', title: 'Закрыть' }, '✕');
const programs = el('div', { className: 'rp-programs' });
const tools = el('div', { className: 'rp-tools' });
const toolsBlock = el('details', {}, el('summary', {}, 'Инструменты этой серии'), tools);

/** What the two lists were built for. */
let listed: { study: StudyRecord | undefined; key: string } | null = null;
/**
 * The tools that were last rendered, as JSON. Closing the card leaves it alone, unlike `listed`,
 * so an unchanged set of tools keeps its buttons.
 */
let toolsKey = '';

const activeStudy = () => studyOf(app.active?.series);
/**
 * The first program button that can be pressed. Group headings are no form controls, so `:enabled`
 * passes over them as it does over disabled buttons.
 */
const enabledProgram = (selector = '') => programs.querySelector<HTMLElement>(`${selector}:enabled`);

/**
 * Clearing `listed` makes the next opening build the programs anew. Focus goes back to the opener
 * only on request: after a press elsewhere it belongs to what was pressed.
 */
export function closeAnalysis(focusButton = false): void {
  if (card().hidden) return;
  card().hidden = true;
  listed = null;
  opener().ariaExpanded = 'false';
  if (focusButton) opener().focus();
}

/**
 * A button may outlive the study that it was built for, so the study and its options are checked
 * again at the press. If either no longer fits, the list is rebuilt and the card stays open.
 */
function startProgram(row: StudyProgram): void {
  const study = activeStudy();
  const options = study === listed?.study ? optionsFor(row, study) : null;
  if (!options) {
    listed = null;
    renderPrograms();
    return;
  }
  // A row without a mode gets empty options and opens no window, so focus returns to the opener.
  closeAnalysis(!row.mode);
  if (study && row.mode) void openStudyWindow(study, { ...options, mode: row.mode, run: row.run });
}

function renderPrograms(): void {
  const study = activeStudy();
  // Changes when a series comes, goes or gains images: series a with 20 images and b with 5 give
  // "a:20,b:5".
  const key = study?.series.map(({ uid, images }) => `${uid}:${images.length}`).join() ?? '';
  if (listed && listed.study === study && listed.key === key) return;
  listed = { study, key };
  // Replacing the children removes the focused button, so its program is remembered and found
  // again among the new ones.
  const focused = programs.querySelector<HTMLElement>(':focus')?.dataset.program;
  programs.replaceChildren(...programList(study, startProgram));
  if (focused) (enabledProgram(`[data-program="${focused}"]`) ?? enabledProgram() ?? closeButton).focus();
}

function toolButton({ id, icon, name, title, key }: AnalysisItem): HTMLElement {
  const label = el('span', {}, name, key && el('kbd', {}, key));
  const button = el(
    'button',
    { type: 'button', className: 'rp-prog' },
    launcherIcon(icon),
    label,
    el('small', {}, title),
  );
  button.dataset.offer = id;
  button.addEventListener('click', () => {
    closeAnalysis();
    runAnalysis(id);
  });
  return button;
}

function renderTools(): void {
  const items = analysisItems(app.active?.series);
  // JSON leaves out the `run` functions. Items that differ only there count as equal, which
  // suffices because a button passes on just its id.
  const key = JSON.stringify(items);
  if (key === toolsKey) return;
  toolsKey = key;
  tools.replaceChildren(...(items.length ? items.map(toolButton) : [el('p', { className: 'rp-empty' }, NO_TOOLS)]));
}

/**
 * The panel calls this at each redraw of its own, so a hidden card returns at once. The card hangs
 * under its opener and closes when that is not visible.
 */
export function refreshCard(): void {
  if (card().hidden) return;
  if (app.view !== 'full' || !opener().checkVisibility()) closeAnalysis();
  else {
    renderPrograms();
    renderTools();
  }
}

function place(): void {
  const { hidden, style, offsetWidth } = card();
  if (hidden) return;
  const { left, bottom } = opener().getBoundingClientRect();
  const top = bottom + 4;
  // With a window 1000 wide and a card of 300, the left edge stays between 8 and 692. A card wider
  // than the window starts at 8.
  style.left = `${clamp(left, MARGIN, Math.max(MARGIN, innerWidth - offsetWidth - MARGIN))}px`;
  style.top = `${top}px`;
  // With the opener's bottom at 60 in a window 800 high, the top is 64 and the height at most 728.
  style.maxHeight = `${Math.max(LEAST_HEIGHT, innerHeight - top - MARGIN)}px`;
}

/** A second press closes the card, as it does a menu. */
export function openAnalysis(): void {
  if (!card().hidden) {
    closeAnalysis(true);
    return;
  }
  closeMenus();
  card().hidden = false;
  opener().ariaExpanded = 'true';
  // Must follow the unhiding, since it skips a hidden card, and precede the search for a tool
  // button below, which needs the tools rendered.
  refreshCard();
  const series = app.active?.series;
  const curve = series && hasPhases(series) && !isDsc(series) && tools.querySelector<HTMLElement>('[data-offer="tic"]');
  // Unfolded before the focus moves, because a button inside closed details can't take it.
  toolsBlock.open = !!curve;
  place();
  (curve || enabledProgram())?.focus();
}

export function startAnalysisCard(): void {
  Object.assign(card(), { role: 'dialog', ariaLabel: 'Анализ' });
  card().append(el('header', {}, el('h3', {}, 'Открыть в'), closeButton), programs, toolsBlock);
  // The block ends the card, so in a low window it would unfold out of sight.
  toolsBlock.addEventListener('toggle', () => toolsBlock.open && toolsBlock.scrollIntoView({ block: 'nearest' }));
  closeButton.addEventListener('click', () => closeAnalysis(true));
  // Escape closes the card alone: the event doesn't reach handlers further up the page.
  card().addEventListener('keydown', (event) => {
    if (event.key !== 'Escape') return;
    event.stopPropagation();
    closeAnalysis(true);
  });
  // The opener counts as inside. Otherwise its mousedown would close the card and the click that
  // follows would open it again.
  const closeOutside = ({ target }: Event) => {
    if (target instanceof Node && !card().contains(target) && !opener().contains(target)) closeAnalysis();
  };
  // Capturing, so that an element which stops its own mousedown still closes the card. The focusin
  // listener covers leaving by keyboard.
  addEventListener('mousedown', closeOutside, true);
  addEventListener('focusin', closeOutside);
  addEventListener('resize', place);
}
