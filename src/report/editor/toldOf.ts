// no-i18n-file: spoken Russian
/** What an order speaks of in the words that were dictated before: «протрузию» of «диск обезвожен, протрузия 3 мм». */
import { isAdvice } from '../drafting/conclusion/advice.ts';
import { onlyTakesBack } from '../language/corrections.ts';
import { isFormOf } from '../language/nearWords.ts';
import { sideOf } from '../placing/changedWords.ts';
import { withCommas } from '../placing/commas.ts';
import { isFinding, isNoun, isSaidAbsent, isStructure } from '../placing/learned.ts';
import { namesOrgan } from '../placing/organNames.ts';
import { piecesOf } from '../placing/remarks.ts';
import { isAdjective, isOblique, isPredicate, isPreposition } from '../placing/wordForms.ts';
import { wordsOf } from '../placing/words.ts';
import { nominative } from './nominative.ts';

/** Rather a comma too many. */
const PERHAPS = -1;

interface Part {
  text: string;
  start: number;
  end: number;
}

/** The parts of a text, which stand in it one behind the other. */
function placed(text: string, parts: readonly string[], from = 0): Part[] {
  let end = 0;
  return parts.map((part) => {
    const start = text.indexOf(part, end);
    end = start + part.length;
    return { text: part, start: from + start, end: from + end };
  });
}

/** «Небольшими», but not «кистой» */
const describesNoun = (word: string): boolean => isAdjective(word) || (isOblique(word) && !isFound(nominative(word)));

/** «Выпот справа» is the one «в правом суставе». */
const isSame = (told: string, named: string): boolean =>
  told === named ||
  (named.length > 2 && isFormOf(told, named)) ||
  (sideOf(named) !== undefined && sideOf(told) === sideOf(named));

/** So many of these words are told there. */
const shared = (text: string, named: readonly string[]): number =>
  named.filter((word) => wordsOf(text).some((told) => isSame(told, word))).length;

/** The last one that shares most, and rather the first word: «камень» of «камень в чашке». */
function bestOf(parts: readonly Part[], named: readonly string[]): Part | undefined {
  const fits = ({ text }: Part) => shared(text, named) + shared(text, named.slice(0, 1)) / 2;
  const most = Math.max(...parts.map(fits));
  return most > 0 ? parts.findLast((part) => fits(part) === most) : undefined;
}

/** «Кисту из заключения» */
const wordsNamed = (names: string): string[] =>
  wordsOf(
    names.replace(
      / (?:из|в) (?:заключени|рекомендаци)[а-яё]+|^(?:(?:последн\S+ )?(?:раз|за)мер\S*|заключения|рекомендаций) (?=[а-яё])/i,
      '',
    ),
  ).filter((word) => !isPreposition(word));

const AND = /^(?:и|ещ[её]|также|кроме того),?(?: |$)/i;
const firstOf = (text: string): string => wordsOf(text.replace(AND, ''))[0] ?? '';
/** Behind these a clause begins. */
const BEGINS = /^(?:и|заключение|рекомендации)$/;

/** Also «очаги» */
const isFound = (word: string): boolean =>
  word !== 'еще' && ['', 'а', 'ь'].some((end) => isFinding(word.replace(/[ыи]$/, end)));

/** «6 мм», «с кальцинатами» and «гиподенсное» describe what was named before, and «в шестом киста» is something else. */
function describes(clause: string): boolean {
  const words = wordsOf(clause.replace(AND, ''));
  const [first = ''] = words;
  if (/^\d|^[а-я]{3,}[ое]го$/.test(first) || isPredicate(first)) return true;
  if (isPreposition(first)) return !words.some(isFound);
  const subject = words.find((word) => !isAdjective(word) && !isOblique(word)) ?? 'и';
  return isAdjective(first) && isPreposition(subject) && !words.some(isPredicate);
}

/** «Контуры ровные» in the same remark */
function tellsOfPart(clause: string): boolean {
  const first = firstOf(clause);
  return isStructure(first) && !namesOrgan(first);
}

const DENIES = /(?:^| )нет$/i;

