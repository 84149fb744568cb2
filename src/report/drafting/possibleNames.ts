// no-i18n-file: spoken Russian
/**
 * What no rule knows as personal and what may still be: rare and foreign names, addresses. Nothing of it is cut, since an
 * ordinary word may look the same; the text then stays on this computer.
 */

import { memoizeByText } from '../../base/memoizeByText.ts';
import { low } from '../../base/wordEdges.ts';
import { allMatches } from '../language/forms.ts';
import { isEponym } from '../language/namesInTerms.ts';
import { isNearOrdinary, isOrdinary, ordinaryWords } from './ordinaryWords.ts';
import { COUNT_WORD, END, PERSONAL_LABELS, START } from './personalNumbers.ts';

const COUNTED = new RegExp(`^${COUNT_WORD}$`);
export const VERB_OR_ADJECTIVE =
  /(?:[её]т|[иаяую]т|ся|[а-я]{2}л[аои]сь|[аие]ть|ал[аио]?|ил[аио]?|[ае]н[аоы]?|[её]н|но|ый|ая|ое|ые|ого|ому|ых|ым|ыми|ую|ой|ски|о)$/;
const DISEASE = /[а-я]{4}(?:оз|ит|ом)(?:[аыуе]|ом|ой|ов|ами|ах)?$/;
/** Of anatomy and methods, and the cases that a lone name seldom stands in. */
const NOUN = /(?:[а-я]{2}(?:[цзфгтпмндрл]и)[яюией]|ост[ьи]|ом|ами|ями|ах|ях|ов|ев|ей|ием|иями|ия|ие|ий)$/;

const isRare = (word: string): boolean => word.length > 2 && !isOrdinary(word) && !COUNTED.test(word);

/** «Гусева» begins as «густая» does, but is no form of it. */
const hasSurnameForm = (word: string): boolean => isRare(word) && !isNearOrdinary(word);

const beginsAlike = (a: string, b: string): boolean => {
  const length = Math.max(4, Math.ceil(0.6 * Math.min(a.length, b.length)));
  return a.slice(0, length) === b.slice(0, length);
};

/** A medical word that reports don't have begins as another that they have. */
const isUnknown = memoizeByText(
  (word): boolean =>
    isRare(word) &&
    (/[a-z]/.test(word) || (!isNearOrdinary(word) && ![...ordinaryWords()].some((known) => beginsAlike(word, known)))),
);

/** Whether a word right beside somebody's name may be a part of it; all these words are in lower case. */
export const isRareNoun = (word: string): boolean =>
  isRare(word) && ![VERB_OR_ADJECTIVE, DISEASE, /(?:ие|ость)$/].some((form) => form.test(word));

export const mayBeName = (word: string): boolean => isRareNoun(word) && !NOUN.test(word) && isUnknown(word);

const SURNAME = /(?:[оеё]в(?:а|у|ым|ой)?|(?<!иче)ск(?:ий|ая|ого|ой|ому))$/;

const arePartsOfName = (first: string, second: string): boolean =>
  ![first, second].some(isEponym) &&
  ((mayBeName(first) && mayBeName(second)) ||
    ([first, second].some((word) => SURNAME.test(word)) && [first, second].every(isUnknown)));

/** After «пациент» or «хирург» fewer words are anything else. */
const mayFollowPerson = (word: string): boolean => isRareNoun(word) && !PERSON.test(word) && isUnknown(word);

const NAME_BETWEEN =
  '[а-яё]*\\s+(?:(?!(?:у|с|к|о|в|и|на|от|из|для)\\s)[А-ЯЁа-яё]+(?:-[А-ЯЁа-яё]+)*\\s+(?:[—–-]\\s+)?){0,2}';
/** What a patient has too: «перелом Смита» is a term, «перелом Иванова» may be none. */
const OWN_HEAD =
  '(?:повреждени|перелом|артери|вен|узел|узл|связк|кист|опухол|грыж|невром|контрактур|дивертикул|фрагмент|бляшк|очаг|абсцесс|зоб|сустав|сухожили)';
const TERM_HEAD =
  '(?:болезн|синдром|симптом|феномен|признак|аномали|мальформаци|деформаци|дефект|индекс|критери|классификаци|шкал|угол|угла|лини|треугольник|пространств|канал|проток|складк|ядр|извилин|комиссур|пучок|пучк|дуг|петл|точк|проб|тест|операци|пластик|анастомоз|катетер|стент|шунт|баллон|протез|эндопротез|имплантат|комплекс|клапан|сосоч|ампул|бурс|ямк|отверсти|карман|борозд|круг|синус|клетк|тетрад|энцефалопати|хоре|лимфом|сарком|тиреоидит|гранулематоз|единиц|стади|кольц|кольца|помп|резервуар|жом|сток|стимулятор|бугор|бугр|склероз|аппарат|пластин|желез)';
