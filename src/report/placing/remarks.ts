// no-i18n-file: spoken Russian
/**
 * A doctor pauses between remarks, and also to draw breath inside one. What follows such a breath says nothing by itself
 * («23 мм», «слева», «не увеличена»), or what came before only told where («на уровне L4-L5», «левая почка»).
 */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { FACT_LEVEL, factText } from '../language/factText.ts';
import { capitalised } from '../language/finishSentence.ts';
import { sentencesOf, trimmedPieces } from '../language/forms.ts';
import { knowledge } from './knownExamples.ts';
import { type Subject, wordsOf } from './subjects.ts';
import {
  beginsWithSide,
  goesOnBy,
  headAt,
  isAdjective,
  isDetail,
  isGoverned,
  isOblique,
  isPredicate,
  isPreposition,
  isQuantity,
  isSideOfPair,
  isStudy,
  mayBeSubject,
  OF_PLACE,
  SIDE,
} from './wordForms.ts';

interface Reading {
  words: string[];
  /** What it speaks of. */
  subject?: Subject;
  /** Something is said: a finding, a quality, a size. */
  says: boolean;
  /** It tells where, and begins with that. */
  placed: boolean;
  place: boolean;
}

/** «Мультипараметрическая МРТ» */
const namesStudy = (words: readonly string[]): boolean => words.slice(0, 2).some(isStudy);

const LEVEL = 'уровень';
const isNumber = (word = '') => /^\d/.test(word);

export const readingOf = memoizeByText((fragment): Reading => {
  const words = wordsOf(factText(fragment).replace(FACT_LEVEL, LEVEL)).filter((word, i, all) => word !== all[i - 1]);
  const { subjects } = knowledge();
  const head = headAt(words);
  const read: Reading = { words, says: false, placed: false, place: false };
  read.place = words[0] === LEVEL || (OF_PLACE.test(words[0] ?? '') && !isNumber(words[1]));
  words.forEach((word, i) => {
    // «На 6 часах» is a place, «до 6 мм» is none.
    if (word === LEVEL || (OF_PLACE.test(word) && (!isNumber(words[i + 1]) || /^час/.test(words[i + 2] ?? ''))))
      read.placed = true;
    if (word === LEVEL || isNumber(word) || SIDE.test(word) || isPreposition(word) || isStudy(word)) {
      if (word === 'нет' || ((read.subject || (word === 'без' && read.placed)) && (isNumber(word) || word === 'без')))
        read.says = true;
      return;
    }
    const before = words[i - 1] ?? '';
    // «Левого лёгкого консолидация» is no «левого яичника».
    const isFeminine = !isPreposition(before) && /[ая]$/.test(word) && subjects.isNominative(word);
    const kind = isQuantity(word) ? 'finding' : subjects.kindOf(word);
    if (read.subject && kind === 'structure') read.placed = true;
    if (kind === undefined && isPredicate(word)) read.says = true;
    // «Линия перелома», «в верхушках буллы»
    else if (
      !kind &&
      !isPreposition(before) &&
      (read.subject === 'structure' || (read.placed && /[ыи]$/.test(word))) &&
      subjects.kindOfRoot(word) === 'finding'
    ) {
      read.says = true;
      read.subject ??= 'finding';
    } else if (!(isGoverned(word, before) && !isFeminine) && read.subject !== 'finding') {
      const subject = kind ?? (i === head && mayBeSubject(word) ? 'finding' : undefined);
      if (subject === 'finding') read.says = true;
      if (subject && !(read.subject && subject === 'structure')) read.subject = subject;
      if (!subject && read.subject && isAdjective(word)) read.says = true;
    }
  });
  return read;
});

/** «В остальном без особенностей» speaks of what was not described. */
const OF_REST = /^(?:в )?(?:остальн|проч|вс[её] (?!сегмент|отдел)|(?:больше|другого) ничего)/i;
export const speaksOfRest = (text: string): boolean => OF_REST.test(text);

const MEASURE = /^\d[\d,.× на-]*(?:%|°|[мс]м|мл)/;

/** Whether a remark of its own begins in the middle of a breath: «печень увеличена селезёнка не изменена». */
function beginsRemark(before: string, after: string): boolean {
  const { subjects } = knowledge();
  const [said, next] = [readingOf(before), readingOf(after)];
  const [last = '', first = ''] = [said.words.at(-1), next.words[0]];
  if (namesStudy(said.words) && (subjects.isDenial(next.words) || (next.says && subjects.kindOf(first)))) return true;
  // «По типу Modic 1», «очаг 12 мм PI-RADS 4»
  if ((isPreposition(last) && last !== 'нет') || MEASURE.test(after) || /^[a-z]/.test(first)) return false;
  // «Жидкости в перикарде нет»
  if (
    !subjects.isDenial(said.words) &&
    subjects.isDenial([...said.words, ...next.words]) &&
    !subjects.isDenial(next.words)
  )
    return false;
  if (speaksOfRest(after)) return said.says;
  if (subjects.isDenial(next.words) && subjects.isDenial(said.words)) return true;
  const isKnown = said.words.length > 1 || subjects.kindOf(said.words[0] ?? '') !== undefined;
  if (!said.says || !said.subject || !isKnown || isOblique(last)) return false;
  if (subjects.isDenial(next.words)) return true;
  if (isAdjective(last)) return false;
  // «Протрузия C4-C5 2 мм C5-C6 3 мм»
  if (first === LEVEL && said.words.includes(LEVEL) && !isPreposition(last) && last !== LEVEL)
    return next.says || next.words.some(isNumber);
  if (!next.says || !next.subject) return false;
  if (next.place) return first !== 'по' && (said.placed || said.subject !== 'finding');
  const at = headAt(next.words);
  const [head = '', behind = ''] = next.words.slice(at);
  if (!subjects.kindOf(head) || isGoverned(head, next.words[at - 1] ?? last)) return false;
  if (SIDE.test(first) && !said.words.some((word) => SIDE.test(word))) return false;
  return isPredicate(behind) || behind === 'без' || subjects.isNominative(head);
}