const saysSomething = (text: string): boolean =>
  /\d\s?[мс]м|(?:^|(?<!рядом) )(?:со?|без) /i.test(text) ||
  wordsOf(text).some((word) => isPredicate(word) || isFound(word)) ||
  (firstOf(text) !== '' && !isPreposition(firstOf(text)) && isAdvice(text));

/** «Мочевой пузырь», «в левом надпочечнике» */
const isOfName = (word: string): boolean =>
  [isPreposition, isAdjective, isOblique, isStructure, namesOrgan].some((is) => is(word)) &&
  !isPredicate(word) &&
  !isFound(word);

/**
 * From where on a clause speaks of something: «камень» of «в почке камень», «с разрывом»; undefined where it only tells what
 * something belongs to, as «в почке» and «дивертикулы кишки».
 */
function nameIn({ text, start }: Part, named: readonly string[]): Part | undefined {
  const words = placed(text, text.match(/[^\s,]+/g) ?? [], start);
  const placeOf = (isNamed: (word: string) => boolean) => words.findIndex((one) => isNamed(firstOf(one.text)));
  const first = placeOf((told) => isSame(told, named[0]!));
  let at = first < 0 ? placeOf((told) => named.some((word) => isSame(told, word))) : first;
  const own = firstOf(words[at]?.text ?? '');
  // «Следы выпота»
  const isOwn = [isNoun, isAdjective, isFound].some((is) => is(own)) && !isSaidAbsent(own);
  while (at > 0 && describesNoun(firstOf(words[at - 1]!.text))) at--;
  // «Видна киста»
  if (
    isOwn &&
    isPredicate(firstOf(words[at - 1]?.text ?? '')) &&
    !saysSomething(text.slice(0, words[at - 1]!.start - start))
  )
    at--;
  const before = firstOf(words[at - 1]?.text ?? '');
  if (/^(?:со?|без)$/.test(before)) return words[at - 1];
  return at > 0 && !BEGINS.test(before) && (isPreposition(before) || !isOwn) ? undefined : words[at];
}

const without = (text: string, from: number, to: number): string =>
  [text.slice(0, from).replace(/[ ,]+$/, ''), text.slice(to).replace(/^[ ,]*(?:и )?/, '')]
    .filter(Boolean)
    .join(/\n$/.test(text.slice(0, from)) || /^\s*\n/.test(text.slice(to)) ? '' : ' ')
    .replace(/\n{2,}/g, '\n')
    .trim();

/** The phrases that tell all these words, in whatever form. */
const linesWith = (told: string, named: readonly string[]): string[] =>
  told.split('\n').filter((line) => shared(line, named) === named.length);

export const isToldIn = (told: string, words: string): boolean => {
  const named = wordsNamed(words);
  return named.some((word) => /[а-я]{4}/.test(word)) && linesWith(told, named).length > 0;
};

