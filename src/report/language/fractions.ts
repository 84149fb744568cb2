// no-i18n-file: spoken Russian
/** Fractions, in text that has its numbers in digits: «7 с половиной» is 7,5. */
import { NUMBERED, RATIO } from './belonging.ts';
import { UNIT } from './units.ts';

const BY = '\\s*(?:на\\s|[xх×])';
/** What stands before the last figures of a number that a breath has cut. */
const BROKEN = new RegExp(
  `(?<=(?<![a-z\\d,.])\\d+)(?:0\\n(?=\\d\\D)|00\\n(?=\\d\\d\\D))(?=\\d+\\s*(?:${UNIT}|на |единиц))`,
  'gi',
);
const CM_AND_MM = /(?<![\d.,a-zа-я])(\d\d?) ?(?:см|сантиметр[а-я]*) (?:и )?(\d) ?(?:мм|миллиметр[а-я]*)(?![а-я])/gi;

/** Two numbers next to each other are one, a range or just two. What stands around them tells. */
const TWO_NUMBERS = /(?<![\d.,a-zа-я-])(\d\d?)( и)? (?=(\d\d?)(?!\d|[.,]\d))/gi;
const OF_RATIO = new RegExp(`${RATIO} $`, 'i');
/** «Переломы 5 7 рёбер», «гонартроз 2 3 степени», «через 7 10 дней» */
const RANGE = new RegExp(`^ (?!(?:на|и|до|от|из|по|см?|мм|справа|слева|${UNIT})(?![а-яё]))[а-яё]{3,}`, 'i');
const SIZE = new RegExp(`^(?:${BY}\\s*\\d[\\d., ]*)?\\s*(${UNIT})`, 'i');
/** «Два очага 6 и 4 миллиметра» */
const SEVERAL = /(?:два|две|2|узлы|очаги|(?<![а-яё] )кисты)\s(?:(?!на\s)[а-яё]+\s){0,3}$/i;
/** «2 и 5 миллиметра» is one size, and so is «4 и 8 на 3 и 6 сантиметра». */
const SURELY_ONE = /^(?:\s+на\s+\d+\s+и\s+\d)*\s*(?:санти|милли)(?:метр|литр)а(?![а-я])/i;
/** «2 и 5 мм» may as well be two findings of two and of five millimetres. */
export const MAYBE_ONE = new RegExp(`^(?:${BY}|\\s*${UNIT}|$)`, 'i');

/** «Правая 2 и 5 мм»: one thing has one size. */
const OF_ONE = /[а-яё](?:ая|яя) $/i;
/** «Мелкие кисты 3 6 мм» are of several sizes. */
const OF_MANY = /(?<![а-яё])(?:мелк|единичн|множественн)(?:ие|их|ые|ых) [а-яё]+ $/i;
/** «Сообщено в 14 20» */
const TIME =
  /(?<=(?:сообщ(?:ено|ил[аи]?)|позвонил[аи]?|переда(?:но|л[аи]?)|извещ[её]н[аы]?)(?: [а-яё]+)* в )([01]?\d|2[0-3]) (?=[0-5]\d(?:$|\n| по телефону))/gim;

/** The first of two numbers with the mark that joins it to the second. */
const joined =
  (isOne: RegExp) =>
  (said: string, a: string, and: string | undefined, b: string, at: number, text: string): string => {
    const [before, after] = [text.slice(Math.max(0, at - 80), at), text.slice(at + said.length + b.length)];
    const [first, second] = [Number(a), Number(b)];
    if (OF_RATIO.test(before)) return `${a},`;
    // «Зуб 3 6», and «5 6 7 рёбер»
    if (/(?<![а-яё])зуба? $/i.test(before)) return `${a}.`;
    if (/(?<![a-zа-я\d])\d\d? $/i.test(before)) return said;
    const isOfOne = OF_ONE.test(before) && MAYBE_ONE.test(after);
    if (and) return second < 10 && (isOfOne || isOne.test(after)) && !SEVERAL.test(before) ? `${a},` : said;
    if (RANGE.test(after)) return first < second ? `${a}-` : said;
    const unit = SIZE.exec(after)?.[1];
    if (!unit || NUMBERED.test(before)) return said;
    if (first < second && OF_MANY.test(before)) return `${a}-`;
    // «3 5 миллиметра» is 3.5, and «7 8 миллиметров» are 7 to 8.
    if (first + 1 === second ? !/сантиметра|см/.test(unit) : first < second && second > 9) return `${a}-`;
    return second < 10 ? `${a},` : said;
  };

export const withFractions = (text: string, isOne = SURELY_ONE): string =>
  text
    .replace(/(?<![а-яё])пол(?=(?:санти|милли)метра)/gi, '0,5 ')
    .replace(/(?<=\d)\s+с\s+половиной/gi, ',5')
    .replace(
      /(?:(\d+)\s+(?:цел[а-я]*\s+)?(?:и\s+)?)?(\d\d?)\s+(?:десят|(сот))[а-я]*/gi,
      (_, before = '0', part: string, hundredths) => `${before},${hundredths ? part.padStart(2, '0') : part}`,
    )
    // A breath within «тридцать два миллиметра»
    .replace(BROKEN, '')
    // «1 0 5», «0 0 8», «0 33»
    .replace(/(?<![\d.,a-z])(\d) 0 (?=\d(?![\d.,]))/gi, '$1,0')
    .replace(/(?<![\d.,])0\s+(?=\d)/g, '0,')
    .replace(CM_AND_MM, '$1,$2 см')
    .replace(TIME, '$1:')
    .replace(TWO_NUMBERS, joined(isOne));
