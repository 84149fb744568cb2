// no-i18n-file: spoken Russian
/** Fractions, in text that has its numbers in digits: «7 с половиной» is 7,5. */
import { WORD_START } from '../../base/wordEdges.ts';
import { NUMBERED, RATIO, STAGE, TOOTH } from './belonging.ts';
import { SCALE } from './eponyms.ts';
import { UNIT } from './units.ts';

const BY = '\\s*(?:на\\s|[xх×])';
const WHOLE = '(?<![\\d.,a-zа-я])(\\d\\d?)';
const CM_AND_MM = new RegExp(`${WHOLE} ?(?:см|сантиметр[а-я]*) (?:и )?(\\d) ?(?:мм|миллиметр[а-я]*)(?![а-я])`, 'gi');

/** Two numbers next to each other are one, a range or just two. What stands around them tells. */
const TWO_NUMBERS = /(?<![\d.,a-zа-я-])(\d\d?)( и)? (?=(\d\d?)(?!\d|[.,]\d))/gi;
/** «Зуб 3 6», whose second number begins nothing new */
const OF_TOOTH = new RegExp(`${TOOTH} (\\d )?$`, 'i');
const OF_RATIO = new RegExp(`${RATIO} $`, 'i');
/** «3 4 межплюсневый промежуток», «гонартроз 2 3 степени», «через 7 10 дней» */
const RANGE = new RegExp(`^ (?:меж|промежут|${STAGE}|ст(?![а-яё])|дн|сут|недел|месяц|лет|час)`, 'i');
/** «Fazekas 2 3» */
const GRADES = new RegExp(`(?:${SCALE}|кт) $`, 'i');
const SIZE = new RegExp(`^(?:${BY}\\s*\\d[\\d., ]*)?\\s*(${UNIT})`, 'i');
/** «Два очага 6 и 4 миллиметра» */
const SEVERAL = /(?:два|две|двух|двумя|2|узлы|очаги|(?<![а-яё] )кисты)\s(?:[а-яё]+\s){0,3}$/i;
/** «2 и 5 миллиметра» is one size. */
const SURELY_ONE = new RegExp(`^(?:${BY}\\d|\\s*(?:(?:санти|милли)(?:метр|литр)а|тл|тесла)(?![а-я]))`, 'i');
/** «2 и 5 мм» may as well be two findings of two and of five millimetres. */
export const MAYBE_ONE = new RegExp(`^(?:${BY}|\\s*${UNIT}|$)`, 'i');

/** The first of two numbers with the mark that joins it to the second. */
const joined =
  (isOne: RegExp) =>
  (said: string, a: string, and: string | undefined, b: string, at: number, text: string): string => {
    const [before, after] = [text.slice(Math.max(0, at - 80), at), text.slice(at + said.length + b.length)];
    const [first, second] = [Number(a), Number(b)];
    const tooth = OF_TOOTH.exec(before);
    if (tooth) return tooth[1] ? said : `${a}.`;
    if (OF_RATIO.test(before)) return `${a},`;
    if (and) return second < 10 && isOne.test(after) && !SEVERAL.test(before) ? `${a},` : said;
    const unit = SIZE.exec(after)?.[1];
    if (RANGE.test(after) || (!unit && GRADES.test(before))) return first < second ? `${a}-` : said;
    if (!unit || NUMBERED.test(before)) return said;
    // «3 5 миллиметра» is 3.5, and «7 8 миллиметров» are 7 to 8.
    if (first + 1 === second ? !/сантиметра|см/.test(unit) : first < second && second > 9) return `${a}-`;
    return second < 10 && (first < 10 || (/метра$/.test(unit) && second > 4)) ? `${a},` : said;
  };

export const withFractions = (text: string, isOne = SURELY_ONE): string =>
  text
    .replace(new RegExp(`${WORD_START}пол[- ]?(?=(?:санти|милли)метра|[см]м)`, 'gi'), '0,5 ')
    .replace(/(?<=\d)\s+с\s+половиной/gi, ',5')
    .replace(
      /(?<![\d.,a-z])(?:(\d+)\s+(?:цел[а-я]*\s+)?(?:и\s+)?)?(\d\d?)\s+(?:десят|(сот))[а-я]*/gi,
      (_, before = '0', part: string, hundredths) => `${before},${hundredths ? part.padStart(2, '0') : part}`,
    )
    // «1 0 5», «0 0 8», «0 33»
    .replace(/(?<![\d.,a-z])(\d) 0 (?=\d(?![\d.,]))/gi, '$1,0')
    .replace(/(?<![\d.,])0\s+(?=\d)/g, '0,')
    .replace(CM_AND_MM, '$1,$2 см')
    .replace(TWO_NUMBERS, joined(isOne));