/** Undefined where nothing tells of it, or it can't be told from something else. */
export function withoutNamed(said: string, names: string): string | undefined {
  const lines = said.split('\n');
  const told = onlyTakesBack(lines.at(-1)!) ? lines.slice(0, -1).join('\n') : said;
  const named = wordsNamed(names);
  // «Фразу, что отёка нет, убери»
  const remarks = placed(told, piecesOf(told));
  const remark = bestOf(DENIES.test(names) ? remarks.filter(({ text }) => DENIES.test(text)) : remarks, named);
  if (!remark) return undefined;
  const clausesOf = (line: string) => withCommas(line, PERHAPS).split(/,\s+|\s+(?=и )/);
  const clauses = placed(remark.text, remark.text.split('\n').flatMap(clausesOf), remark.start).filter(({ text }) =>
    firstOf(text),
  );
  const clause = bestOf(clauses, named)!;
  const from = nameIn(clause, named);
  const at = clauses.indexOf(clause);
  const isQuality = from !== undefined && /^(?:со?|без)$/i.test(from.text);
  // «Узел с ободком 17 мм» keeps its size.
  const hasSize = isQuality && !isFound(wordsOf(told.slice(remark.start, from.start)).at(-1) ?? '');
  const next = clauses
    .slice(at + 1)
    .find(({ text }) => !(isQuality ? hasSize && /^\d/.test(text) : describes(text) || tellsOfPart(text)));
  const isFirst = !at && !(from && saysSomething(told.slice(remark.start, from.start)));
  // It is what the remark speaks of, or only tells where something is. «Про смещение» leaves «сломана дужка, отломки смещены».
  const isOwnClause = !from && at > 0 && saysSomething(told.slice(remark.start, clause.start));
  const isWhole = !isOwnClause && (!from || (isFirst && (isQuality || !next)));
  // «В почке» holds for the next finding, too, unless that has a place of its own.
  const keepsPlace = !at && next && !isPreposition(firstOf(next.text));
  const isFrom = from && (isQuality || keepsPlace || (!at && !next));
  // «Заключение · киста · гепатоз» still concludes.
  const [title = ''] = (told.slice(remark.end).trim() && /^(?:заключение|рекомендации):? /i.exec(remark.text)) || [];
  const start = isWhole ? remark.start + title.length : isFrom ? from.start : clause.start;
  const end = (isWhole ? undefined : next?.start) ?? remark.end;
  // «Мочевой пузырь» is nothing without «стенка 4 мм», nor «в телах Th5» without «гемангиомы».
  const left = told.slice(remark.start, start) + told.slice(end, remark.end);
  // «Справа сотри» takes nothing of the left along.
  const sides = new Set(wordsOf(told.slice(start, end)).map(sideOf));
  if (sides.has('лев') && sides.has('прав')) return undefined;
  const isPlace = isPreposition(firstOf(left)) && !saysSomething(left);
  if (left && !title && (isPlace || wordsOf(left).every(isOfName))) return without(told, remark.start, remark.end);
  const found = wordsOf(told.slice(start, end)).filter(isFound);
  const isOfFinding = found.some((word) => named.some((one) => isSame(word, one)));
  // «Сотри кисту» takes no other finding along.
  return isOfFinding && found.length > 1 ? undefined : without(told, start, end);
}

/** Where more words belong that are said of something: behind all that describes it. `placeOf`: the section that says a text, if it describes. */
export function endOfNamed(
  told: string,
  names: string,
  placeOf: (text: string) => number | undefined,
): Part | undefined {
  const remarks = placed(told, piecesOf(told));
  const all = remarks.flatMap(({ text, start }) => placed(text, text.split('\n').filter(Boolean), start));
  const isHeading = ({ text }: Part) => text.endsWith(':');
  // «Лимфоузлы:» stands where the next phrase does.
  const places = all.map((part, i) => placeOf((isHeading(part) && all[i + 1]?.text) || part.text));
  const described = all.filter((_, i) => places[i] !== undefined);
  // «В костях очагов нет» tells of none.
  const found = described.filter(({ text }) => !DENIES.test(text));
  const words = wordsNamed(names);
  const best = bestOf(found, words) ?? bestOf(described, words);
  if (!best) return undefined;
  // «Кпереди от трансплантата узелок» tells nothing of it.
  const own = bestOf(
    found.filter((part) => shared(part.text, words) >= shared(best.text, words) && nameIn(part, words)),
    words,
  );
  const named = own ?? best;
  const at = all.indexOf(named);
  const { end } = remarks.find(({ end }) => end >= named.end)!;
  // «Вокруг зона отёка» tells of something else, too.
  const describesNamed = ({ text, end: until }: Part) =>
    isHeading(named) ||
    (describes(text) && (!isPreposition(firstOf(text)) || /^(?:со?|без) /i.test(text))) ||
    (until <= end && tellsOfPart(text));
  // «Посчитай объём» stands in no section.
  const isTold = (_: Part, i: number) => places[i] !== undefined;
  const isOther = (part: Part, i: number) => places[i] !== places[at] || isHeading(part) || !describesNamed(part);
  const next = all.findIndex((part, i) => i > at && isTold(part, i) && isOther(part, i));
  return { ...named, end: all.slice(0, next < 0 ? undefined : next).findLast(isTold)!.end };
}
