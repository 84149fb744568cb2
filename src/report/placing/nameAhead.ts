/** What a telegraphic remark names before its finding: «левый яичник киста 34 мм», «голова внутричерепного кровоизлияния нет». */
import { withCommas } from './commas.ts';
import { sideIn } from './contextTraits.ts';
import { isFinding, isNoun, isSaidAbsent } from './learned.ts';
import { namesOnly, namesOrgan } from './organNames.ts';
import { textOf } from './remarks.ts';
import { isAdjective, isOblique, isPredicate, isPreposition, OF_PLACE } from './wordForms.ts';
import { plainWords } from './words.ts';

/** «Киста», «в нижней чашечке камень» and «кровоизлияний нет», but neither «увеличена» nor «с перегибом, камней нет» */
export function tellsOfThing(text: string): boolean {
  const words = plainWords(text.split(',', 1)[0]!);
  const [first = ''] = words;
  if (isSaidAbsent(first) || isOblique(first)) return words.includes('нет');
  const at = words.findIndex((word) => isPredicate(word) || isFinding(word));
  const isOfPlace = OF_PLACE.test(first) || !isPreposition(first);
  const thing = words[at] ?? '';
  return isOfPlace && isFinding(thing) && !isAdjective(thing) && !isPreposition(words[at - 1] ?? '');
}

/** «Стенка не утолщена» has a subject of its own, «преддверие и каналы не изменены» only goes on with a list of names. */
function hasOwnSubject(text: string): boolean {
  const words = plainWords(text.split(',', 1)[0]!);
  const at = words.findIndex((word) => !isAdjective(word));
  const [subject = '', next = 'и'] = words.slice(at);
  return isNoun(subject) && !sideIn(subject) && !namesOrgan(subject) && !isOblique(subject) && next !== 'и';
}

/** Whether what is said behind a name, with a mark or a breath between them, says something of another thing than that. */
export const tellsOfOther = (text: string): boolean => tellsOfThing(text) || hasOwnSubject(text);

/** The text of a remark, with a colon behind what it only names. */
export function withNameLeading(said: string, surely?: number): string {
  const [, name = '', rest = ''] = /^([^\n,:]+)[\n,]\s*(.+)$/s.exec(withCommas(said, surely)) ?? [];
  return namesOnly(plainWords(name)) && tellsOfOther(rest) ? `${textOf(name)}: ${textOf(rest)}` : textOf(said, surely);
}
