/** What a telegraphic remark names before its finding: «левый яичник киста 34 мм», «голова внутричерепного кровоизлияния нет». */
import { withCommas } from './commas.ts';
import { sideIn } from './contextTraits.ts';
import type { Marks } from './heardDictation.ts';
import { isFinding, isNoun, isSaidAbsent, isStructure } from './learned.ts';
import { resemblesFinding, resemblesNormal } from './normal.ts';
import { namesOnly, namesOrgan } from './organNames.ts';
import { asSaid } from './remarks.ts';
import { isAdjective, isOblique, isPredicate, isPreposition, OF_PLACE } from './wordForms.ts';
import { plainWords } from './words.ts';

/** «Киста» and «кисты», but not «сосуды» */
const isThing = (word: string): boolean =>
  isFinding(word) ||
  (/[ыи]$/.test(word) && !namesOrgan(word) && ['', 'а'].some((ending) => isFinding(word.slice(0, -1) + ending)));

/** «Киста», «в нижней чашечке камень» and «кровоизлияний нет», but neither «увеличена» nor «с перегибом, камней нет» */
export function tellsOfThing(text: string): boolean {
  const words = plainWords(text.split(',', 1)[0]!);
  const [first = '', second = ''] = words;
  // «Краевой перелом» has the ending of «костной».
  if (isSaidAbsent(first) || (isOblique(first) && !isFinding(second))) return words.includes('нет');
  const at = words.findIndex((word) => isPredicate(word) || isThing(word));
  const isOfPlace = OF_PLACE.test(first) || !isPreposition(first);
  const thing = words[at] ?? '';
  return isOfPlace && isThing(thing) && !isAdjective(thing) && !isPreposition(words[at - 1] ?? '');
}

const SEVERAL = /[а-я]{3}[ыи]е?$/;
const says = (word: string): boolean =>
  /^\d/.test(word) || isPredicate(word) || isPreposition(word) || (isAdjective(word) && !isOblique(word));

/**
 * «Стенка не утолщена» has a subject of its own, «преддверие и каналы не изменены» and «ЗКС целые» only go on with a list of names,
 * and «кроме описанного» says nothing.
 */
function hasOwnSubject(text: string): boolean {
  const words = plainWords(text.split(',', 1)[0]!);
  const at = words.findIndex((word) => !isAdjective(word) && !sideIn(word));
  const [subject = '', ...others] = words.slice(at);
  if (namesOrgan(subject) || isOblique(subject) || others[0] === 'и') return false;
  // «Контуры ровные», «глубокие волокна размыты»
  if (!isNoun(subject)) return isStructure(subject) && SEVERAL.test(subject) && says(others[0] ?? '');
  const told = others.find(says);
  return SEVERAL.test(words[at - 1] ?? '') || (told !== undefined && !SEVERAL.test(told));
}

/** Whether what is said behind a name, with a mark or a breath between them, says something of another thing than that. */
export const tellsOfOther = (text: string): boolean => tellsOfThing(text) || hasOwnSubject(text);

/** Where a mark may stand behind a name, one does. */
const PERHAPS = -1.3;
/** «Головка малоберцовой кости» and «суставы L4-S1», but neither «печень однородной структуры» nor «кардиомегалия» */
function isName(text: string): boolean {
  const isOfOther = (word: string) => word.startsWith('§') || (isOblique(word) && !resemblesNormal(word));
  const words = plainWords(text).filter((word, i) => !i || !isOfOther(word));
  return namesOnly(words) > 0 && !resemblesFinding(text);
}

/** «Яичники · правый 31 мм», «пазухи · слизистая до 6 мм» */
const tellsOfOne = (name: string, rest: string): boolean =>
  SEVERAL.test(plainWords(name)[0]!) && /^(?:(?:прав|лев)(?:ый|ая|ое)|[а-яё]+ая(?= (?:до|\d))) /i.test(rest);

/** «Голова · в бороздах полоски крови», but neither «головка · во впадине» nor «мениск · в заднем роге неровный» */
const tellsWhere = (rest: string): boolean =>
  /^во? (?!том числе)\S+ \S/i.test(rest) &&
  !plainWords(rest.split(',', 1)[0]!).some((word) => isPredicate(word) || isAdjective(word));

/** «Суставы L4-L5, L5-S1» is a list, and «органы таза, насколько видно» says how surely it is told. */
const GOES_ON = /^(?:Th|[CLS])\d|^насколько /i;

/** The text of a remark, with a colon behind what it only names. `marks`: those before its last words, as all that was said tells them. */
export function withNameLeading(said: string, surely?: number, marks?: readonly Marks[]): string {
  const [name = ''] = /^[^\n,:]+?(?=[\n,]| с(?:права|лева)(?![а-яё]))/.exec(withCommas(said, PERHAPS, marks)) ?? [];
  const text = withCommas(said, surely, marks);
  const rest = text.slice(name.length).replace(/^[\s,]+/, '');
  return isName(name) && !GOES_ON.test(rest) && (tellsOfOther(rest) || tellsWhere(rest) || tellsOfOne(name, rest))
    ? `${asSaid(name)}: ${asSaid(rest)}`
    : asSaid(text);
}