/** After these a name is a term: «болезнь Осгуда Шлаттера». */
export const EPONYM_HEAD = `(?:${OWN_HEAD}|${TERM_HEAD})${NAME_BETWEEN}`;
const IS_TERM = new RegExp(`${START}(?:${EPONYM_HEAD}|по\\s+(?:[А-ЯЁа-яё]+\\s+[—–-]\\s+)?)$`, 'i');
const IS_TERM_SURELY = new RegExp(`${START}${TERM_HEAD}${NAME_BETWEEN}$`, 'i');
export const RUSSIAN_SURNAME =
  /(?:[оеё]в|[иы]н)(?:а|у|ы|ым|ой|е)?$|[сц]к(?:ий|ая|ого|ой|ому|им|ую)$|(?:енко|швили|дзе)$/i;

/** Whether a text ends where a term may go on with somebody's name. */
export const endsInTermHead = (text: string): boolean => IS_TERM.test(text);

/** Whether a name that follows this text belongs to a medical term. */
export const belongsToTerm = (before: string, name: string): boolean =>
  IS_TERM_SURELY.test(before) || (IS_TERM.test(before) && !RUSSIAN_SURNAME.test(name));

const FOREIGN_LETTERS = /(?![\p{Script=Cyrillic}\p{Script=Latin}\p{Script=Greek}ªºµ])\p{L}+/gu;
const WORDS = /[a-zà-ÿа-яё]+(?:-[a-zà-ÿа-яё]+)*/gi;
export const PERSON = new RegExp(
  `${START}(?:patient|name|пациент(?:к[аиуе]|ом|[ауе])?|больн(?:ой|ая|ого|ому|ую)|мальчик|девочка|ребенок|мужчина|женщина|господин|госпожа|гражданин|гражданка|фамили[яеи]|имя|врач|доктор|хирург|невролог|терапевт|заведующ[а-я]+|отделением|муж|жена|сын|дочь|мать|отец|мама|папа|брат|сестра|бабушка|дедушка|т[её]тя|дядя|описал[аи]?|выполнил[аи]?|направил[аи]?)$`,
);

/** «печень Кузнецовой» inside a sentence, and «Кузнецов.» alone. */
const SURNAME_ALONE = [
  /(?<=[а-яёa-z,] )[А-ЯЁ][а-яё]+(?:(?:[оеё]в|[иы]н)(?:а|у|ым|ой)?|[сц]к(?:ий|ая|ого|ой|ому))(?![а-яё])/g,
  /(?<=^|[.!?\n]\s*)[а-яё]{3,}(?:[оеё]ва?|[иы]на|[сц]к(?:ий|ая))(?=\s*(?:[.\n]|$))/gi,
  /(?<![а-яё])[а-яё]{4,}ян(?![а-яё])/gi,
];

const LATIN_NAME = /(?<![A-Za-zÀ-ÿ])[A-Z][a-zà-ÿ]{3,}(?![A-Za-zÀ-ÿ])/g;
/** «Петя, 6 лет», «Дмитрич». */
const WITH_AGE = new RegExp(
  `${START}[а-яё]{3,}(?=,?\\s+(?:\\d{1,3}|${COUNT_WORD}(?:\\s+${COUNT_WORD})?)\\s+(?:лет|год))|${START}[а-яё]{4,}[иы]ч${END}`,
  'gi',
);

/** The pieces of a text that may name somebody. */
export function possibleNames(text: string): string[] {
  const words = [...text.matchAll(WORDS)].map(({ 0: word, index }) => ({ word: low(word), index }));
  const names = words.flatMap(({ word, index }, i) => {
    const before = words[i - 1];
    const gap = before && text.slice(before.index + before.word.length, index);
    if (!gap || !/^[ :—–-]+$/.test(gap)) return [];
    const isName = PERSON.test(before.word)
      ? mayFollowPerson(word)
      : arePartsOfName(before.word, word) && !IS_TERM.test(text.slice(0, before.index));
    return isName ? [`${before.word} ${word}`] : [];
  });
  return [
    ...PERSONAL_LABELS.flatMap((label) => allMatches(text, label)),
    ...allMatches(text, FOREIGN_LETTERS),
    ...names,
    ...[...SURNAME_ALONE, LATIN_NAME]
      .flatMap((rule) => [...text.matchAll(rule)])
      .filter(
        ({ 0: name, index }) => hasSurnameForm(low(name)) && !isEponym(name) && !IS_TERM.test(text.slice(0, index)),
      )
      .map(([name]) => name),
    ...allMatches(text, WITH_AGE).filter((name) => isRareNoun(low(name)) && !PERSON.test(low(name))),
  ];
}
