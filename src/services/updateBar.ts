/** The strip at the bottom of a window in which an update is offered, followed and finished. */
import type { UpdateState } from '../base/records/program.ts';
import { el } from '../kit/dom.ts';

type Action = 'start' | 'install' | 'later';

interface Content {
  heading: string;
  text?: string;
  /** The first is the primary one. */
  buttons?: [text: string, action: Action][];
}

const FAILURES = {
  check: 'Не удалось проверить обновления',
  open: 'Не удалось открыть образ обновления',
  download: 'Не удалось загрузить обновление',
};

/**
 * Gives the words and buttons for a state, or undefined when there is nothing to show. "Manual"
 * means that the doctor installs from an image, so its "ready" state offers to open that image
 * through "start", while otherwise "install" restarts the program.
 */
function contentOf({ state, label, version, manual, stage }: UpdateState): Content | undefined {
  const name = label || version || '';
  const close: [string, Action] = ['Закрыть', 'later'];
  switch (state) {
    case 'available':
      return {
        heading: `Доступна новая версия Quillora ${name}`,
        text: manual
          ? 'Quillora скачает и откроет образ обновления'
          : 'Обновление займёт пару минут, работа и база сохранятся',
        buttons: [
          [manual ? 'Скачать' : 'Обновить', 'start'],
          ['Позже', 'later'],
        ],
      };
    case 'checking':
      return { heading: 'Проверяю обновление…' };
    case 'downloading':
      return { heading: `Загрузка Quillora ${name}…` };
    case 'ready':
      return {
        heading: `Новая версия ${name} загружена`,
        text: manual ? 'Перетащите Quillora в «Программы»' : 'Программа перезапустится и откроется уже обновлённой',
        buttons: manual ? [['Открыть образ', 'start'], close] : [['Перезапустить и обновить', 'install']],
      };
    case 'error':
      // "start" serves as the retry too. An error without a stage is worded as a failed download.
      return { heading: FAILURES[stage ?? 'download'], buttons: [['Попробовать снова', 'start'], close] };
    case 'none':
      return undefined;
  }
}

/**
 * A missing percentage shows as 0%.
 */
const progress = (percent = 0) =>
  el('span', { className: 'maker-progress' }, el('progress', { max: 100, value: percent }), `${percent}%`);

export function startUpdateBar(): void {
  const bar = el('div', {
    id: 'update-bar',
    className: 'card maker-strip',
    role: 'status',
    tabIndex: -1,
    hidden: true,
  });
  document.body.append(bar);
  /** For the life of this window, and for the offer only. */
  let putOff = false;

  // The first two only send a request; the bar changes when the next status arrives. Putting off
  // is local to this window and tells the main process nothing.
  const actions: Record<Action, () => void> = {
    start: () => void api.update.start(),
    install: () => void api.update.install(),
    later() {
      putOff = true;
      bar.hidden = true;
    },
  };

  function show(update: UpdateState | null): void {
    // Putting off hides the offer alone. If the update is started elsewhere, its download, its end
    // or its failure still appears here.
    const content = update && !(putOff && update.state === 'available') && contentOf(update);
    bar.hidden = !content;
    if (!update || !content) return;
    // Has to be read before the children are replaced, because removing the focused button loses
    // the focus.
    const keepsFocus = update.manual && bar.contains(document.activeElement);
    const buttons = (content.buttons ?? []).map(([text, action], place) =>
      el('button', { type: 'button', className: place ? 'button' : 'button primary', onclick: actions[action] }, text),
    );
    const words = el(
      'div',
      {},
      el('b', {}, content.heading),
      content.text && el('span', { className: 'quiet' }, content.text),
      update.state === 'downloading' && progress(update.percent),
    );
    bar.replaceChildren(words, ...buttons);
    // States such as "checking" have no buttons. The bar itself then takes the focus, which its
    // tabIndex of -1 allows, and the next state can pass it on to a button.
    if (keepsFocus) (buttons[0] ?? bar).focus({ preventScroll: true });
  }

  // Listening starts before the question, so no change in between is missed. The question itself
  // serves a window that opens in the middle of an update.
  api.update.onStatus(show);
  void api.update.status().then(show);
}
