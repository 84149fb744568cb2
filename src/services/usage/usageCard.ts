/*
 * Builds a modal dialog with two answer buttons and puts it into the page. A click sends the
 * choice through api.usage.set and then removes the card; an onShare event removes it as well. Tab
 * is taken over, so the focus moves between the two buttons by hand.
 */
import { el } from '../../kit/dom.ts';

/** The question whether usage may be reported. Nothing is chosen beforehand, and only an answer closes it. */
export function showUsageCard(): void {
  const answer = (text: string, share: boolean) => {
    // The card goes even when the request fails, so the window is not left blocked under a modal
    // dialog.
    const onclick = () => void api.usage.set(share).finally(() => card.remove());
    return el('button', { type: 'button', className: 'button', onclick }, text);
  };
  const [no, yes] = [answer('Не делиться', false), answer('Делиться', true)];
  const title = 'Помочь сделать Quillora лучше?';
  const card = el(
    'dialog',
    { className: 'card usage-card', tabIndex: -1, ariaLabel: title },
    el('h2', {}, title),
    el(
      'p',
      {},
      'Программа будет сообщать разработчику, как ею пользуются: где возникают ошибки, что работает медленно и что приходится долго искать.',
    ),
    el(
      'dl',
      { className: 'facts' },
      el('dt', {}, 'Передаётся'),
      el(
        'dd',
        {},
        'Названия кнопок и инструментов, порядок действий и паузы между ними, путь мыши, медленные места, ошибки',
      ),
      el('dt', {}, 'Не передаётся никогда'),
      el('dd', {}, 'Снимки, данные пациентов, описания исследований, названия папок, набранный текст'),
    ),
    el('div', { className: 'answers' }, no, yes),
    el('small', { className: 'quiet' }, 'Решение можно изменить в любой момент: Настройки → Обновления и поддержка.'),
  );
  card.setAttribute('closedby', 'none');
  card.onkeydown = (event) => {
    event.stopPropagation();
    if (event.key === 'Tab' || event.key === 'Escape') event.preventDefault();
    // The card itself holds the focus at first, so the first Tab goes to the refusing button;
    // later ones, with Shift or without, swap the two.
    if (event.key === 'Tab') (document.activeElement === no ? yes : no).focus();
  };
  // It may have been answered in the preferences of another window.
  api.usage.onShare(() => card.remove());
  document.body.append(card);
  card.showModal();
  card.focus();
}
