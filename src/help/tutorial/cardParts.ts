/*
 * Builds the header and progress bar of a tutorial card as loose elements, which the caller has to
 * insert.
 */
import { button, el } from '../../kit/dom.ts';

export function cardHeader(heading: HTMLElement, closeHint: string, close: () => void): HTMLElement {
  const cross = button('✕', close, { className: 'button plain cross' });
  cross.title = closeHint;
  return el('header', {}, heading, cross);
}

/**
 * Expects 0 to 100 and does not clamp.
 */
export function progressBar(percent: number): HTMLElement {
  const filled = el('i');
  filled.style.width = `${percent}%`;
  return el('div', { className: 'tutor-bar' }, filled);
}
