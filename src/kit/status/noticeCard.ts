/**
 * The card in the corner on which the window makes an offer or tells what it did by itself. There is one, so notices
 * wait for each other: none goes away unseen because another came.
 */
import { byId, el } from '../dom.ts';

export interface Notice {
  /** A newer notice of the same kind takes the place of the older. */
  kind: string;
  /** How long it stays. */
  ms: number;
  /** It waits until the doctor has time, and others are shown before it. */
  givesWay?: true;
  content: (Node | string)[];
  /** False once the notice means nothing any more, shown or not: it speaks of a study that has left the screen. */
  holds?(): boolean;
}

let shown: Notice | null = null;
let waiting: Notice[] = [];
let timer = 0;

/** Nobody sees a notice of a hidden window: its time begins when the doctor comes back. */
function startTimer(): void {
  clearTimeout(timer);
  const notice = shown;
  if (document.hidden) document.addEventListener('visibilitychange', startTimer, { once: true });
  else if (notice) timer = window.setTimeout(() => hideNotice(notice.kind), notice.ms);
}

function present(notice: Notice | undefined): void {
  shown = notice ?? null;
  const card = byId('toast');
  card.hidden = !notice;
  card.replaceChildren(...(notice?.content ?? []));
  startTimer();
}

export function showNotice(notice: Notice): void {
  if (notice.holds?.() === false) return;
  waiting = waiting.filter(({ kind }) => kind !== notice.kind);
  if (shown && shown.kind !== notice.kind) {
    waiting.push(shown.givesWay ? shown : notice);
    if (!shown.givesWay) return;
  }
  present(notice);
}

/** Also takes back a notice that still waits. */
export function hideNotice(kind: string): void {
  waiting = waiting.filter((notice) => notice.kind !== kind);
  if (shown?.kind === kind) present(waiting.shift());
}

/** Takes back the notices that no longer hold, also those that still wait. */
export function reviewNotices(): void {
  for (const { kind, holds } of [shown, ...waiting].filter((notice) => notice !== null))
    if (holds?.() === false) hideNotice(kind);
}

/** A button of a notice; the notice goes with the click. */
export function noticeButton(kind: string, text: string, run: () => void, className = 'button'): HTMLButtonElement {
  const button = el('button', { type: 'button', className, textContent: text });
  button.addEventListener('click', () => {
    hideNotice(kind);
    run();
  });
  return button;
}

export function noticeClose(kind: string, run = () => {}): HTMLButtonElement {
  const button = noticeButton(kind, '✕', run, 'notice-close');
  button.title = 'Скрыть';
  return button;
}
