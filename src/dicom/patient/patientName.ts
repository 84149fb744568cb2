// no-i18n-file: Russian words
/**
 * Finds a patient's name in free text. Many names are words of findings too, as «Лев» is short for «левый» and «Белая»
 * stands in «белая линия»: such a word counts only where it stands as a name.
 */
import { adjectiveForms } from '../../base/russianCases.ts';
import { isFindingWord, isLikePlural } from './findingWords.ts';
import { fold, isFormOf, type NamePart, partsOf, soundOf, WORD } from './nameParts.ts';
import { standsInTerm } from './terms.ts';

export type Span = [start: number, end: number];

/** A word of a text that may be a part of the name; without `part` an initial. */
interface Candidate {
  start: number;
  end: number;
  text: string;
  part?: NamePart;
}

/** Of words that are written together: "IvanovaMaria". */
const CAPITALISED = /\p{Lu}+(?!\p{Ll})|\p{Lu}?[\p{Ll}\p{M}]+/gu;
const INNER_CAPITAL = /\p{L}\p{Lu}\p{Ll}|\p{Ll}\p{Lu}/u;
/** Chinese and Japanese have no blanks between words. */
const UNSPACED = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u;
const SHORTEST_ALONE = 3;
const MOST_FORMS = 1000;
const BETWEEN = /^[\s.,^_=–-]{0,3}$/;
const LABEL = /(?:пациент\p{L}*|больн(?:ой|ая|ого|ому|ую)|фамилия|фио|ф\.\s?и\.\s?о\.|name|patient|mrs?|ms)[\s:.,]*$/iu;
const BORN = /^[\s,_^]*(?:\d\d[./-]\d\d[./-]\d{4}|(?:19|20)\d\d\s*г|\d{1,3}\s*(?:лет|года?(?!\p{L})))/u;
/** No adjective and no plural belongs to what follows here. */
const METHOD = /^\s+(?:мрт?|м?с?кт|узи|mri?|ct)(?!\p{L})/iu;

const isOrdinary = ({ text }: Candidate): boolean => text.length < SHORTEST_ALONE || isFindingWord(fold(text));
const startsLow = ({ text }: Candidate): boolean => /^\p{Ll}/u.test(text);

/** «Попов, лев. почка»: an ordinary word beside a name need not belong to it. */
function isApart(word: Candidate, i: number, run: Candidate[], text: string): boolean {
  if (!word.part || !isOrdinary(word)) return false;
  const isShortened = i === run.length - 1 && /^\.\s*\p{L}/u.test(text.slice(word.end));
  return isShortened || (startsLow(word) && !run.every(startsLow));
}

/** «Пациентка Белая», «Белая, 45 лет», «БЕЛАЯ МРТ», «контроль Белой»; «Зубов, контроль» beside «Зубов нет». */
function standsAsSurname(candidate: Candidate, text: string): boolean {
  const { start, end, text: word, part } = candidate;
  const isShort = word.length < SHORTEST_ALONE;
  if (!part?.isSurname || (isShort && startsLow(candidate))) return false;
  const [before, after] = [text.slice(0, start), text.slice(end)];
  if (LABEL.test(before) || BORN.test(after)) return true;
  const isPlural = isLikePlural(word);
  if (!isShort && !isPlural && !adjectiveForms(fold(word))) return false;
  const goesOn = /\p{L}\s+$/u.test(before);
  if (!goesOn && METHOD.test(after)) return true;
  if (!/^\p{Lu}\p{Ll}/u.test(word)) return false;
  // Nobody writes a plural with a capital but where a sentence begins.
  return isPlural ? goesOn || !/^\s+\p{Ll}/u.test(after) : /^\s*(?:$|[,;:()])/.test(after);
}

/** Who writes capitals writes them for a name: «На уровне карины», where the patient is Карина. */
const isAnotherWord = (word: Candidate, text: string): boolean =>
  standsInTerm(text, word.start, word.end) || (!word.part?.isSurname && startsLow(word) && /\p{Lu}/u.test(text));

/** The stretches of neighbouring candidates that name somebody. */
function spansOfRun(run: Candidate[], text: string): Span[] {
  const apart = run.findIndex((word, i) => isApart(word, i, run, text));
  if (apart >= 0) return [run.slice(0, apart), run.slice(apart + 1)].flatMap((rest) => spansOfRun(rest, text));
  const hasSurname = run.some(({ part }) => part?.isSurname);
  const named = hasSurname ? run : run.filter(({ part }) => part);
  const [first, last] = [named[0], named.at(-1)];
  if (!first || !last) return [];
  const isName =
    named.length > 1 || (!isAnotherWord(first, text) && (!isOrdinary(first) || standsAsSurname(first, text)));
  return isName ? [[first.start, last.end + (!last.part && text[last.end] === '.' ? 1 : 0)]] : [];
}

const isFree = (part: NamePart, run: Candidate[]): boolean => !run.some((other) => other.part === part);

