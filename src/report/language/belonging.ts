// no-i18n-file: spoken Russian
/** Tells which spoken numbers a report has in digits: all but those up to ten that count something. */
import { SCALE } from './eponyms.ts';
import { CLASS } from './grades.ts';
import { VERTEBRA_LETTER } from './levels.ts';
import { inDigits, isOblique, type SaidNumber } from './numberWords.ts';
import { UNIT } from './units.ts';

/** «Сегмент м один», «окклюзия м два» */
export const VESSEL = '(?:сегмент[а-яё]*\\sв|(?:сегмент[а-яё]*|стеноз|сужение|окклюзия|тромбоз|аневризма)\\s[амп])';

/** «Индекс Инсалла», whose value is a fraction, and «зуб», whose number has a point */
export const RATIO =
  '(?<![а-яё])(?:(?:со)?отношени[ея]|индекс|икд|suv|кти|доза|нагрузка|rv/lv|qp/qs|пса(?: до)?)(?:\\s[а-яёa-z/-]+){0,3}';
export const TOOTH = '(?<![а-яё])(?:recist|зуба?)';
export const STAGE = '(?:степен|стади|балл)';

/** What has a number for a name or a value: «эль четыре пять», «Fazekas два», «индекс Инсалла один и два» */
export const NUMBERED = new RegExp(
  `(?:${SCALE}|${CLASS}|(?<![а-яё])(?:${VERTEBRA_LETTER}(?:(?<!эс)[\\s-]\\d\\d?)?|э[мн]|вэ|кт|[тс]|0|через|${VESSEL})|(?:${RATIO}|${TOOTH})(?:\\s\\d\\sи)?)[\\s-]+$`,
  'i',
);
/** «Пять на семь с половиной миллиметров», «два три степени», «одна целая», «на шести часах» */
const MEASURED = new RegExp(
  `^(?:\\s+(?:\\d+(?:,\\d+)?|на|и|до|с\\s+половиной|цел[а-яё]+|[хx×])(?![а-яё\\d]))*\\s*(?:${UNIT}|единиц|${STAGE}|(?:цел|десят|сот)(?:ая|ых)|час(?!т))|^\\s+на\\s+\\d`,
  'i',
);
/** «Два округлых очага», «три из них» */
const COUNTS_NEXT =
  /^(?:-\d)? (?:[а-яё-]+[ыи][ех] )*(?!справа|слева|кило|нано)(?:[а-яё-]{3,}(?:[аяыи]х?|[ая]м|ми|[ое]в|ей)(?<!ая)|из|сторон|кист|лет)(?![а-яё])/i;
/** «Ещё один», «очагов два», «числом до десяти» */
const COUNTS_LAST =
  /(?:ещ[её]|[а-яё]{3}(?<!метр|литр|процент|градус)(?:ов|ев|ей)|числом|все|всех|их|из)(?:\s+(?:до|около|более|менее|не менее|по-прежнему|теперь|было))*\s*$/i;
const AT_MOST = /(?:до|от|со?|равно|около|более|менее|больше|меньше)\s+$/i;
/** How far what a number belongs to may lie. */
const NEAR = 80;

function isWritten({ said, value, ...around }: SaidNumber): boolean {
  const [before, after] = [inDigits(around.before.slice(-NEAR)), inDigits(around.after.slice(0, NEAR))];
  if (value === 0 || (NUMBERED.test(before) && !isOblique(said))) return true;
  // «Ещё один 5 мм»
  if (value < 5 && COUNTS_LAST.test(before) && /^[\s,]+\d/.test(after)) return false;
  if (MEASURED.test(after)) return true;
  // «Двадцать пятый»
  if (value > 10) return !/^\s+(?:перв|втор|трет|четв|пят|шест|седьм|восьм|девят)/i.test(after);
  if (value === 1 || /^две$/i.test(said) || COUNTS_NEXT.test(after) || COUNTS_LAST.test(before)) return false;
  return !isOblique(said) || AT_MOST.test(before);
}

export const withNumbersWritten = (text: string): string => inDigits(text, isWritten);
