// no-i18n-file: spoken Russian
/** Tells what a spoken number belongs to. Reports have sizes, levels and grades in digits, and what is counted in words. */
import { SCALE } from './eponyms.ts';
import { withFractions } from './fractions.ts';
import { CLASS } from './grades.ts';
import { VERTEBRA_LETTER } from './levels.ts';
import { type SaidNumber, withSomeDigits } from './numberWords.ts';
import { UNIT, withUnitsWritten } from './units.ts';

const MORE =
  '(?:\\s+(?:\\d+(?:[.,]\\d+)?|на|и|до|с\\s+половиной|цел[а-яё]+|десят[а-яё]+|сот[а-яё]+|[хx×])(?![а-яё\\d]))*';
const NOT_COUNTED = '(?!\\s+(?:час|уров|сторон|трет|четверт))';
/** «Очагов», «округлых» */
const COUNTABLE = '[а-яё]+(?:[ое]в|ей|[ыи]х)(?![а-яё])';
/** Nothing follows that could be counted. */
const ENDS = `(?: *\\n(?!${COUNTABLE})|\\s*(?:[.,;]|$|[a-z]|(?:ранее|прежде|был[аои]?|стал[аои]?|сейчас|теперь|справа|слева|нет|ой|простите|[а-яё]{3,}(?:[ая]я|ый|ое|[джх]ний))(?![а-яё])))`;
/** «Сегмент м один», «окклюзия м два» */
export const VESSEL = '(?:сегмент[а-яё]*\\sв|(?:сегмент[а-яё]*|стеноз|сужение|окклюзия|тромбоз|аневризма)\\s[амп])';

/** What stands before and after a number that a report has in digits. */
const WITH_IT = [
  // «Пять на семь с половиной миллиметров», «два три степени», «четыре десятых»
  ['', `${MORE}\\s*(?:${UNIT}|единиц|степен|стади|балл|цел(?:ая|ых)|десят(?:ая|ых)|сот(?:ая|ых))`],
  // «Размером пять на семь», but not «на двух уровнях»
  ['', `\\s+на\\s+\\d+${NOT_COUNTED}`],
  // «Ноль восемь», «одна целая четыре десятых»
  ['(?:(?<![\\d,])0|цел[а-яё]+(?:\\s+и)?)'],
  // «Эль четыре пять», «с пять с шесть», «на тэ два», «сегмент м один»
  [`(?<![а-яё])(?:${VERTEBRA_LETTER}|э[мн]|вэ|т|${VESSEL})(?:[\\s-]+\\d\\d?)?`],
  ['(?<![а-яё])с', '\\s+с\\s+\\d'],
  ['(?<![а-яё])с\\s+\\d\\s+с'],
  // «Поражение КТ один»
  ['пневмони[^.;\\n]{0,40}\\sкт'],
  ['(?<![а-яё])кт(?:\\s\\d)?', '\\s*(?:[.,;\\n]|$|\\d|площад|объ[её]м|пораж)'],
  // «Fazekas два», «MTA два справа и три слева», «в сегменте шесть», «Столлер два три»
  [`(?:${SCALE}(?:\\s\\d\\s(?:справа|слева)(?:\\sи)?)?|${CLASS})`, `(?! ${COUNTABLE})`],
  [`${SCALE}\\s\\d(?:\\s(?:и|плюс))?`, ENDS],
  // «Индекс Инсалла один и два»
  ['(?:индекс|отношение|икд|suv|пса|qp/qs|recist|доза|нагрузка|зуба?)(?:\\s[а-яё-]+){0,3}(?:\\s\\d(?:\\s+и)?)?'],
  // «На шести часах», «через три шесть месяцев», but «в течение двух лет»
  ['(?<![а-яё])(?:через|на|до|от|с|к|и|\\d)', '(?:\\s+(?:до|и)?\\s*\\d+)*\\s+(?:час(?!т)|дн|сут|недел|месяц)'],
];
/** «Справа восемь, слева пять миллиметров», «сейчас семь», «эндометрий восемь»: the unit goes without saying. */
const WITHOUT_UNIT = [
  ['', '[\\s,]+(?:и\\s+)?(?:с?прав|с?лев)[а-яё]{1,3}\\s+(?:до\\s+)?\\d'],
  ['(?:[а-яё]{4,}(?<!т|ся|ны|[мб]олее|менее|около)|был|до|на|от|со?)', `(?:\\s+до\\s+\\d+)?${ENDS}`],
];
/** The number itself stands as «#» between the two. */
const anyOf = (places: string[][]): RegExp =>
  new RegExp(places.map(([before, after = '']) => `${before && `(?<=${before}[\\s-]+)`}#${after}`).join('|'), 'i');
const [BELONGS, BELONGS_WITHOUT_UNIT] = [anyOf(WITH_IT), anyOf([...WITH_IT, ...WITHOUT_UNIT])];

/** What is counted: «ещё один», «очагов два», «числом до десяти» */
const COUNTED = new RegExp(
  `(?:ещ[её]|[а-яё]{3}(?<!метр|литр|процент|градус)(?:ов|ев|ей)|числом|все|всех|их|из|\\d\\s(?!${UNIT})[а-яё]{4,}\\s(?:справа|слева))(?:\\s+(?:до|около|более|менее|не менее|по-прежнему|теперь|было))*\\s*$`,
  'i',
);

function isWritten({ said, value, before, after }: SaidNumber): boolean {
  if (value === 0) return true;
  // A unit is never «одна» or «две».
  if (/^(?:одн(?:[ао]|ой)|две)$/i.test(said)) return /^\s+(?:цел|десят|сот)/i.test(after);
  const isCounted = COUNTED.test(before);
  // «Двадцать пятый»
  if (value > 10 && value % 10 === 0 && /^\s+(?:перв|втор|трет|четв|пят|шест|седьм|восьм|девят)/i.test(after))
    return false;
  if (isCounted && value < 5 && /^[\s,]+\d/.test(after)) return false;
  if (value > 10 && !isCounted) return true;
  return (value > 1 && !isCounted ? BELONGS_WITHOUT_UNIT : BELONGS).test(`${before}#${after}`);
}

export const withNumbersWritten = (text: string): string => withSomeDigits(text, isWritten);

/** «12 мм ранее 8», «справа до 6 слева до 4 мм» */
const NEXT_SIZE =
  /(?<=\d(?: ?(?:[мс]м|мл|%))?) (?=(?:(?:ранее|прежде) (?:был[аои]? )?(?:до |около )?|(?:справа|слева) до )\d)/gi;
/** A pause within a size. */
const PAUSE = new RegExp(`(?<=\\d)\\s+(?=на\\s+\\d|${UNIT})|(?<=\\d\\s+на)\\s+(?=\\d)`, 'gi');

export const withSizesWritten = (text: string): string =>
  withUnitsWritten(withFractions(text.replace(PAUSE, ' '), ',')).replace(NEXT_SIZE, ', ');
