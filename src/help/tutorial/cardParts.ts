import { el } from '../../kit/dom.ts';

export const cardButton = (text: string, onclick: () => void, look = ''): HTMLButtonElement =>
  el('button', { type: 'button', className: `button ${look}`, onclick }, text);

export function cardHeader(heading: HTMLElement, closeHint: string, close: () => void): HTMLElement {
  const cross = cardButton('✕', close, 'plain cross');
  cross.title = closeHint;
  return el('header', {}, heading, cross);
}

export function progressBar(percent: number): HTMLElement {
  const filled = el('i');
  filled.style.width = `${percent}%`;
  return el('div', { className: 'tutor-bar' }, filled);
}
