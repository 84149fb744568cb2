/** What was said and done, newest first. Each entry can be taken out of the text by itself. */
import './history.css';
import type { ReportLogEntry } from '../../base/records/report.ts';
import { el } from '../../kit/dom.ts';
import { outOfSections } from '../editor/dictatedSections.ts';
import { extensions, type HistoryItem, onPanelChange, reportEvents } from '../editor/extensions.ts';
import { changed } from '../editor/saving.ts';
import { sectionView } from '../editor/sections.ts';
import { shownReport } from '../editor/state.ts';
import { snapshot } from '../editor/undo.ts';
import { action } from '../elements/dialogs.ts';
import { panelDocument, setLabel, tell, ui, words } from '../elements/elements.ts';

/** Cuts out the last place where the text stands whole. */
function cutOut(part: HTMLElement, text: string): boolean {
  part.normalize();
  const walker = panelDocument().createTreeWalker(part, NodeFilter.SHOW_TEXT);
  let found: Text | undefined;
  while (walker.nextNode()) if (walker.currentNode.nodeValue?.includes(text)) found = walker.currentNode as Text;
  found?.deleteData(found.data.lastIndexOf(text), text.length);
  return found !== undefined;
}

function removeText(entry: ReportLogEntry): void {
  const report = shownReport();
  if (!report?.log.includes(entry)) return;
  snapshot();
  const part = sectionView(entry.sec)?.said;
  const removed = outOfSections(entry.text) || (part && cutOut(part, entry.ins));
  report.log = report.log.filter((other) => other !== entry);
  changed();
  tell(
    removed
      ? 'Фраза убрана из текста. Остальное на месте'
      : 'Этот текст уже изменён руками: поправьте его прямо в разделе. Из списка он убран',
  );
}

function histItems(): HistoryItem[] {
  const report = shownReport();
  if (!report) return [];
  const said = report.log.map((entry) => ({
    at: entry.at,
    title: entry.title ?? words(`«${entry.text}»`),
    detail: `в раздел «${report.sections[entry.sec]?.t ?? ''}»`,
    remove: () => removeText(entry),
  }));
  // Reversed first, so that of two entries of one moment the later stands above.
  return [...said, ...(extensions.assistant?.items() ?? [])].reverse().sort((a, b) => b.at - a.at);
}

const cross = (title: string, run: () => void) => Object.assign(action('✕', run, 'plain'), { title, ariaLabel: title });

const list = el('ul');
const popup = el(
  'section',
  { id: 'report-history', className: 'rep-history', hidden: true },
  el(
    'header',
    {},
    el('h3', {}, 'История: сказанное и сделанное'),
    cross('Закрыть', () => show(false)),
  ),
  el(
    'p',
    { className: 'quiet' },
    'По порядку, новое сверху. Крестик убирает только эту фразу или действие, остальное остаётся.',
  ),
  list,
);
const opener = Object.assign(
  action('', () => show(Boolean(popup.hidden)), 'plain rep-detailed'),
  {
    id: 'report-history-button',
    title: 'Все фразы и действия по порядку. Любую можно убрать отдельно',
  },
);

const count = () => (shownReport()?.log.length ?? 0) + (extensions.assistant?.items().length ?? 0);

function renderHist(): void {
  setLabel(opener, count() ? `История (${count()})` : 'История');
  opener.ariaExpanded = String(!popup.hidden);
  if (popup.hidden) return;
  const rows = histItems().map(({ title, detail, remove }) =>
    el(
      'li',
      {},
      el('p', {}, el('b', {}, title), ' ', el('span', { className: 'quiet' }, detail)),
      cross('Убрать это', remove),
    ),
  );
  list.replaceChildren(...(rows.length ? rows : [el('li', {}, 'Пока пусто: здесь появятся ваши фразы.')]));
}

function show(shown: boolean): void {
  popup.hidden = !shown;
  renderHist();
}

export function startHistory(): void {
  extensions.history = {
    get count() {
      return count();
    },
    toggle: () => show(Boolean(popup.hidden)),
  };
  ui.slots.barEnd.append(opener);
  ui.slots.overlay.append(popup);
  onPanelChange(renderHist);
  reportEvents.on('replaced', () => show(false));
}
