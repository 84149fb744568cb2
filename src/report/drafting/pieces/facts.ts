// no-i18n-file: spoken Russian
/** The numbers, levels, sides and negations of a piece, and whether the model's text has the same. */
import { low, WORD_END, wholeWord } from '../../../base/wordEdges.ts';
import { FIX, PLAIN_FIX } from '../../language/corrections.ts';
import { factText } from '../../language/factText.ts';
import { allMatches, dWords, sameLists, wordStart } from '../../language/forms.ts';
import { ORDINAL_STEMS, ordinalOf } from '../../language/numbers.ts';
import { far, stem, withSignsInWords } from './words.ts';

const BOTH_SIDES = wholeWord('со? (?:двух|обеих) сторон', 'g');
const NETU = wholeWord('нету', 'g');
const GLUED_NOT = wordStart(
  'не(?=измен|увелич|смещ|расшир|сужен|утолщ|деформир|наруш|поврежд|комприм|сдавл|выявл|определ)',
  'g',
);
const ROMAN = ['i', 'ii', 'iii', 'iv', 'v'];
const ROMAN_NUMERAL = /(?<![a-zа-я\d])(?:i{1,3}|i?v)(?![a-zа-я\d])/g;
const ORDINAL = wholeWord(`(${ORDINAL_STEMS.join('|')})(?:ьего|ьему|ьей|ья|ье|ий|ый|ой|ей|ая|ое|ого|ому|ом|ую)`, 'g');
const SPINE_LETTERS: Record<string, string> = { шейн: 'c', грудн: 't', поясничн: 'l', крестцов: 's' };
const NUMBERED_VERTEBRA = /(\d+)\s+(шейн|грудн|поясничн|крестцов)[а-я]*(?:\s+позвон[а-я]*)?/g;
/** «Т2» in Cyrillic is what «тэ два» becomes when it is written down. */
const WEIGHTING = wordStart('т(?=[12](?!\\d))', 'g');
const SPOKEN_TH = wholeWord('тэ ?(?:аш|ха)', 'g');

/** «в седьмом сегменте» of the liver or a lung is S7. */
const NUMBERED_SEGMENT = /(?<![a-zа-я\d.,×-])(\d{1,2}) сегмент(?:а|е|у|ом)?(?![а-я])/g;

/** Brings spoken and written forms together: «четвёртого поясничного позвонка» and «L4» both give «l4». */
export const norm = (text: string): string =>
  withSignsInWords(low(text))
    .replace(/(?<=\d[\s,-]*)и(?=[цслтcl] ?\d)/g, ' ')
    .replaceAll('лимфоузл', 'лимфатические узл')
    .replace(/(?<=[а-я])-(?=[а-я])/g, ' ')
    .replace(BOTH_SIDES, 'двусторонне')
    .replace(NETU, 'нет')
    .replace(GLUED_NOT, 'не ')
    .replace(ROMAN_NUMERAL, (numeral) => String(ROMAN.indexOf(numeral) + 1))
    .replace(ORDINAL, (_, ordinal) => String(ordinalOf(ordinal)))
    .replace(NUMBERED_SEGMENT, 's$1')
    .replace(NUMBERED_VERTEBRA, (_, number, region) => SPINE_LETTERS[region] + number)
    .replace(SPOKEN_TH, 'th')
    .replace(WEIGHTING, 't');

/** With any Latin letter, so that a misheard «R5» counts too. */
const LEVEL = /\b[a-z]\d\d?(?:-[a-z]\d\d?)?\b/g;

export const levels = (text: string): string[] => allMatches(factText(text), LEVEL);

/** A text without its levels, and with all its values in digits. */
const value = (text: string): string =>
  factText(norm(text))
    .replace(LEVEL, ' ')
    .replace(/процент[а-я]*/g, '%')
    .replace(/градус[а-я]*/g, '°')
    .replace(/(?<=\d)\s*(мм|см)(?=\s*(?:×|на|х|x)\s*\d+(?:\.\d+)?\s*\1)/g, '');

