/** What a telegraphic remark names before its finding: «левый яичник киста 34 мм», «голова внутричерепного кровоизлияния нет». */
import { withCommas } from './commas.ts';
import { isFinding, isSaidAbsent } from './learned.ts';
import { namesOnly } from './organNames.ts';
import { textOf } from './remarks.ts';
import { isOblique, isPredicate, isPreposition, OF_PLACE } from './wordForms.ts';
import { plainWords } from './words.ts';

/** «Киста», «в нижней чашечке камень» and «кровоизлияний нет», but neither «увеличена» nor «с перегибом, камней нет» */
export function tellsOfThing(text: string): boolean {
  const words = plainWords(text.split(',', 1)[0]!);
  const [first = ''] = words;
  if (isSaidAbsent(first) || isOblique(first)) return words.includes('нет');
  const at = words.findIndex((word) => isPredicate(word) || isFinding(word));
  const isOfPlace = OF_PLACE.test(first) || !isPreposition(first);
  return isOfPlace && isFinding(words[at] ?? '') && !isPreposition(words[at - 1] ?? '');
}

/** The text of a remark, with a colon behind what it only names. */
export function withNameLeading(said: string, surely?: number): string {
  const [, name = '', rest = ''] = /^([^\n,:]+)[\n,]\s*(.+)$/s.exec(withCommas(said, surely)) ?? [];
  return namesOnly(plainWords(name)) && tellsOfThing(rest) ? `${textOf(name)}: ${textOf(rest)}` : textOf(said, surely);
}
