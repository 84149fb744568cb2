// no-i18n-file: spoken Russian
/** How a doctor takes something back while speaking. */
import { WORD_END, WORD_START, wholeWord } from '../../base/wordEdges.ts';
import { VERTEBRA_LETTER } from './levels.ts';
import { dNum } from './numbers.ts';
import { withShortUnits } from './units.ts';

const TAKING_BACK = [
  'точнее|верне[ей](?!\\s+всего)|ой(?!\\s+(?:забыл|ещ[её]|и)(?![а-яё]))|поправка|поправляю|поправлюсь|исправляю(?:сь)?|исправление|исправь(?:те)?|извин(?:ите|яюсь)|прошу прощения',
  'прост(?:ите|и)|пардон|виноват[а]?|отмена|отменяю|отмените|отставить|ошибся|ошиблась|ошибочка|ошибка|оговорился|оговорилась',
  'оговорка|показалось|не то|перепутал[а]?|хотела? сказать|имела? в виду',
  '(?:не так|неправильно|неверно|наоборот)(?=\\s*(?:[.,;!?]|$))',
  '(?:минутку|секунду|погодите|подожди(?:те)?|стоп)(?=[\\s,.]+(?:с?лев|с?прав|\\d))',
].join('|');
/** «То есть» may as well explain. */
export const CORRECTION_WORDS = `${TAKING_BACK}|то есть`;

/** Correction words; the second leaves out «нет», which may as well deny a finding. */
export const FIX = wholeWord(`нет|${CORRECTION_WORDS}`, 'i');
export const PLAIN_FIX = wholeWord(TAKING_BACK, 'i');

const VALUE = `(?:во? |на |по )(?:верхн|нижн|средн|передн|задн|медиальн|латеральн|наружн|внутренн)[а-я]+(?![а-я])|(?:это )?(?:во? |на |по )?(?:[clst]h?\\d|${VERTEBRA_LETTER} \\d|[св]?лев|[св]?прав|\\d|не |есть |все-?таки |(?:перв|втор|трет|четверт)[а-я]{2,3}(?![а-я]))`;
/** «справа, нет, слева», and «12 мм нет 15 мм» as it is heard without marks. */
const NO_THEN = new RegExp(
  `,\\s*нет,|,\\s*нет\\s+(?:есть|все-?таки)\\s|(?:(?:лев|прав)[а-я]*|\\d|[мс]м)\\s+нет,|(?:(?:лев|прав)[а-я]*|\\d|[мс]м)[,\\s]+нет\\s+(?=${VALUE})`,
);

/** «Наоборот» does not tell what is to change places. */
export const isReversed = (text: string): boolean => /наоборот/i.test(text);

/** Whether a text still holds a correction together with what it corrects. */
export const saysCorrection = (text: string): boolean =>
  PLAIN_FIX.test(text) || NO_THEN.test(withShortUnits(dNum(text)));

const LEAD = `(?:(?:ах|а|ну|так|э+)[\\s,]+)?`;
const TAKES_BACK = new RegExp(
  `^${LEAD}(?:нет(?:,| (?=${VALUE}))|не (?:в )?(?:с?лев|с?прав|\\d)[^,]*,? а |(?:я )?${WORD_START}(?:${CORRECTION_WORDS})${WORD_END}(?=(?:[\\s,.!]+[^\\s,.!]+){0,5}[\\s.!]*$))`,
  'i',
);

/** Whether a sentence only makes sense as a correction of the one before it: «Нет, слева.» */
export const takesBack = (sentence: string): boolean => TAKES_BACK.test(dNum(sentence.trim()));

const LEADS_BACK = new RegExp(
  `^(?:(?:ах|а|ну|так|э+|я|нет|не [^,]{1,30}, а|${CORRECTION_WORDS})${WORD_END}[\\s,.!]*)+`,
  'i',
);

/** «Ой» or «нет, простите» by itself: what is meant comes with the next breath. «Нет» alone may as well deny. */
export const onlyTakesBack = (text: string): boolean => PLAIN_FIX.test(text) && !text.trim().replace(LEADS_BACK, '');

/** «Нет, слева» without its «нет». */
export const correctedWords = (sentence: string): string =>
  (takesBack(sentence) && sentence.trim().replace(LEADS_BACK, '')) || sentence;

const NEXT_SENTENCE = /[.!?]?(?:\s*\n\s*|(?<=[.!?])\s+)([^.!?\n]+)/g;

/** «Киста справа. Нет, слева.» in one sentence, so that no part of it stands without the other. */
export const withCorrectionsJoined = (said: string): string =>
  said.replace(NEXT_SENTENCE, (whole, sentence: string) =>
    takesBack(sentence) ? `, ${sentence[0]!.toLowerCase()}${sentence.slice(1)}` : whole,
  );
