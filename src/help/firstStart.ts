/** What the database window says unasked: how to begin at the first start, and what is new after an update. */
import './help.css';
import type { ReleaseNotes } from '../base/records/program.ts';
import { type Modal, openModal } from '../kit/dialogs/modal.ts';
import { whenFree } from '../kit/dialogs/whenFree.ts';
import { button, el } from '../kit/dom.ts';
import { loadPref, savePref } from '../kit/preferences/preferences.ts';
import { provide } from '../kit/registry.ts';
import { entriesSince, headingOf, titleOf } from './releaseNotes.ts';
import { followDemoProgress, offerTutorial, tutorStart } from './tutorial/tutorStart.ts';

declare module '../kit/registry.ts' {
  interface PageModules {
    WhatsNew: {
      /** Also when the doctor has seen the news. */
      open(): void;
      howToStart(): void;
    };
  }
}

/**
 * The version whose news was last shown or skipped. Empty means a first start.
 */
const SEEN = 'osr_seen_version';
const OFFERED = 'osr_tutor_offered';
const NEWS_MS = 600;
/**
 * Counted from the start of the window, like NEWS_MS, which is why greet subtracts the one from
 * the other: 1900 ms remain.
 */
const OFFER_MS = 2500;
const LARGE = 1.25;

const HINTS = [
  'Перетащите папку, диск или архив с исследованием в окно базы и выберите действие. Кнопка «Открыть папку» сразу показывает снимки с диска.',
  'Колесо мыши листает срезы. Левая кнопка меняет яркость и контраст, правая — масштаб. Что стоит на кнопках мыши сейчас, всегда написано внизу окна.',
  'Задержите указатель на любой кнопке — появится подсказка, что она делает.',
  'Мелко? Нажмите «Крупнее» здесь. Вернуть размер можно в «Настройки → Размер всего интерфейса».',
];

/**
 * The one dialog shared by the hints and the news. It is kept after closing, so whether it is
 * showing is asked of its element.
 */
let dialog: Modal | undefined;

const bullets = (items: string[]) => el('ul', {}, ...items.map((item) => el('li', {}, item)));

/**
 * Replaces a dialog that is still open, so two never lie on top of each other.
 */
function openDialog(title: string, list: HTMLElement[], buttons: HTMLElement[] = []): void {
  dialog?.close();
  const ok = button('Понятно', () => dialog?.close(), { id: 'wn-ok', className: 'button primary' });
  const content = [el('div', { id: 'wn-list' }, ...list), el('div', { className: 'answers' }, ...buttons, ok)];
  dialog = openModal({ title, className: 'wn-dialog', content });
  dialog.element.id = 'wn-dialog';
  // Keeps keys pressed in the dialog from bubbling up to handlers of the page.
  dialog.element.onkeydown = (event) => event.stopPropagation();
  ok.focus();
}

/**
 * The button goes to and fro between normal and large. Its label follows the size that the
 * settings answer with, so it is also right when the size was changed elsewhere before.
 */
function sizeButton(): HTMLElement {
  let isLarge = false;
  const follow = (size: number) => {
    isLarge = size >= LARGE;
    toggle.textContent = isLarge ? 'Обычный размер' : 'Крупнее';
  };
  const toggle = button('Крупнее', () => api.settings.zoom(isLarge ? 1 : LARGE).then(follow), { id: 'wn-big' });
  void api.settings.zoom().then(follow);
  return toggle;
}

/**
 * Counts as the offer of the tutorial, since the dialog has a button for it. Without the mark
 * offerOnce would ask a second time.
 */
function howToStart(): void {
  savePref(OFFERED, '1');
  const startTutorial = () => {
    dialog?.close();
    void tutorStart(true);
  };
  const tutorial = button('Пройти обучение', startTutorial, { id: 'wn-tutor' });
  openDialog('Как начать', [bullets(HINTS)], [sizeButton(), tutorial]);
}

/**
 * The version is noted even when there is nothing to show, so the next start compares with the
 * current one.
 */
function showNotes(notes: ReleaseNotes, entries: ReleaseNotes['list']): void {
  savePref(SEEN, notes.version);
  if (!entries.length) return;
  const list = entries.flatMap((entry) => {
    const heading = headingOf(entry, entries);
    return heading ? [el('h3', {}, heading), bullets(entry.items)] : [bullets(entry.items)];
  });
  openDialog(titleOf(notes), list);
}

function offerOnce(): void {
  // An open dialog puts the offer off without marking it as made, so a later start can make it.
  if (loadPref(OFFERED, '') === '1' || dialog?.element.open) return;
  savePref(OFFERED, '1');
  offerTutorial();
}

/**
 * Without notes, or with quiet ones, nothing is shown and nothing saved. A known earlier version
 * leads to the news, none at all to the hints.
 */
async function greet(): Promise<void> {
  const notes = await api.whatsNew();
  if (!notes || notes.quiet) return;
  setTimeout(offerOnce, OFFER_MS - NEWS_MS);
  const seen = loadPref(SEEN, '');
  if (seen) return whenFree(() => showNotes(notes, entriesSince(notes, seen)));
  // Saved before the hints are shown, so the next start is no longer a first one. The hints take
  // the place of the news here.
  savePref(SEEN, notes.version);
  savePref('osr_mouse_ask', '1');
  whenFree(howToStart);
}

export function startFirstHour(): void {
  // Asked for by hand, the newest entry in the list's order is shown whatever has been seen, and
  // alone, so it gets no heading.
  const open = () => void api.whatsNew().then((notes) => notes && showNotes(notes, notes.list.slice(0, 1)));
  provide('WhatsNew', { open, howToStart });
  provide('TutorStart', tutorStart);
  api.demo.onProgress(followDemoProgress);
  setTimeout(greet, NEWS_MS);
}
