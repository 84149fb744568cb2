// no-i18n-file: spoken Russian
/**
 * The last look at a text that would leave this computer: names that no rule knows stand out, since neither reports nor
 * the language have such a word. Nothing of it is cut; the text stays here.
 */
import { low } from '../../../base/wordEdges.ts';
import { allMatches, phraseSplit } from '../../language/forms.ts';
import { isEponym } from '../../language/namesInTerms.ts';
import { isNearOrdinary, isOrdinary, ordinaryWords } from '../ordinaryWords.ts';
import { isGivenName } from '../personalData.ts';
import { COUNT_WORD } from '../personalNumbers.ts';
import { stem } from '../pieces/words.ts';
import {
  belongsToTerm,
  endsInTermHead,
  isRareNoun,
  PERSON,
  RUSSIAN_SURNAME,
  VERB_OR_ADJECTIVE,
} from '../possibleNames.ts';
import { russianAmong } from './russianWords.ts';

const COUNTED = new RegExp(`^${COUNT_WORD}$`);

/** How words of medicine are built, and names are not. */
const MEDICAL_FORMS = [
  /(?<!ск|[оеи]в|ин)(?:ый|ая|ое|ые|ыми)$/,
  /(?:[^аеийоуыэюян]н|[аеио]нн|[а-я]{3}т|енн)(?:ого|ому|ой|ых|ым|ую|ом)$/,
  /иче?ск(?:ий|ая|ое|ие|ого|ой|их|им|ими|ую|ом)$/,
  /[а-я]{3}(?:ирован(?:а|о|ы)?|иру[ею]т(?:ся)?|ующ[а-я]{2,3}|[ае]ни(?:е|ем)|льно|ярно)$/,
  /[а-я]{3}(?:ци|цефали|мегали|алги|плеги|трофи|топи|пекси|пени|кори|фузи|версии?|плаки|томи|пати|графи|скопи|логи|плази|троми|тензи|еми|ури)(?:[яию]|ей)$/,
  /[а-я]{4}(?:оз|ит|(?<!ян|ман|берг|[чщ]ук|енк|вич)ом|цел|стаз|эктоми|пластик)(?:[аыуе]|ом|ой|ов|ами|ах|[яию]|ей)?$/,
];

/** Of a surname, which no kinship with a medical word excuses: «Почкина», «Менисковой». */
const SURNAME =
  /(?:[оеи]в|[иы]н)(?:а|у|ым|ой|е)?$|(?<!иче)ск(?:ий|ая|ого|ому|ой|им|ую)$|(?:енко|швили|дзе|янц?|чук|ук)$/;

const PREFIX =
  '(?:[а-я]{3,}[оеи]|интра|экстра|супра|инфра|ультра|мульти|поли|пери|пара|мета|транс|суб|над|под|меж|внутри|вне|около|пост|пред|анти|гипер|гипо|изо|эндо|экзо|ретро|анте|ре|де|дис|не|мезо)';
const IS_PREFIX = new RegExp(`^${PREFIX}$`);

/** «нижнедолевой», «интрамедуллярный» */
const isCompound = (word: string): boolean =>
  Array.from(word.slice(5), (_, i) => i + 1).some(
    (at) => IS_PREFIX.test(word.slice(0, at)) && isOrdinary(word.slice(at)),
  );

const DEVOICED: Record<string, string> = { б: 'п', в: 'ф', г: 'к', д: 'т', ж: 'ш', з: 'с' };

/** The same for «очаг» and «очак», «эндометрий» and «эндамитрий». */
const soundOf = (word: string): string =>
  word
    .replaceAll('о', 'а')
    .replace(/[еэы]/g, 'и')
    .replace(/(.)\1+/g, '$1')
    .replace(/[бвгджз]$/, (last) => DEVOICED[last]!);

let sounds: ReadonlySet<string> | undefined;

function soundsOrdinary(word: string): boolean {
  sounds ??= new Set([...ordinaryWords()].filter(({ length }) => length >= 4).map(soundOf));
  return [word, stem(word)].some((one) => one.length >= 4 && sounds!.has(soundOf(one)));
}

/** A word of medicine by its make, or one that was misheard by a letter. */
function looksMedical(word: string): boolean {
  if (MEDICAL_FORMS.some((form) => form.test(word))) return true;
  if (isCompound(word)) return true;
  if (soundsOrdinary(word)) return true;
  return !SURNAME.test(word) && isNearOrdinary(word);
}

