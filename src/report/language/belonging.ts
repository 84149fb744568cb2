// no-i18n-file: spoken Russian
/** Tells which spoken numbers a report has in digits: all but those up to ten that count something. */
import { SCALE } from './eponyms.ts';
import { CLASS } from './grades.ts';
import { VERTEBRA_LETTER } from './levels.ts';
import { inDigits, isOblique } from './numberWords.ts';
import { UNIT } from './units.ts';

/** «Сегмент м один», «окклюзия м два» */
export const VESSEL = '(?:сегмент[а-яё]*|стеноз|сужение|окклюзия|тромбоз|аневризма)\\s[амп]';
/** «Индекс Инсалла», whose value is a fraction */
export const RATIO = '(?<![а-яё])(?:(?:со)?отношени[ея]|индекс|икд|доза|suv|пса)(?:\\s[а-яёa-z/-]+){0,3}';

/** What has a number for a name or a value: «эль четыре пять», «Fazekas два», «индекс Инсалла один и два» */
export const NUMBERED = new RegExp(
  `(?:${SCALE}(?:\\s\\d\\s[абцэ]{1,2})?|${CLASS}|${RATIO}(?:\\s\\d\\sи)?|(?<![а-яё])(?:${VERTEBRA_LETTER}(?:(?<!эс)[\\s-]\\d\\d?)?|э?[мн]|кт|[тс]|0|(?:через|зуба?)(?:\\s\\d)?|${VESSEL}))[\\s-]+$`,
  'i',
);
/** «Пять на семь миллиметров», «на трёх и на девяти часах» */
const MEASURED = new RegExp(
  `^(?:\\s+(?:[\\d,]+|на|и|до|с половиной)(?![а-яё]))*\\s*(?:${UNIT}|степен|балл|целая|(?:цел|десят|сот)ых|час(?!т))`,
  'i',
);
/** «Два округлых очага», «пять шесть очагов», «три из них» */
const COUNTS_NEXT =
  /^(?: \d)? (?:[а-яё-]+[ыи][ех] )*(?!справа|слева|кило|нано)(?:[а-яё-]{3,}(?:[аяыи]х?|[ое]в|ей)(?<!ая)|из|сторон)(?![а-яё])/i;
/** «Ещё один», «очагов два», «числом до десяти» */
const COUNTS_LAST = /(?:ещ[её]|[а-яё]{3}(?<!метр)ов|числом|все|их)(?:\s+до)?\s*$/i;
/** «Не менее десяти», but «из двух» */
const AS_FIGURE = /(?:до|от|на|около|более|менее|больше|меньше)\s$/i;
const IN_DIGITS = /^\s+(?:по\s+)?\d+(?! ?(?:милли|санти)метра(?![а-яё]))/i;
/** How far what a number belongs to may lie. */
const NEAR = 80;

function isWritten(said: string, value: number, textBefore: string, textAfter: string): boolean {
  const [before, after] = [inDigits(textBefore.slice(-NEAR)), inDigits(textAfter.slice(0, NEAR))];
  // «Двадцать пятый»
  if (value > 10) return !/^\s+(?:перв|втор|трет|четв|пят|шест|седьм|восьм|девят)/i.test(after);
  if (value === 0 || (NUMBERED.test(before) && !isOblique(said))) return true;
  // «Ещё один пять миллиметров», and «один 5 мм»: a recogniser has one number all in digits, or none of it
  if (value < 5 && (COUNTS_LAST.test(before) ? /^[\s,]+\d/.test(after) : IN_DIGITS.test(textAfter))) return false;
  if (MEASURED.test(after)) return true;
  if (value === 1 || COUNTS_NEXT.test(after) || COUNTS_LAST.test(before)) return false;
  return !isOblique(said) || AS_FIGURE.test(before);
}

export const withNumbersWritten = (text: string): string => inDigits(text, isWritten);
