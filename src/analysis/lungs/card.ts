/** The viewer's one card for numbers computed from a CT. It goes and comes back with the series that it speaks of. */
import './card.css';
import type { SeriesRecord } from '../../base/records/series.ts';
import { T } from '../../i18n/language.ts';
import { calcNote } from '../../kit/calcNote/calcNote.ts';
import { byId, el } from '../../kit/dom.ts';
import { dragPanel, placeInWindow } from '../../kit/floating.ts';
import { showStatus } from '../../kit/status/status.ts';
import { ifMeasured } from '../../kit/wording/numbers.ts';
import { app } from '../../viewer/display/app.ts';
import { viewerEvents } from '../../viewer/display/events.ts';
import { setLayer } from '../../viewer/display/frame/layers.ts';
import { numberedSeriesTitle } from '../../viewer/display/names.ts';
import { lungResult, paintHighlight, setLungResult, showHighlight } from './highlight.ts';

type Rows = (readonly [label: string, value: string])[];

export interface CardContent {
  title: string;
  /** The line above the rows in the copied text. */
  copyTitle: string;
  rows: Rows;
  /** Reads the rows anew after measurements have changed; nothing once the measurement is gone. */
  measured?: () => Rows | undefined;
  /** What makes the numbers doubtful. */
  doubts?: string[];
  /** How the numbers were computed. They are not copied. */
  notes?: string[];
  /** With the switch of the lung highlight. */
  highlight?: boolean;
}

const element = el('aside', { id: 'ct-auto-card', className: 'card', hidden: true });
const table = el('table');
let owner: SeriesRecord | null = null;
let shown: CardContent | null = null;

const studyUidOf = (series: SeriesRecord | null) => series?.images[0]?.studyUid;

export const isStudyShown = (series: SeriesRecord): boolean =>
  app.viewports.some((viewport) => studyUidOf(viewport.series) === studyUidOf(series));

/** By the UID: a series gets a new record when its study grows. */
export const isSeriesShown = ({ uid }: SeriesRecord): boolean =>
  app.viewports.some(({ series }) => series?.uid === uid);

/** Its numbers would be taken for those of another series. With the study they are forgotten. */
function followShown(): void {
  const lungs = lungResult();
  if (lungs && !isStudyShown(lungs.series)) setLungResult(null);
  if (owner && !isStudyShown(owner)) {
    owner = shown = null;
    setLungResult(null);
  }
  element.hidden = !shown || !owner || !isSeriesShown(owner);
  followMeasurement();
}

function button(action: 'show' | 'copy' | 'close', name: string, run: (pressed: HTMLElement) => void): HTMLElement {
  const made: HTMLButtonElement = el('button', { type: 'button', className: 'button', onclick: () => run(made) }, name);
  made.dataset.ca = action;
  return made;
}

function highlightButton(): HTMLElement {
  const made = button('show', 'Подсветка', (pressed) => {
    showHighlight(!lungResult()?.show);
    pressed.ariaPressed = String(!!lungResult()?.show);
  });
  made.title = 'Показать на срезах: лёгкие голубым, участки ниже −950 HU песочным';
  made.ariaPressed = String(!!lungResult()?.show);
  return made;
}

async function copy({ copyTitle, rows, doubts = [] }: CardContent): Promise<void> {
  const lines = [copyTitle, ...rows.map(([label, value]) => ifMeasured`${T(label)}: ${T(value)}`), ...doubts].filter(
    Boolean,
  );
  await api.net.copy(lines.map((line) => T(line)).join('\n'));
  showStatus('Скопировано');
}

function close(): void {
  shown = null;
  element.hidden = true;
  showHighlight(false);
}

const fillTable = (rows: Rows): void =>
  table.replaceChildren(...rows.map(([label, value]) => el('tr', {}, el('th', {}, label), el('td', {}, value))));

/** What the doctor has corrected by hand is what the card tells and copies. */
function followMeasurement(): void {
  if (element.hidden || !shown?.measured) return;
  const rows = shown.measured();
  if (!rows) close();
  else if (String(rows) !== String(shown.rows)) {
    shown.rows = rows;
    fillTable(rows);
  }
}

function header(title: string, series: SeriesRecord): HTMLElement {
  const name = el('span', { className: 'no-i18n' }, numberedSeriesTitle(series));
  const made = el('header', {}, el('b', {}, title), name, el('span', {}, 'справочный расчёт · сверьте со срезами'));
  made.title = 'Потяните, чтобы увидеть срез под карточкой';
  made.addEventListener('pointerdown', (press) => dragPanel(element, press));
  return made;
}

/** Replaces what the card showed. */
export function card(content: CardContent, series: SeriesRecord): void {
  const { title, rows, doubts = [], notes = [], highlight } = content;
  owner = series;
  shown = content;
  fillTable(rows);
  element.replaceChildren(
    header(title, series),
    table,
    ...[...doubts, ...notes].map((note) => el('p', {}, note)),
    el(
      'footer',
      {},
      highlight && highlightButton(),
      button('copy', 'Копировать', () => void copy(content)),
      button('close', 'Закрыть', close),
    ),
  );
  calcNote(element);
  // Nothing on this card would switch it off.
  if (!highlight) showHighlight(false);
  element.ariaLabel = title;
  if (!element.isConnected) byId('grid').after(element);
  followShown();
}

addEventListener('resize', () => {
  if (element.style.left && !element.hidden) placeInWindow(element, element.offsetLeft, element.offsetTop);
});
viewerEvents.on('measurementsChanged', followMeasurement);
viewerEvents.on('shownChanged', followShown);
setLayer('lungHighlight', paintHighlight);
