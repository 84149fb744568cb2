// no-i18n-file: spoken Russian
/** What «сотри», «отмени» and the like take back, and what is said anew behind them. */
import { low } from '../../base/wordEdges.ts';
import { dWords } from '../language/forms.ts';
import { isFinding, isStructure } from '../placing/learned.ts';
import { remarksOf } from '../placing/remarks.ts';
import { isAdjective, isOblique } from '../placing/wordForms.ts';
import type { Cut, SaidOrder } from './commands.ts';
import { ordersIn, wordsIn } from './orders.ts';
import { beginsAnew, hasNumber, lastOf, says, tells, tellsOf, tellsOfImages } from './toldBeside.ts';

/** What may stand before the name of what goes: «сотри фразу про третий желудочек». */
const BEFORE_NAME =
  /^(?:фразу|предложение|про|об?|(?:перв|втор|трет|четверт|пят|шест|седьм|восьм)(?:ый|ой|ий|ую|ое|ь[юе]))$/;

/** How many letters of «сотри левую кисту, справа узел» name what goes. A statement behind them is said anew. */
function lengthOfNamed(rest: string): number {
  const noun = wordsIn(rest).find(({ start, end }) => {
    const word = low(rest.slice(start, end));
    // «Миому», «клиновидную»
    const isAttribute =
      isAdjective(word) || (isOblique(word) && !isFinding(word.replace(/у$/, 'а'))) || /[ую]ю$/.test(word);
    return !isAttribute && !BEFORE_NAME.test(word);
  });
  const behind = noun ? rest.slice(noun.end) : '';
  const isAgain = noun !== undefined && tellsOf(behind, low(rest.slice(noun.start, noun.end)));
  if (isAgain || (beginsAnew(behind) && says(behind))) return noun!.end;
  // «Отмени справа 14» may mean a part of what was said.
  return says(rest) && (beginsAnew(rest) || !hasNumber(rest)) ? 0 : rest.length;
}

/** What is taken back, the last phrase as a whole, or why: «сотри кисту», «удали это, сосуд», but not «отмена гормонов». */
export function takenBack({ order, said, rest }: SaidOrder, before: string): Cut | undefined {
  const verb = wordsIn(order).at(-1)!.means;
  const isNamed =
    wordsIn(rest).some(({ means }) => !means) && (/^ (?:фразу )?про /.test(rest) || /undo|size|part/.test(verb));
  if (isNamed) {
    const length = lengthOfNamed(rest);
    const named = wordsIn(rest.slice(0, length)).flatMap(({ means, start, end }) => {
      const word = low(rest.slice(start, end));
      return means || BEFORE_NAME.test(word) ? [] : word;
    });
    // «Ой, простите, сотри кисту»
    const isTalk = !tells(said) || wordsIn(said).every(({ means }) => means);
    const sentence = lastOf(isTalk ? before : said.trim(), /\n|[.!?]\s/);
    const [last = '', another] = sentence.endsWith('.') ? [sentence] : remarksOf(sentence);
    // «Сотри разрыв, передняя связка целая» speaks of the same structure as the last phrase.
    const isOfSame = dWords(rest.slice(length)).some((word) => isStructure(word) && tellsOf(last, word));
    const isNamedThere = named.every((word) => !isAdjective(word) && tellsOf(last, word));
    const isLast = !/size|part/.test(verb) && (!length || (!another && (isNamedThere || isOfSame)));
    // «Отмена гормонов 3 месяца назад» is told of the patient.
    if (verb === 'undo' && !(isLast && (length || beginsAnew(rest)))) return undefined;
    return [[{ ...(isLast && { command: 'undo' }), said: order + rest.slice(0, length) }], length];
  }
  const isShort = dWords(rest).length < 3 && !hasNumber(rest) && !isAdjective(dWords(rest).at(-1) ?? '');
  const isReason = (isShort || / я /.test(rest) || !tellsOfImages(rest)) && !ordersIn(wordsIn(rest)).length;
  return [[{ command: 'undo', said: order }], isReason ? rest.length : 0];
}