const NUMBER = new RegExp(`(?:(?<![\\d.])[-−+])?\\d+(?:\\.\\d+)?(?:\\s*(?:(?:мм|см|мл)${WORD_END}|[%°]))?`, 'g');
const SIDE = /^с?(?:(л)ев|(п)рав(?!ил))/;

export interface TextFacts {
  /** With sign and unit, such as «-5» and «3.5см». */
  num: string[];
  /** Single vertebrae: a segment counts as its two. */
  lev: string[];
  /** «л» and «п», without direct repeats. */
  side: string[];
  /** The word that each negation governs; "*" for one that governs none. */
  neg: string[];
}

const isNegating = (word = ''): boolean => /^(?:не|ни|без)$/.test(word);

export function facts(text: string): TextFacts {
  const words = dWords(norm(text));
  return {
    num: allMatches(value(text), NUMBER).map((number) => number.replace(/\s/g, '')),
    lev: levels(norm(text)).flatMap((level) => level.split('-')),
    side: words
      .flatMap((word) => SIDE.exec(word)?.slice(1).join('') ?? [])
      .filter((side, i, all) => side !== all[i - 1]),
    neg: words.flatMap((word, i) => {
      if (isNegating(word)) return [words[i + 1] ?? ''];
      return /^(?:нет$|нельзя$|отсутств)/.test(word) ? ['*'] : [];
    }),
  };
}

const digitsOf = (number: string): string => number.replace(/[^\d.]/g, '');

const sameWord = (a: string, b: string): boolean => far(stem(a), stem(b)) <= 0.3;

/** The labels of what differs. */
export function changed(heardText: string, mendedText: string): string[] {
  const [heard, mended] = [facts(heardText), facts(mendedText)];
  return [
    !sameLists(heard.num, mended.num) && 'число',
    !sameLists(heard.lev, mended.lev) && 'уровень',
    !sameLists(heard.neg, mended.neg, sameWord) && 'отрицание',
    !sameLists(heard.side, mended.side) && 'сторона',
  ].filter((label) => label !== false);
}

/** The words that are negated the last time they are said. «не слева» and «не так» belong to the correction. */
function standingNegations(heard: string): string[] {
  const words = dWords(norm(heard));
  return words.filter(
    (word, i) =>
      isNegating(words[i - 1]) &&
      word.length > 3 &&
      !SIDE.test(word) &&
      !words.slice(i + 1).some((later) => sameWord(word, later)),
  );
}

/**
 * Whether the mended text is the last variant of a correction on the go («12 мм, точнее 15»); null when the heard
 * words hold no correction.
 */
export function corrected(heardText: string, mendedText: string): boolean | null {
  if (!FIX.test(heardText)) return null;
  const [heard, mended] = [facts(heardText), facts(mendedText)];
  const saidTwice = (['num', 'side', 'lev'] as const).some((kind) => heard[kind].length > mended[kind].length);
  if (!saidTwice && !PLAIN_FIX.test(heardText)) return null;

  const variants = heardText.split(FIX).map(facts);
  const lastSaid = (kind: 'num' | 'lev') => variants.findLast((variant) => variant[kind].length > 0)?.[kind] ?? [];
  const among = (some: string[], all: string[]) => some.every((one) => all.includes(one));
  return (
    among(mended.num.map(digitsOf), heard.num.map(digitsOf)) &&
    among(lastSaid('num').map(digitsOf), mended.num.map(digitsOf)) &&
    among(heard.num.slice(-1), mended.num) &&
    among(mended.side, heard.side) &&
    among(heard.side.slice(-1), mended.side) &&
    among(mended.lev, heard.lev) &&
    among(lastSaid('lev'), mended.lev) &&
    mended.neg.length <= heard.neg.length &&
    standingNegations(heardText).every((word) => mended.neg.some((negated) => sameWord(word, negated)))
  );
}
