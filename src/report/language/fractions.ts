// no-i18n-file: spoken Russian
/** Fractions, in text that has its numbers in digits. */
import { WORD_START } from '../../base/wordEdges.ts';
import { UNIT } from './units.ts';

const BY = '\\s*(?:на\\s|[xх×])';
const WHOLE = '(?<![\\d.,a-zа-я])(\\d\\d?)';

/** «Полсантиметра» */
const HALF = new RegExp(`${WORD_START}пол[- ]?(?=(?:санти|милли)метра|[см]м)`, 'gi');
/** «1 см 2 мм» */
const CM_AND_MM = new RegExp(`${WHOLE} ?(?:см|сантиметр[а-я]*) (?:и )?(\\d) ?(?:мм|миллиметр[а-я]*)(?![а-я])`, 'gi');
/** «2 и 5», and where it can't be two findings of two and of five millimetres. */
const AND = new RegExp(`${WHOLE} и (?=\\d(?:${BY}|\\s*${UNIT}|$))`, 'gi');
/** «Два очага 6 и 4 миллиметра» */
const SEVERAL = '(?<!(?:два|две|двух|двумя|2|узлы|очаги|(?<![а-яё] )кисты)\\s(?:[а-яё]+\\s){0,3})';
const SURELY_ONE = new RegExp(
  `${SEVERAL}${WHOLE}\\s+и\\s+(?=\\d[5-9]?(?:${BY}\\d|\\s*(?:(?:санти|милли)(?:метр|литр)а|тл|тесла)(?![а-я])))`,
  'gi',
);
/** «3 5 миллиметра» is 3.5, and «7 8 миллиметров» are 7 to 8. */
const TWO_NUMBERS = new RegExp(`${WHOLE} (\\d\\d?)(?=(?:${BY}\\s*\\d[\\d., ]*)?\\s*(${UNIT}))`, 'gi');
/** What a number of its own follows: «сегмент 4 5 мм», «эль 4 5 мм». */
const NUMBERED =
  /(?:(?:сегмент|уров|зон|ребр|позвон|степен|стади|тип|категори|групп|класс|рад|столл?ер|пфиррман|модик|фазекас|босниак)[а-я]*|[a-z]{3,}|(?:^|[ -])(?:эль|эс|це|тэ|тх|th|[a-zлсцт])|№)\s*$/i;

/** Written with a comma as in a report, where the numbers of two findings stay two, or else with a point. */
export function withFractions(text: string, point: ',' | '.'): string {
  const whole = text
    .replace(HALF, `0${point}5 `)
    .replace(/(?<=\d)\s+с\s+половиной/gi, `${point}5`)
    .replace(
      /(?<![\d.,a-z])(?:(\d+)\s+(?:цел[а-я]*\s+)?(?:и\s+)?)?(\d\d?)\s+(?:десят|(сот))[а-я]*/gi,
      (_, before = '0', part: string, hundredths) => before + point + (hundredths ? part.padStart(2, '0') : part),
    )
    .replace(/(?<![\d.,a-z])(\d) 0 (?=\d(?![\d.,]))/gi, `$1${point}0`)
    .replace(/(?<![\d.,])0\s+(0\s+)?(?=\d)/g, (_, second) => `0${point}${second ? 0 : ''}`)
    .replace(CM_AND_MM, `$1${point}$2 см`)
    .replace(point === ',' ? SURELY_ONE : AND, `$1${point}`);
  return whole.replace(TWO_NUMBERS, (said, a: string, b: string, unit: string, at: number) => {
    const [first, second] = [Number(a), Number(b)];
    if (NUMBERED.test(whole.slice(0, at))) return said;
    const isRange = first + 1 === second ? !/сантиметра|см/.test(unit) : first < second && second > 9;
    if (isRange) return `${a}-${b}`;
    const isOne = b.length === 1 && (a.length === 1 || (/метра$/.test(unit) && second > 4));
    return isOne ? a + point + b : said;
  });
}
