// no-i18n-file: spoken Russian
/** How a report writes a size that was said in words: «двенадцать на восемь миллиметров» is 12 на 8 мм. */
import { WORD_END, WORD_START, wholeWord } from '../../base/wordEdges.ts';
import { withShortUnits } from './factText.ts';
import { dNum } from './numbers.ts';

export const NUMBER_WORD =
  '(?:ноль|ноля|нуля|одн(?:а|ой|ого)|один|дв(?:а|е|ух)|тр(?:и|[её]х)|четыр(?:е|[её]х)|пят[ьи]|шест[ьи]|сем[ьи]|вос(?:емь|ьми)|девят[ьи]|десят[ьи]|[а-яё]+надцат[ьи]|двадцат[ьи]|тридцат[ьи]|сорока?|пятьдесят|пятидесяти|шестьдесят|шестидесяти|семьдесят|семидесяти|восемьдесят|восьмидесяти|девяност[оа]|ст[оа]|двести|двухсот|триста|тр[её]хсот|четыреста|(?:пять|шесть|семь|восемь|девять)сот|тысяч[аи]|полтор[аы]|полутора)';
const BETWEEN = '(?:на|и|до|цел[а-яё]+|десят(?:ых|ая|ые)|сот(?:ых|ая|ые)|с\\s+половиной|[хx×])';
const NUMBERS = `(?:${NUMBER_WORD}|\\d+(?:[.,]\\d+)?)${WORD_END}(?:[\\s,]+(?:${NUMBER_WORD}|${BETWEEN}|\\d+(?:[.,]\\d+)?)${WORD_END})*`;
const CUBIC = '(?:куб[а-яё]*\\s+(?:сантиметр[а-яё]*|см)|(?:сантиметр[а-яё]*|см)\\s+куб[а-яё]*|куб(?:ик)?(?:а|ов))';
const HOUNSFIELD = '(?:единиц[а-яё]*\\s+(?:по\\s+)?хаунсфилд[а-яё]*|хаунсфилд[а-яё]*)';
const UNIT = `(?:${CUBIC}|${HOUNSFIELD}|(?:милли|санти)метр[а-яё]*|миллилитр[а-яё]*|миллисекунд[а-яё]*|градус[а-яё]*|процент[а-яё]*|мм|см|мл|мс|%)`;
/** As reports write what has no short form in `factText`. */
const SHORT: [unit: RegExp, written: string][] = [
  [new RegExp(`(?<=\\d\\s*)${CUBIC}${WORD_END}`, 'gi'), 'см³'],
  [new RegExp(`(?<=\\d\\s*)${HOUNSFIELD}${WORD_END}`, 'gi'), 'HU'],
  [wholeWord('миллисекунд[а-яё]*', 'gi'), 'мс'],
  [wholeWord('процент[а-яё]*', 'gi'), '%'],
  [/\s*градус[а-яё]*/gi, '°'],
];
/** «Ещё один, пять миллиметров», «киста одна 7 мм»: what is counted is no part of the size. */
const COUNT = `(?:один|одн[ао]|дв[ае]|три|четыре)${WORD_END}`;
const COUNTS_FIRST = `${COUNT}(?:\\s+\\d|\\s*\\n\\s*${NUMBER_WORD}|(?<=${WORD_START}(?:ещ[её]|[а-яё]{3,}(?:ов|ев|ей))\\s+${COUNT})\\s+${NUMBER_WORD})`;
const MEASURED = new RegExp(`${WORD_START}(?!${COUNTS_FIRST})(?:${NUMBERS})\\s*${UNIT}${WORD_END}`, 'gi');
/** «Размером двадцать на пятнадцать» */
const CROSSED = new RegExp(
  `${WORD_START}${NUMBER_WORD}${WORD_END}(?:\\s+(?:${NUMBER_WORD}|и)${WORD_END})*\\s+на\\s+${NUMBER_WORD}${WORD_END}(?:\\s+(?:${NUMBER_WORD}|на|с\\s+половиной)${WORD_END})*(?!\\s+(?:час|уров|сторон|треть|четверт))`,
  'gi',
);
/** «Проток расширен до одиннадцати, в нём камень», but not «до двух третей» */
const UP_TO = new RegExp(
  `(?<=${WORD_START}до\\s+)(?!одн|полут)${NUMBER_WORD}${WORD_END}(?:\\s+${NUMBER_WORD}${WORD_END})?(?!\\s+(?:трет|четверт|пят|десят))`,
  'gi',
);
/** «Свищ на шести часах» */
const CLOCK = new RegExp(
  `(?<=${WORD_START}(?:на|до|от|с|к)\\s+)${NUMBER_WORD}(?:\\s+до\\s+${NUMBER_WORD})?(?=\\s+час(?:а|ов|ах|ам)${WORD_END})`,
  'gi',
);
/** «Фазекас два» */
const GRADED = new RegExp(
  `(?<=${WORD_START}(?:fazekas|modic|pfirrmann|stoller|столлеру?|bosniak|knosp|koos|[a-z]{1,2}-rads)\\s+)${NUMBER_WORD}${WORD_END}`,
  'gi',
);
/** Also digits that a recogniser left apart: «2 5 на 1 8 см». */
/** «Справа до пяти, слева до восьми миллиметров», «сейчас двенадцать, ранее восемь» */
const COUNTED = new RegExp(
  `(?<=${WORD_START}(?:сейчас|теперь|ранее|прежде|был[аои]?|стало|всего|протрузия|грыжа|экструзия|s\\d\\d?|мм (?:справа|слева))\\s+)${NUMBER_WORD}${WORD_END}(?:\\s+${NUMBER_WORD}${WORD_END})?|(?<=${WORD_START}(?:до|справа|слева)\\s+)${NUMBER_WORD}${WORD_END}(?=[\\s,]+(?:и\\s+)?(?:справа|слева)(?:\\s+до)?\\s+(?:\\d|${NUMBER_WORD}${WORD_END}))`,
  'gi',
);
/** «Эндометрий восемь»: the unit goes without saying. «Киста одна» and «очагов три» count. */
const WITHOUT_UNIT = new RegExp(
  `(?<=[а-яё\\d]\\s)(?<!(?:[а-яё]{3}(?:ов|ев|ей)|${WORD_START}(?:со?|от|к|на))\\s)(?!одн|один)${NUMBER_WORD}${WORD_END}(?:\\s+(?:${NUMBER_WORD}|с\\s+половиной)${WORD_END})*(?=\\s*(?:[.,;]|$|(?:ранее|прежде|был[аои]?)${WORD_END}))`,
  'gim',
);
/** «Процентов двадцать» */
const UNIT_FIRST = new RegExp(
  `(?<!(?:${NUMBER_WORD}|\\d)\\s+)${WORD_START}(процентов|миллиметров|сантиметров)\\s+(${NUMBER_WORD}${WORD_END}(?:\\s+${NUMBER_WORD}${WORD_END})?)`,
  'gi',
);
const HALF_UNIT = new RegExp(`${WORD_START}пол[- ]?(санти|милли)метра${WORD_END}`, 'gi');
/** The size of an earlier study */
const EARLIER =
  /(?<=[^\s,(])(?<!ранее|прежде) (?=(?:(?:ранее|прежде) (?:был[аои]? )?|был[аои]? )(?:до |около )?\d)|(?<=\d (?:мм|см|мл|%)) (?=по сравнению |в динамике )/gi;
const SAYS_WORDS = new RegExp(`${wholeWord(NUMBER_WORD).source}|половиной|цел[а-яё]+|^\\d \\d `, 'i');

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

/** «До 2 5 мм» is half a millimetre more than two, but «3 4 мм» may be a range. */
const HALF = /(?<=(?:до|около|размером|диаметром|толщиной|шириной) )([0-36-9]) 5(?=\s*[мс]м(?![а-яё]))/gi;

const lastWord = (text: string): string => /\S*\s*$/.exec(text)![0];

export const withSizesWritten = (text: string): string =>
  text
    .replace(HALF_UNIT, '0,5 $1метра')
    .replace(UNIT_FIRST, '$2 $1')
    .replace(MEASURED, (size, at: number, all: string) => {
      const written = SAYS_WORDS.test(size) ? sizeInDigits(size, lastWord(all.slice(0, at))) : size;
      return withShortUnits(SHORT.reduce((short, [unit, name]) => short.replace(unit, name), written));
    })
    .replace(HALF, '$1,5')
    .replace(CROSSED, digits)
    .replace(CLOCK, digits)
    .replace(UP_TO, digits)
    .replace(COUNTED, digits)
    .replace(WITHOUT_UNIT, digits)
    .replace(EARLIER, ', ')
    .replace(/(до \d+(?:,\d+)?) (?=(?:справа|слева) до \d)/gi, '$1, ')
    .replace(GRADED, digits);