const WORDS = /[А-ЯЁа-яё]{3,}/g;
/** Before a word that begins a sentence, a heading or a line; a capital tells nothing there. */
const BEGINS = /(?:^|[.!?:;•\n«"({])\s*$/;
/** Enough for the words that a name depends on. */
const CONTEXT = 60;
/** In lower case it is the bronchial tree's, never the woman's name. */
const CARINA = /^карин(?:а|ы|е|у|ой)$/;

/** A pet or a signature. */
const BESIDE_NAME = /^(?:подпись|подписано|кот|кошк[аи]|собак[аиу]|пес|кон[ья]|лошад[ьи])$/;
/** «следующий зайцев» is the next patient, «следующий снимок» is not. */
const NEXT = /(?<![а-яё])(?:следующ(?:ий|ая)|теперь|опять|снова|смотрим)\s+$/i;
/** Somebody who takes part: «по просьбе Третьяка». */
const ASKED_BY = /(?<![а-яё])(?:по просьбе|согласован[оа]? со?|(?:по)?звонил[аи]?)\s+$/i;

/** «пациент», «доктор», «Лев» right before a word, or «пришёл» after it. */
function standsForPerson(before: string, after: string): boolean {
  const beside = /([А-ЯЁа-яё]+)[ :]+$/.exec(before)?.[1];
  return (
    (beside !== undefined && (PERSON.test(low(beside)) || BESIDE_NAME.test(low(beside)) || isGivenName(beside))) ||
    /^ (?:приш[её]л|поступил|обратил|жалу|прос[ия]|сообщ|говор|прив[её]з|прин[её]с)/.test(after)
  );
}

interface Said {
  word: string;
  /** It stands where a name would, so that being a word of the language does not help. */
  named: boolean;
}

function rareWords(text: string): Said[] {
  const shouted = !/[а-яё]{3}/.test(text);
  return [...text.matchAll(WORDS)].flatMap(({ 0: written, index }) => {
    const word = low(written);
    const end = index + written.length;
    const before = text.slice(Math.max(0, index - CONTEXT), index);
    const capital = !shouted && /^[А-ЯЁ][а-яё]/.test(written) && !BEGINS.test(before);
    const person = standsForPerson(before, text.slice(end, end + CONTEXT));
    if (PERSON.test(word)) return [];
    if (capital && person) return [{ word, named: true }];
    if (isOrdinary(word) || (CARINA.test(word) && !capital)) return [];
    if ((COUNTED.test(word) && !capital) || belongsToTerm(before, written)) return [];
    // «Это Пирогова»: a Russian surname is a term's only beside the term.
    if (isEponym(word) && !(capital && RUSSIAN_SURNAME.test(word) && !endsInTermHead(before))) return [];
    const isNext = (NEXT.test(before) && SURNAME.test(word)) || ASKED_BY.test(before);
    return [{ word, named: capital || isNext || (person && !VERB_OR_ADJECTIVE.test(word)) }];
  });
}

/** The words of a dictated or typed text that may name somebody, or something of a patient's life. */
export async function unknownWords(text: string): Promise<string[]> {
  const rare = rareWords(text);
  const russian = await russianAmong(rare.map(({ word }) => word));
  return rare.filter(({ word, named }) => named || !(russian.has(word) || looksMedical(word))).map(({ word }) => word);
}

/** «Карпов» between two phrases: a word of the language, and nothing beside it tells a finding. */
export const loneWords = (text: string): string[] =>
  phraseSplit(text).filter((phrase) => {
    const rare = rareWords(phrase).map(({ word }) => word);
    return (
      rare.length > 0 &&
      rare.length === allMatches(phrase, /[а-яё]{2,}|\d/gi).length &&
      rare.every((word) => isRareNoun(word) && !looksMedical(word))
    );
  });

/** Of what was cut for a name: whether a piece like «Хорея Гентингтона» may have been a finding. */
export async function cutFinding(removed: string[]): Promise<boolean> {
  const heads = removed.flatMap((piece) => {
    const [first, ...others] = piece.split(' ');
    const isPair = /^(?:[А-ЯЁ][а-яё-]+ ){1,3}$/.test(`${piece} `) && others.length > 0;
    return isPair && !piece.split(' ').some((word) => isGivenName(word) || PERSON.test(low(word))) ? [low(first!)] : [];
  });
  return (await russianAmong(heads)).size > 0;
}