const PATRONYMIC = /(?:[оеё]в|ь)ич(?:а|у|ем|е)?$|(?:[оеё]в|ич)н(?:[аыеу]|ой)$|(?:[oe]v|y)ich$|(?:[oe]v|ich)na$/i;
const WORD_AFTER = /^[\s_]{1,3}(\p{Lu}\p{L}+)/u;
const WORD_BEFORE = /(\p{Lu}\p{L}+)[\s_]{1,3}$/u;

/** «Иванов Иван Петрович», where the files have «Иванов И.П.» or «Иванов Иван»: the words beside the surname that are names. */
function withGivenNames([from, to]: Span, text: string, initials: readonly NamePart[]): Span {
  let [start, end] = [from, to];
  const open = initials.filter(({ word }) => word.length === 1);
  const isGiven = (word: string | undefined): boolean => {
    if (!word || isFindingWord(fold(word))) return false;
    const at = open.findIndex(({ sound }) => soundOf(fold(word))[0] === sound[0]);
    if (at >= 0) return open.splice(at, 1).length > 0;
    return PATRONYMIC.test(word);
  };
  for (let next = WORD_AFTER.exec(text.slice(end)); isGiven(next?.[1]); next = WORD_AFTER.exec(text.slice(end)))
    end += next![0].length;
  for (
    let next = WORD_BEFORE.exec(text.slice(0, start));
    isGiven(next?.[1]);
    next = WORD_BEFORE.exec(text.slice(0, start))
  )
    start -= next![0].length;
  return [start, end];
}

/** `names` are spellings of one patient's name. */
export function nameFinder(names: string[]): (text: string) => Span[] {
  const all = names.flatMap(partsOf);
  const parts = all.filter(({ word }) => word.length > 1);
  const initials = all.filter(({ isSurname }) => !isSurname);
  const unspaced = names.flatMap((name) => name.split(/[\s^=\\]+/)).filter((word) => UNSPACED.test(word));
  const forms = new Map<string, NamePart[]>();

  function partsLike(text: string): NamePart[] {
    const known = forms.get(text);
    if (known) return known;
    const word = fold(text);
    const like = parts.filter((part) => isFormOf(part, word));
    // Binary values hold "words" without end.
    if (forms.size > MOST_FORMS) forms.clear();
    forms.set(text, like);
    return like;
  }

  function wordsOf(text: string): Candidate[] {
    return [...text.matchAll(WORD)].flatMap(({ 0: whole, index }) => {
      const isTogether = INNER_CAPITAL.test(whole) && !partsLike(whole).length;
      const written = isTogether
        ? [...whole.matchAll(CAPITALISED)].map((piece) => [piece[0], index + piece.index] as const)
        : [[whole, index] as const];
      return written.map(([word, start]) => ({ start, end: start + word.length, text: word }));
    });
  }

  function isInitial({ end, text: letter }: Candidate, run: Candidate[], text: string): boolean {
    if (letter.length > 1 || /\d/.test(text[end] ?? '')) return false;
    const isKnown = initials.some(
      ({ word, sound }) => word[0] === fold(letter) || sound[0] === soundOf(fold(letter))[0],
    );
    const hasDot = text[end] === '.';
    // The files often leave the patronymic out.
    const mayBeOther = hasDot && (initials.length === 0 || (initials.length === 1 && run.at(-1)?.text.length === 1));
    return (isKnown && (hasDot || /\p{Lu}/u.test(letter))) || mayBeOther;
  }

  /** Each part is said once: «ПОПОВ ЛЕВ, ЛЕВ ПЛЕЧО» ends after two words. */
  function goesOn(run: Candidate[], word: Candidate, like: NamePart[], text: string): boolean {
    const last = run.at(-1);
    if (!last || !BETWEEN.test(text.slice(last.end, word.start))) return false;
    return like.length > 0 ? like.some((part) => isFree(part, run)) : isInitial(word, run, text);
  }

  function runsIn(text: string): Candidate[][] {
    const runs: Candidate[][] = [];
    const words = wordsOf(text);
    if (!words.some((word) => partsLike(word.text).length)) return runs;
    for (const word of words) {
      const like = partsLike(word.text);
      const last = runs.at(-1) ?? [];
      const run = goesOn(last, word, like, text) ? last : [];
      if (run !== last) runs.push(run);
      if (like.length > 0) run.push({ ...word, part: like.find((part) => isFree(part, run)) });
      else if (isInitial(word, run, text)) run.push(word);
    }
    return runs;
  }

  return (text) => {
    const together = unspaced.flatMap((word) =>
      [...text.matchAll(new RegExp(word, 'gu'))].map(({ index }): Span => [index, index + word.length]),
    );
    const named = runsIn(text).flatMap((run) =>
      spansOfRun(run, text).map((span) =>
        run.some(({ part }) => part?.isSurname) ? withGivenNames(span, text, initials) : span,
      ),
    );
    return [...named, ...together];
  };
}
