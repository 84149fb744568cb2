// no-i18n-file: spoken Russian
/** Reads the whole numbers of spoken text: «сто двадцать пять» is 125. */
import { low, WORD_END, WORD_START } from '../../base/wordEdges.ts';
import { numbers } from './spelling.json';

/** The words of each place in the order of their values. «Ь» stands for «и», too: «пять» and «пяти». */
const { ones: ONES, teens: TEENS, tens: TENS, hundreds: HUNDREDS } = numbers;
const THOUSAND = 'тысяч[аиу]?';
const ONE_AND_A_HALF = 'пол(?:тор[аы]|утора)';

const anyOf = (forms: string): string =>
  `(?:${forms.replaceAll(' ', '|').replaceAll('ь', '[ьи]').replaceAll('е', '[её]')})${WORD_END}`;
const valued = (forms: string, first: number, step: number): [RegExp, number][] =>
  forms.split(' ').map((form, i) => [new RegExp(`^${anyOf(form)}`), first + step * i]);
const VALUES = [
  ...[...valued(ONES, 0, 1), ...valued(TEENS, 10, 1), ...valued(TENS, 20, 10), ...valued(HUNDREDS, 100, 100)],
  ...[...valued(THOUSAND, 1000, 0), ...valued(ONE_AND_A_HALF, 1.5, 0)],
];

const belowHundred = `${anyOf(TENS)}(?:\\s+${anyOf(ONES)})?|${anyOf(`${TEENS} ${ONES} ${ONE_AND_A_HALF}`)}`;
const belowThousand = `${anyOf(HUNDREDS)}(?:\\s+(?:${belowHundred}))?|${belowHundred}`;
// «15 тысяч» stays as it is.
const thousands = `(?:(?:${belowThousand})\\s+|(?<!\\d\\s*))${anyOf(THOUSAND)}(?:\\s+(?:${belowThousand}))?`;
const anyNumber = `${thousands}|${belowThousand}`;
/** A number in words, as source for a pattern that ignores case. */
export const NUMBER_WORDS = `${WORD_START}(?:${anyNumber})`;
const NUMBER = new RegExp(NUMBER_WORDS, 'gi');

const numberSaid = (said: string): number =>
  low(said)
    .split(/\s+/)
    .map((word) => VALUES.find(([form]) => form.test(word))![1])
    .reduce((sum, value) => (value === 1000 ? (sum || 1) * value : sum + value), 0);

type Choice = (said: string, value: number, before: string, after: string) => boolean;

/** Puts numbers in digits, or only those that `isWritten` chooses by the text around them. */
export const inDigits = (text: string, isWritten: Choice = () => true): string =>
  text.replace(NUMBER, (said: string, at: number) => {
    const value = numberSaid(said);
    const isChosen = isWritten(said, value, text.slice(0, at), text.slice(at + said.length));
    return isChosen ? String(value).replace('.', ',') : said;
  });

/** «Двух», «пяти», «одной» */
export const isOblique = (said: string): boolean => /(?:х|м|[тм]и|го|ой)$/i.test(said);
