// no-i18n-file: spoken Russian
/** How a doctor takes something back while speaking. */
import { WORD_END, wholeWord } from '../../base/wordEdges.ts';
import { dNum } from './numbers.ts';
import { takingBack } from './spelling.json';

const TAKING_BACK = takingBack.join('|');
/** «То есть» may as well explain. */
const WORDS = `${TAKING_BACK}|то есть`;

/** Correction words; the second leaves out «нет», which may as well deny a finding. */
export const FIX = wholeWord(`нет|${WORDS}`, 'i');
export const PLAIN_FIX = wholeWord(TAKING_BACK, 'i');

/** «Там ещё», «слева тоже» and «такая же» tell of one more. */
export const ONE_MORE = /(?<![а-яё])(?:ещ[её]|тоже|также|так(?:ой|ая|ое|ие) же|то же)(?![а-яё])/i;

/** «Нет, погоди»: the speaker thinks aloud. */
export const THINKING = '(?:погоди|подожди|постой)(?:те)?|считаю ещ[её] раз';
const FILLER = `(?:(?:ах?|ну|хотя(?=\\s+нет)|так|э+|я|это|вс[её][ -]?таки|${THINKING}|наоборот(?=\\s+с(?:лева|права)\\s*(?:[,.\\n]|$))|(?:на)?пиш(?:и|ите|ем))${WORD_END}[\\s,]*)*`;
/** «Не 12, а» names what was wrong. */
const NOT_THIS = 'не\\s+(?<named>[^,.;]{1,40}?),?\\s+а';
/** The source of a pattern for all that is said before the right words: «ой», «нет, простите». «Нет.» and «нет ни» deny. */
export const TURNS_BACK = `(?:${FILLER}(?:нет(?!\\.|\\s+ни${WORD_END})|${WORDS}|${NOT_THIS})${WORD_END}[\\s,.!:–—-]*)+${FILLER}`;
const LEADS_BACK = new RegExp(`^${TURNS_BACK}`, 'i');

const PLACE = '(?:верх|ниж|сред|перед|зад|медиал|латерал|наруж|внутр|перв|втор|трет|четверт)[а-я]+';
/** «Нет» corrects before a comma and before a value, and denies elsewhere. */
const NO = `нет(?:,| (?=${FILLER}(?:(?:во?|на|по) )?(?:[св]?лев|[св]?прав|[clst]?h?\\d|${PLACE}|(?:не|есть) )))`;
/** «Справа, нет, слева», and «12 мм нет 15 мм» as it is heard without marks. */
const NO_THEN = new RegExp(`(?:,|(?:лев|прав)[а-я]*|\\d|[мс]м),?\\s*${NO}`);
/** Only few words follow the others. */
const TAKES_BACK = new RegExp(`^${FILLER}(?:${NO}|${NOT_THIS} |(?:${WORDS})(?:[\\s,.!]+[^\\s,.!]+){0,5}[\\s.!]*$)`);

/** «Наоборот» does not tell what is to change places. */
export const isReversed = (text: string): boolean => /наоборот/i.test(text);

/** «Костный мозг без отёка нет» denies nothing. */
const NOT_WITHOUT = /(?<![а-яё])без [а-яё]+ нет(?! и |[а-яё])/i;

/** Whether a text still holds a correction together with what it corrects. */
export const saysCorrection = (text: string): boolean =>
  PLAIN_FIX.test(text) || NOT_WITHOUT.test(text) || NO_THEN.test(dNum(text));

/** Whether a sentence only makes sense as a correction of the one before it: «Нет, слева.» */
export const takesBack = (sentence: string): boolean => TAKES_BACK.test(dNum(sentence.trim()));

/** «Ой» or «нет, простите» by itself: what is meant comes with the next breath. «Нет» alone may as well deny. */
export const onlyTakesBack = (text: string): boolean => PLAIN_FIX.test(text) && !text.trim().replace(LEADS_BACK, '');

/** «Нет, » of «нет, слева» */
export const leadingBack = (text: string): string => LEADS_BACK.exec(text)?.[0] ?? '';

/** «Нет, слева» without its «нет». */
export const correctedWords = (sentence: string): string =>
  (takesBack(sentence) && sentence.trim().replace(LEADS_BACK, '')) || sentence;

const NEXT_SENTENCE = /[.!?]?(?:\s*\n\s*|(?<=[.!?])\s+)([^.!?\n]+)/g;

/** «Киста справа. Нет, слева.» in one sentence, so that no part of it stands without the other. */
export const withCorrectionsJoined = (said: string): string =>
  said.replace(NEXT_SENTENCE, (whole, sentence: string) =>
    takesBack(sentence) ? `, ${sentence[0]!.toLowerCase()}${sentence.slice(1)}` : whole,
  );
