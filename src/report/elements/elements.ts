/** The panel's elements. It may stand in a window of its own, so its document is always asked for anew. */
import './panel.css';
import { T } from '../../i18n/language.ts';
import { el } from '../../kit/dom.ts';
import { lineDrawing } from '../../kit/menu/pictures.ts';
import { showStatus } from '../../kit/status/status.ts';
import { PANEL_NAME } from './panelName.ts';

export const button = (label: string, title = '', className = ''): HTMLButtonElement =>
  el('button', { type: 'button', className: `button ${className}`.trim(), ...(title && { title }) }, label);

function iconButton(id: string, drawing: string): HTMLButtonElement {
  return Object.assign(button('', '', 'plain rep-icon'), { id, innerHTML: lineDrawing(drawing) });
}

/** The doctor's own words, which are never translated. */
export const words = (text: string, className = ''): HTMLElement =>
  el('span', { className: `no-i18n ${className}`.trim() }, text);

/** Writes a label only when it differs: the page translates it anew after every write. */
export function setLabel(element: HTMLElement, text: string): void {
  if (element.dataset.label === text) return;
  element.dataset.label = text;
  element.textContent = text;
}

const withId = <E extends HTMLElement>(id: string, element: E) => Object.assign(element, { id });
const box = (className: string, ...children: (Node | string)[]) => el('div', { className }, ...children);
const slot = (name: string) => box(`rep-slot rep-slot-${name}`);

const parts = {
  grip: el('div', {
    className: 'rep-grip',
    role: 'separator',
    tabIndex: 0,
    title: 'Потяните здесь, чтобы изменить ширину описания',
    ariaLabel: 'Ширина панели описания',
    ariaOrientation: 'vertical',
  }),
  name: el('h2', { className: 'rep-name' }, PANEL_NAME),
  template: withId('report-template', button('', 'Выбрать шаблон или добавить свой', 'plain rep-template')),
  templateName: el('b', { className: 'no-i18n' }),
  float: iconButton('report-float', '<rect x="3" y="5" width="18" height="14" rx="2"/><path d="M3 9h18"/>'),
  detach: iconButton('report-detach', '<path d="M10 5H4v15h15v-6M14 4h6v6M20 4l-9 9"/>'),
  close: Object.assign(iconButton('report-close', '<path d="m6 6 12 12M18 6 6 18"/>'), {
    title: 'Закрыть',
    ariaLabel: 'Закрыть',
  }),
  study: el('p', { id: 'report-study', className: 'no-i18n' }),
  /** Turns the report to the study that the doctor looks at. */
  turn: withId(
    'report-turn',
    button('Описать исследование', 'Описание останется при своём исследовании, пока вы не нажмёте эту кнопку'),
  ),
  turnDate: words(''),
  /** Holds the tools of the structure while titles are edited. */
  editBar: box('rep-edit-bar'),
  sections: withId('report-sections', box('rep-sections')),
  typed: el('input', {
    id: 'report-typed',
    type: 'text',
    className: 'field rep-typed',
    autocomplete: 'off',
    placeholder: 'Или напечатайте',
    title: 'Напечатайте фразу так, как сказали бы вслух, и нажмите Enter',
  }),
  autotext: el('select', { id: 'report-autotext', className: 'field rep-autotext', ariaLabel: 'Автотексты' }),
  waiting: withId('report-waiting', button('', 'Вставить последнее измерение в текст раздела', 'rep-waiting')),
  assistantSwitch: el('input', { type: 'checkbox' }),
  undo: withId('report-undo', button('Отменить', 'Отменить последнее действие в описании', 'plain rep-undo')),
  copy: withId('report-copy', button('Копировать описание', '', 'primary')),
  word: withId('report-word', button('Открыть в Word')),
  frames: button('', '', 'rep-detailed'),
  note: button('В заметки', 'Добавить описание в заметки исследования', 'rep-detailed'),
  restart: button('Начать описание заново…', '', 'rep-detailed'),
  more: withId(
    'report-more',
    button(
      'Ещё',
      'Шаблон, снимки для Word, заметки, история, печать вместо диктовки, подробный режим',
      'plain rep-more',
    ),
  ),
  /** The viewer's status line may be on another screen. */
  status: el('output', { className: 'rep-status' }),
};

/** Empty places for dictation, drafts, the history and the assistant, from top to bottom. They take no room until they are filled. */
const slots = {
  /** State lines, dictation modes, the round button, the free-dictation box. */
  aboveText: slot('above'),
  /** The dictation beside its draft; above it in a narrow panel. */
  sourceColumn: slot('source'),
  assistantColumn: withId('report-assist', slot('assistant')),
  /** The review of a draft. */
  belowText: slot('below'),
  barStart: slot('inline'),
  barEnd: slot('inline'),
  footStart: slot('inline'),
  /** Over everything else, such as the history. */
  overlay: slot('inline'),
};

const header = el('header', { className: 'rep-header' });
const assistantRow = el('label', { className: 'check rep-detailed' });
const root = el('aside', {
  id: 'report',
  className: 'side-panel right rep-panel',
  hidden: true,
  tabIndex: -1,
  ariaLabel: 'Описание исследования',
});

export const ui = { ...parts, root, header, assistantRow, slots };

export const isOpen = (): boolean => !root.hidden;
export const panelDocument = (): Document => root.ownerDocument;
export const panelWindow = () => root.ownerDocument.defaultView ?? window;
export const isDetached = (): boolean => root.ownerDocument !== document;

/** Keys pressed there are for its text. */
export function isTypedInto(target: EventTarget | null): boolean {
  const element = target as HTMLElement | null;
  return Boolean(element?.isContentEditable || element?.matches?.('input, textarea, select'));
}

/** The caret goes too: left in editable text, it would go on taking what is typed. */
export function leaveField(field: HTMLElement): void {
  field.blur();
  panelDocument().getSelection()?.removeAllRanges();
}

/** Tells the doctor how an action went. Each sentence is translated by itself. */
export function tell(...sentences: string[]): void {
  const text = sentences
    .filter(Boolean)
    .map((sentence) => T(sentence))
    .join(' ');
  showStatus(text);
  if (isDetached()) parts.status.textContent = text;
}

export const DRAFT_FIRST = 'Сначала примите черновик или нажмите «Вернуть как было».';
export const STUDY_FIRST = 'Сначала откройте исследование';
