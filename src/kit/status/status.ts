/** The one line in which a window reports: hints, progress in words, problems. */
import { russianOf } from '../../i18n/language.ts';
import { byId } from '../dom.ts';
import { makeStatusReader } from './statusReader.ts';

/** Words of a text that something is missing or has to be done, as whole words or as parts of one. */
// no-i18n
const WHOLE = '(?:нет|нельзя|нужен|сначала|внимание|проверьте|слишком|нужн[а-я]+)';
// no-i18n
const PARTS = [
  'не удал',
  'не найден',
  'недоступ',
  'невозможн',
  'ошибк',
  'не образу',
  'не подход',
  'не поддерж',
  'не хватает',
  'не выбран',
  'не открыт',
  'откройте',
  'нарисуйте',
  'поставьте',
  'выберите',
  'щёлкните',
];
// no-i18n
const ATTENTION = new RegExp(`(?<![а-яё])${WHOLE}(?![а-яё])|${PARTS.join('|')}`, 'i');
const NEW_MS = 4000;

let write: ((text: string) => void) | undefined;
let timer = 0;
let latest = '';

const needsAttention = (text: string): boolean => ATTENTION.test(text);

/** The latest report. */
export const statusText = (): string => latest;

/** `russian` is for a text that was put together from translated ones. */
export function showStatus(text: string, russian = russianOf(text)): void {
  latest = text;
  const line = byId('status');
  write ??= makeStatusReader(line);
  write(text);
  line.classList.toggle('st-note', needsAttention(russian));
  line.classList.toggle('st-new', text !== '');
  clearTimeout(timer);
  if (text) timer = window.setTimeout(() => line.classList.remove('st-new'), NEW_MS);
}
