// no-i18n-file: spoken Russian
/** Tells what a spoken number belongs to. Reports have sizes, levels and grades in digits, and what is counted in words. */
import { withFractions } from './fractions.ts';
import { type SaidNumber, withSomeDigits } from './numberWords.ts';
import { UNIT, withUnitsWritten } from './units.ts';

const MORE =
  '(?:[\\s,]+(?:\\d+(?:[.,]\\d+)?|на|и|до|с\\s+половиной|цел[а-яё]+|десят[а-яё]+|сот[а-яё]+|[хx×])(?![а-яё\\d]))*';
const NOT_COUNTED = '(?!\\s+(?:час|уров|сторон|трет|четверт))';
interface Around {
  before?: RegExp;
  after?: RegExp;
}
/** Nothing follows that could be counted. */
const ENDS = '\\s*(?:[.,;]|$|(?:ранее|прежде|был[аои]?|сейчас|теперь|нет|ой|простите)(?![а-яё]))';
/** What stands around a number that a report has in digits. */
const WITH_IT: Around[] = [
  // «Пять на семь с половиной миллиметров»
  { after: new RegExp(`^${MORE}\\s*${UNIT}`, 'i') },
  // «Размером пять на семь», but not «на двух уровнях»
  { after: new RegExp(`^\\s+на\\s+\\d+${NOT_COUNTED}`) },
  { before: /(?<![a-zа-яё\d])\d+\s+на\s$/i, after: new RegExp(`^${NOT_COUNTED}`) },
  // «Ноль восемь», «одна целая четыре десятых»
  { before: /(?:(?<![\d,])0|цел[а-яё]+(?:\s+и)?)\s$/i },
  { after: /^(?:\s+и\s+\d+)?\s+(?:цел(?:ая|ых)|десят(?:ая|ых)|сот(?:ая|ых))/i },
  // «Эль четыре пять», «с пять с шесть», «на тэ два», «сегмент м один»
  {
    before:
      /(?<![а-яё])(?:эль?|э[мнс]|ц[еэ]|си|т[еэ]?(?:[\s-]?(?:аш|ха))?|сегмент[а-яё]*\s[амвп])[\s-]+(?:\d\d?\s+)?$/i,
  },
  { before: /(?<![а-яё])с\s$/i, after: /^\s+с\s+\d/i },
  { before: /(?<![а-яё])с\s+\d\s+с\s$/i },
  // «Поражение КТ один»
  { before: /(?<![а-яё])кт\s$/i, after: /^\s*(?:[.,;]|$)/m },
  // «Fazekas два»
  { before: /[a-z]{2,}(?<!dwi|swi|flair|stir|tof|fs)\s$/i },
  // «Индекс Инсалла один и два»
  { before: /(?:индекс|отношение|пса|qp\/qs|доза|нагрузка)(?:\s[а-яё-]+){0,3}\s(?:\d(?:\s+и)?\s)?$/i },
  // «На шести часах»
  { before: /(?:на|до|от|с|к|и|\d)\s$/i, after: /^(?:\s+(?:до|и)?\s*\d+)*\s+час(?:ах|ам|ов)/i },
];
/** «Справа восемь, слева пять миллиметров», «сейчас семь», «эндометрий восемь»: the unit goes without saying. */
const WITHOUT_UNIT: Around[] = [
  { after: /^[\s,]+(?:и\s+)?(?:с?прав|с?лев)[а-яё]{1,3}\s+(?:до\s+)?\d/i },
  { before: /(?:[а-яё]{4,}(?<!т|ся|ны)|был|до|на|со?)\s$/i, after: new RegExp(`^(?:\\s+до\\s+\\d+)?${ENDS}`, 'im') },
];
/** What is counted: «ещё один», «очагов два», «числом до десяти» */
const COUNTED =
  /(?:ещ[её]|[а-яё]{3}(?<!метр|литр|процент|градус)(?:ов|ев|ей)|числом|все|всех|их|из)(?:\s+(?:до|около|более|менее|не менее|по-прежнему|теперь|было))*\s$/i;

function isWritten({ said, value, before, after }: SaidNumber): boolean {
  // A unit is never «одна» or «две».
  const isCounted = /^(?:одн[ао]|две)$/i.test(said) || COUNTED.test(before);
  // «Двадцать пятый»
  if (value > 10 && value % 10 === 0 && /^\s+(?:перв|втор|трет|четв|пят|шест|седьм|восьм|девят)/i.test(after))
    return false;
  if (isCounted && value < 5 && /^[\s,]+\d/.test(after)) return false;
  if (value === 0 || (value > 10 && !isCounted)) return true;
  return [...WITH_IT, ...(value > 1 && !isCounted ? WITHOUT_UNIT : [])].some(
    (around) => (around.before?.test(before) ?? true) && (around.after?.test(after) ?? true),
  );
}

export const withNumbersWritten = (text: string): string => withSomeDigits(text, isWritten);

/** «12 мм ранее 8», «справа до 6 слева до 4 мм» */
const NEXT_SIZE =
  /(?<=\d(?: ?(?:[мс]м|мл|%))?) (?=(?:(?:ранее|прежде) (?:был[аои]? )?(?:до |около )?|(?:справа|слева) до )\d)/gi;
/** A pause within a size. */
const PAUSE = new RegExp(`(?<=\\d)\\s+(?=на\\s+\\d|${UNIT})|(?<=\\d\\s+на)\\s+(?=\\d)`, 'gi');

export const withSizesWritten = (text: string): string =>
  withUnitsWritten(withFractions(text.replace(PAUSE, ' '), ',')).replace(NEXT_SIZE, ', ');
