/** Small elements that the network's dialogs are made of. */
import { plainName } from '../../database/list/naming.ts';
import { el } from '../../kit/dom.ts';

/** What a scanner, a PACS or the doctor wrote: never translated. */
export const recordedText = (text: string): HTMLElement => el('span', { className: 'no-i18n' }, text);

export function patientName(recorded: string): HTMLElement {
  const name = plainName({ patientName: recorded });
  return name ? recordedText(name) : el('span', {}, 'Без имени');
}

/** The parts that are there, with dots between them. */
export function dotted(...parts: (Node | string | false | 0 | undefined)[]): (Node | string)[] {
  return parts.flatMap((part) => part || []).flatMap((part, i) => (i ? [' · ', part] : [part]));
}

export function input(properties: Partial<HTMLInputElement> = {}): HTMLInputElement {
  return el('input', { className: 'field', autocomplete: 'off', spellcheck: false, ...properties });
}

/** A row of a form: its name on the left. */
export const labelled = (name: string, control: HTMLElement): HTMLElement =>
  el('label', { className: 'net-field' }, el('span', {}, name), control);

/** One of a row of choices; `markChosen` shows which are on. */
export function choice(value: string, text: string, run: () => void): HTMLButtonElement {
  return el('button', { type: 'button', value, onclick: run }, text);
}

export function markChosen(row: HTMLElement, ...chosen: string[]): void {
  for (const one of row.querySelectorAll('button')) one.ariaPressed = String(chosen.includes(one.value));
}

export type Tone = '' | 'good' | 'error' | 'warning';

/** What a dialog says of how something went. */
export interface Remark {
  text: string;
  tone: Tone;
}

export const remarkLine = (id = ''): HTMLElement =>
  el('p', { className: 'net-remark', role: 'status', ...(id && { id }) });

export function showRemark(line: HTMLElement, text: string, tone: Tone = ''): void {
  line.textContent = text;
  line.dataset.tone = tone;
}

export const addressesOf = (ips: string[]): string => ips.join(' / ') || 'Нет доступного IPv4-адреса';
