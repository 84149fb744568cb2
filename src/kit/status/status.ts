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

/** They move about and change nothing. */
const MOVES = /^(Arrow|Page|Home|End|Tab|Shift|Control|Alt|Meta|CapsLock)/;
const TYPED_INTO = 'input, textarea, [contenteditable]';

let write: ((text: string) => void) | undefined;
let timer = 0;
let latest = '';
/** Counts also a report in the same words as the last. */
let reports = 0;
/** How many there were when the doctor last did something. */
let reportsBefore = 0;
let isProblem = false;
/** How long a hint stays. */
let holds: (() => boolean) | null = null;

const needsAttention = (text: string): boolean => ATTENTION.test(text);

/** The latest report. */
export const statusText = (): string => latest;

/** `russian` is for a text that was put together from translated ones. */
export function showStatus(text: string, russian = russianOf(text)): void {
  latest = text;
  reports++;
  holds = null;
  isProblem = needsAttention(russian);
  const line = byId('status');
  write ??= startStatus(line);
  write(text);
  line.classList.toggle('st-note', isProblem);
  line.classList.toggle('st-new', text !== '');
  clearTimeout(timer);
  if (text) timer = window.setTimeout(() => line.classList.remove('st-new'), NEW_MS);
}

/** A hint that goes as soon as it no longer holds. */
export function showHint(text: string, stillHolds: () => boolean): void {
  showStatus(text);
  holds = stillHolds;
}

export function reviewHint(): void {
  if (holds && !holds()) showStatus('');
}

/** Drops what was told before the doctor turned to something else; what tells of the turn itself stays. */
export function dropEarlierStatus(): void {
  if (latest && reports === reportsBefore) showStatus('');
}

function startStatus(line: HTMLElement): (text: string) => void {
  const setText = makeStatusReader(line);
  dropOldProblems(line);
  return setText;
}

/** A problem that the doctor has read goes with the next thing that he does, unless that tells of it again. */
function dropOldProblems(line: HTMLElement): void {
  const note = () => {
    reportsBefore = reports;
  };
  // After whatever else listens, since that may report.
  const drop = () => setTimeout(() => isProblem && !holds?.() && reports === reportsBefore && showStatus(''));
  const isReading = ({ target }: Event) => target instanceof Element && !!target.closest(`#${line.id}, #status-read`);
  addEventListener('pointerdown', note, true);
  addEventListener('click', (event) => void (isReading(event) || drop()), true);
  addEventListener(
    'keydown',
    (event) => {
      const { key, target } = event;
      if (MOVES.test(key) || isReading(event) || (target as Element).closest?.(TYPED_INTO)) return;
      note();
      drop();
    },
    true,
  );
}
