// no-i18n-file: spoken Russian
/** How a report writes a size that was said in words: «двенадцать на восемь миллиметров» is 12 на 8 мм. */
import { WORD_END, WORD_START, wholeWord } from '../../base/wordEdges.ts';
import { withShortUnits } from './factText.ts';
import { dNum } from './numbers.ts';

const NUMBER_WORD =
  '(?:ноль|ноля|нуля|одн(?:а|ой|ого)|один|дв(?:а|е|ух)|тр(?:и|[её]х)|четыр(?:е|[её]х)|пят[ьи]|шест[ьи]|сем[ьи]|вос(?:емь|ьми)|девят[ьи]|десят[ьи]|[а-яё]+надцат[ьи]|двадцат[ьи]|тридцат[ьи]|сорока?|пятьдесят|пятидесяти|шестьдесят|шестидесяти|семьдесят|семидесяти|восемьдесят|восьмидесяти|девяност[оа]|ст[оа]|двести|двухсот|триста|тр[её]хсот|полтор[аы]|полутора)';
const BETWEEN = '(?:на|и|до|цел[а-яё]+|десят(?:ых|ая|ые)|сот(?:ых|ая|ые)|с\\s+половиной|[хx×])';
const NUMBERS = `(?:${NUMBER_WORD}|\\d+(?:[.,]\\d+)?)${WORD_END}(?:[\\s,]+(?:${NUMBER_WORD}|${BETWEEN}|\\d+(?:[.,]\\d+)?)${WORD_END})*`;
const UNIT = '(?:(?:милли|санти)метр[а-яё]*|миллилитр[а-яё]*|процент[а-яё]*|мм|см|мл|%)';
const MEASURED = new RegExp(`${WORD_START}(?:${NUMBERS})\\s*${UNIT}${WORD_END}`, 'gi');
/** «Размером двадцать на пятнадцать» */
const CROSSED = new RegExp(
  `${WORD_START}${NUMBER_WORD}${WORD_END}(?:\\s+(?:${NUMBER_WORD}|и)${WORD_END})*\\s+на\\s+${NUMBER_WORD}${WORD_END}(?:\\s+(?:${NUMBER_WORD}|на)${WORD_END})*(?!\\s+(?:час|уров|сторон|треть|четверт))`,
  'gi',
);
/** «Фазекас два» */
const GRADED = new RegExp(
  `(?<=${WORD_START}(?:fazekas|modic|pfirrmann|stoller|столлеру?|bosniak|knosp|koos|[a-z]{1,2}-rads)\\s+)${NUMBER_WORD}${WORD_END}`,
  'gi',
);
const PERCENT = wholeWord('процент[а-яё]*', 'gi');
const SAYS_WORDS = wholeWord(NUMBER_WORD, 'i');

const digits = (said: string): string => dNum(said).replace(/(?<=\d)\.(?=\d)/g, ',');

/** Two findings have «три и пять миллиметров», and one has «три и пять миллиметра». */
const LISTS_TWO = /\sи\s(?!.*(?:метра|десят|сот))/i;

/** What stands before may claim the first number: «сегмент четыре, пять миллиметров». */
function sizeInDigits(size: string, before: string): string {
  if (LISTS_TWO.test(size))
    return size
      .split(/\s+и\s+/)
      .map(digits)
      .join(' и ');
  const label = digits(before);
  const whole = digits(before + size);
  return label && whole.startsWith(label) ? whole.slice(label.length) : digits(size);
}

const lastWord = (text: string): string => /\S*\s*$/.exec(text)![0];

export const withSizesWritten = (text: string): string =>
  text
    .replace(MEASURED, (size, at: number) => {
      const written = SAYS_WORDS.test(size) ? sizeInDigits(size, lastWord(text.slice(0, at))) : size;
      return withShortUnits(written).replace(PERCENT, '%');
    })
    .replace(CROSSED, digits)
    .replace(GRADED, digits);
