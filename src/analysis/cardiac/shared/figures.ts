/** Pieces of the result panels. */
import { clamp } from '../../../base/numbers.ts';
import { el } from '../../../kit/dom.ts';
import { fmt } from './format.ts';

export const amount = (value: number, unit: string, digits = 0): HTMLElement =>
  el('span', { className: 'cd-amount' }, el('b', {}, fmt(value, digits)), ' ', el('small', {}, unit));

export const paragraphs = (texts: readonly string[], className: string): HTMLElement[] =>
  texts.map((text) => el('p', { className }, text));

/** The reference range fills the middle half of the track. No words judge the value. */
export function track(value: number, [low, high]: readonly [number, number], digits: number): HTMLElement {
  const width = high - low;
  const mark = el('i');
  mark.style.left = `${Math.round(clamp(((value - (low - width / 2)) / (2 * width)) * 100, 0, 100))}%`;
  const arrow = value > high ? ' ↑' : value < low ? ' ↓' : '';
  const range = `${fmt(low, digits)}–${fmt(high, digits)}${arrow}`;
  return el('div', { className: `cd-track${arrow ? ' cd-warn' : ''}` }, el('div', {}, mark), range);
}
