// no-i18n-file: spoken Russian
/** The words of what was said with their kinds, and how like they are: a correction names a side for a side, and a size for a size. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { low } from '../../base/wordEdges.ts';
import { VERTEBRA_LETTER } from '../language/levels.ts';
import { isFormOf } from '../language/nearWords.ts';
import { dNum, ORDINAL_STEMS, ordinalOf } from '../language/numbers.ts';
import { NUMBER_WORDS } from '../language/numberWords.ts';
import { areOpposed } from '../language/opposites.ts';
import { isAdjective, isOblique, isPredicate, isPreposition } from './wordForms.ts';

const NUMBER = `(?:\\d+(?:[.,]\\d+)?|${NUMBER_WORDS}(?![а-яё]))`;
/** «L4-L5» names one disc. */
const WORD = new RegExp(
  `[a-z]+\\d+-[a-z]+\\d+|(?:${VERTEBRA_LETTER}|т[ехэ]) ?${NUMBER}|${NUMBER}|(?:не (?=[а-яё]{4}))?[a-zа-яё]+\\d*|[%°]`,
  'gi',
);

export interface Word {
  text: string;
  /** Without «не». */
  bare: string;
  kind: string;
  start: number;
  end: number;
  /** How many breaths were drawn before. */
  breath: number;
}

/**
 * Only the bare stem is captured, so «слева», «влево» and «левой» all give «лев», while
 * «правильный» is no side.
 */
const SIDE = /^(?:[св])?(прав|лев)(?!ил)/;
const ORDINAL = new RegExp(`^(?:${ORDINAL_STEMS.join('|')})[а-я]{2,4}$`);
const UNIT =
  /^(?:[мс]м|мл|%|°|[мс]?м[²³]|(?:милли|санти)метр.*|градус.*|процент.*|единиц.*|hu|балл.*|степен.*|стади.*|час.*)$/;
/**
 * The first test that fits wins: «левый» is a side before its adjective ending is asked about, and
 * «без» a denial before prepositions are.
 */
function kindOf(word: string): string {
  if (/^\d/.test(word)) return 'number';
  if (/^[a-zа-я]+\d/.test(word)) return 'level';
  if (UNIT.test(word)) return 'unit';
  if (SIDE.test(word)) return 'side';
  if (ORDINAL.test(word)) return 'ordinal';
  if (/^(?:не|нет|есть|без)$/.test(word)) return 'not';
  if (isPreposition(word)) return 'prep';
  if (isAdjective(word) || isOblique(word)) return 'adj';
  if (isPredicate(word)) return 'pred';
  return 'word';
}

export function wordsIn(text: string): Word[] {
  let breath = 0;
  let last = 0;
  return Array.from(text.matchAll(WORD), ({ 0: said, index: start }) => {
    // However many marks stand between two words, they make one breath. In «киста 4,5 см. Отёк»
    // the comma lies inside a number, so only «Отёк» gets breath 1.
    if (/[\n.;!?]/.test(text.slice(last, start))) breath++;
    last = start + said.length;
    const plain = /\d/.test(said) || said.length < 3 ? low(said) : dNum(said);
    // «Не » has to go before the spaces do, or it would stick to the word. Without its space «тэ
    // 5» becomes «тэ5», a level.
    const bare = plain
      .replace(/^([вск])о$/, '$1')
      .replace(/^не /, '')
      .replace(/ /g, '');
    return { text: /^не /i.test(said) ? `не ${bare}` : bare, bare, kind: kindOf(bare), start, end: last, breath };
  });
}

/** «Смещение» and «смещён», too. */
const areForms = memoizeByText((both) => {
  // The key is two words joined by a space, so neither may hold one itself.
  const [a = '', b = ''] = both.split(' ');
  return isFormOf(a, b) || isFormOf(a.replace(/ни[ея]$/, 'н'), b) || isFormOf(b.replace(/ни[ея]$/, 'н'), a);
});
/**
 * Words that differ need at least four letters and the same first two before their forms are
 * compared.
 */
export const isForm = (a: string, b: string): boolean =>
  a === b || (a.length > 3 && b.length > 3 && a.slice(0, 2) === b.slice(0, 2) && areForms(`${a} ${b}`));

export const sideOf = (word: string) => SIDE.exec(word)?.[1];
export const ordinalIn = (word: string) => ordinalOf(ORDINAL_STEMS.find((stem) => word.startsWith(stem)) ?? '');

const isInflected = ({ kind }: Word): boolean => /^(?:adj|pred|word)$/.test(kind);

/** How a new word is like an old one. */
export function likeness(now: Word, was: Word): string {
  if (now.text === was.text) return 'same';
  // True where no «не» was said. Only whether both words agree in it counts: «увеличена» for «не
  // увеличена» comes out as 'denied'.
  const isDenied = now.text === now.bare;
  const again = isDenied === (was.text === was.bare) ? 'form' : 'denied';
  if (now.bare === was.bare) return again;
  // «Восходящую» and «восходящая»
  if (isInflected(now) && isInflected(was) && isForm(now.bare, was.bare)) return again;
  // An ordinal said for a number is compared by value, 'form' if equal and 'kind' if not; a number
  // said for an ordinal goes to areOpposed instead.
  if (now.kind !== was.kind)
    return now.kind === 'ordinal' && was.kind === 'number'
      ? ordinalIn(now.bare) === Number(was.bare)
        ? 'form'
        : 'kind'
      : areOpposed(now.bare, was.bare)
        ? 'opposed'
        : 'other';
  // Both words are of one kind from here on, so `was` names a side, too.
  const side = sideOf(now.bare);
  if (side) return side === sideOf(was.bare) ? again : 'opposed';
  if (/^\d/.test(now.bare)) return 'kind';
  return areOpposed(now.bare, was.bare) ? 'opposed' : 'kind';
}