/** The remarks that were said in one breath. */
export function partsOf(breath: string): string[] {
  const parts: string[] = [];
  let start = 0;
  for (const { index } of breath.matchAll(/(?<=\s)\S/g)) {
    if (!beginsRemark(breath.slice(start, index), breath.slice(index))) continue;
    parts.push(breath.slice(start, index).trim());
    start = index;
  }
  return [...parts, breath.slice(start).trim()];
}

const LEVEL_AND_SIZE = /^(?:и )?уровень,? (?:до |около )?\d[\d. ×-]*(?:мм|см)?(?: с(?:прав|лев)а)?$/;

/** In «протрузия C4-C5 2 мм, C5-C6 3 мм» the second level has a protrusion, too. */
export function withSameFinding(remark: string, fragment: string): string {
  const plain = factText(fragment)
    .replace(FACT_LEVEL, LEVEL)
    .replace(/[.\s]+$/, '');
  const [, finding] = /^([^\d]{3,40}?)(?: на уровне| диска)? (?:Th|[CLST])\d/.exec(remark) ?? [];
  return finding && LEVEL_AND_SIZE.test(plain) ? `${finding} ${fragment.replace(/^и /, '')}` : fragment;
}

const ONLY_DENIES = /^(?:не (?:выявл|определ|обнаруж|отмеч|наблюда|визуализ)[а-яё]+|нет|отсутству[а-яё]+)[.!]*$/i;

/** What joins a fragment to the remark before it; undefined when it begins one of its own. */
export function jointOf(remark: string, fragment: string): ' ' | ', ' | ': ' | undefined {
  if (!remark || speaksOfRest(fragment)) return undefined;
  const [said, next] = [readingOf(remark), readingOf(fragment)];
  // «Грыжи. Не выявлено», and «Крестцовый канал. Не сужен», whatever a recogniser makes of the pause
  if (ONLY_DENIES.test(fragment.trim())) return ' ';
  if (/[.!?;]\s*$/.test(remark) && (said.says || next.subject)) return undefined;
  const [first = ''] = next.words;
  if (namesStudy(said.words) || knowledge().subjects.isDenial(next.words)) return undefined;
  if (!said.says) return said.subject && !said.place && next.subject === 'finding' ? ': ' : ' ';
  // «Слева киста 3 см» · «справа» · «конкремент», «отёк» · «слева норма»
  if (SIDE.test(first) && (next.says || said.words.some((word) => SIDE.test(word) || isSideOfPair(word))))
    return undefined;
  if (goesOnBy(next.words)) return isPredicate(first) ? ', ' : ' ';
  // «Правая внутренняя сонная извита» leaves out what it is.
  if (next.subject || (isAdjective(first) && next.words.some(isPredicate)) || beginsWithSide(next.words))
    return undefined;
  const isMeasure = next.words.some(isNumber);
  // «Стеноз · у устья»
  if (next.place && !next.says && isDetail(first)) return ' ';
  if (next.place && !isMeasure) return said.subject === 'finding' && !said.placed && !next.says ? ' ' : undefined;
  return isAdjective(first) ||
    next.words.slice(0, 2).some(isPredicate) ||
    (first === 'без' && said.subject !== 'finding')
    ? ', '
    : ' ';
}

const uncapitalised = (text: string) =>
  /^[А-ЯЁ](?:[а-яё]|\s)/.test(text) ? text[0]!.toLowerCase() + text.slice(1) : text;

export const joined = (remark: string, joint: string, fragment: string): string =>
  capitalised(remark.replace(/[.;\s]+$/, '') + joint + uncapitalised(fragment.trim()));

/** It says what it speaks of, and something about it. */
export const isWhole = (remark: string): boolean => {
  const { says, subject, words } = readingOf(remark);
  return says && subject !== undefined && !goesOnBy(words);
};

/** «Левая почка», but neither «слева» nor «на уровне L4-L5». */
export const namesItsSubject = (remark: string): boolean => {
  const { subject, place } = readingOf(remark);
  return subject !== undefined && !place;
};

/** More than where something is. */
export const saysSomething = (remark: string): boolean => readingOf(remark).says;

/** «КТ живота» */
export const namesOnlyStudy = (remark: string): boolean => {
  const { words, says } = readingOf(remark);
  return !says && namesStudy(words);
};

export const namesFinding = (remark: string): boolean => readingOf(remark).subject === 'finding';

/** The remarks of a dictation, each whole, wherever the doctor drew breath. */
export function remarksOf(text: string): string[] {
  const remarks: string[] = [];
  for (const fragment of trimmedPieces(text, /\n+/).flatMap(sentencesOf).flatMap(partsOf)) {
    const last = remarks.at(-1) ?? '';
    const joint = jointOf(last, fragment);
    if (joint) remarks[remarks.length - 1] = joined(last, joint, fragment);
    else remarks.push(withSameFinding(last, fragment));
  }
  return remarks;
}
