// no-i18n-file: endings of Russian words
/** What a telegraphic remark names before its finding: «медиальный мениск горизонтальный разрыв заднего рога». */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { tokensOf } from './features.ts';
import { isFinding, isNoun, isSaidAbsent, isStructure } from './learned.ts';
import { isWritten } from './likeWords.ts';
import { namesOrgan } from './organNames.ts';
import { textOf } from './remarks.ts';
import { isAdjective, isOblique, isPredicate, isPreposition } from './wordForms.ts';
import { plainWords } from './words.ts';

/** Neither «внизу» nor «возле» */
const NOMINATIVE = /(?:[^аеёиоуыэю]|а|[иьцщ]е|кло)$/;
/** «Почка», of which reports have other forms, but neither «рядом» nor «сейчас» */
const isDeclined = memoizeByText((word) => {
  const stem = word.replace(/[аеёиоуыэюяь]$/, '');
  return ['а', 'у', 'ы', 'и', 'е', 'я', 'ю', 'ом', 'ем', 'ов', 'ей', 'ах', 'ях', 'ью'].some((ending) =>
    [stem, stem.replace(/е(?=[лн]$)/, '')].some((one) => one + ending !== word && isWritten(one + ending)),
  );
});

/** «Упал», and «копит» behind «контраст опухоль» */
const isVerb = (word: string): boolean =>
  isPredicate(word) || /[аи]л$/.test(word) || (/(?:[иеё]т|[аи]л[аои])$/.test(word) && !isNoun(word));

const isOne = (word: string): boolean =>
  isFinding(word) && isNoun(word) && NOMINATIVE.test(word) && isDeclined(word) && !isAdjective(word) && !isVerb(word);
const isOneOf = (stem: string, endings: readonly string[]): boolean => endings.some((ending) => isOne(stem + ending));
/** «Очаги», «камни», «обызвествления» */
const areFindings = (word: string): boolean =>
  /[еа]ния$/.test(word)
    ? isFinding(word)
    : /[ыи]$/.test(word) &&
      (isOne(word.slice(0, -1)) || isOneOf(word.slice(0, -1).replace(/(?=[лн]$)/, 'е'), ['', 'ь']));
/** «Кисты» may also be «of a cyst». */
const mayBeFindings = (word: string): boolean =>
  /(?:ы|[гкхжчшщи]и)$/.test(word) && !isStructure(word) && isSaidAbsent(word.slice(0, -1).replace(/и$/, 'ий'));

/** «Горизонтальный разрыв», but not «правое лёгкое очаг» */
function isOf(adjective: string, finding: string, areSeveral: boolean): boolean {
  if (areSeveral) return /(?:[ыи]е|[оеи][вн]ы)$/.test(adjective);
  const endings = /[ая]$/.test(finding)
    ? /[ая]я$/
    : /[ое]$/.test(finding)
      ? /[ое]е$/
      : /ь$/.test(finding)
        ? /[йя]$/
        : /й$/;
  // «Косой разрыв», but not «хвост поджелудочной очаг»
  const isAny =
    isAdjective(adjective) || (/ой$/.test(adjective) && ![adjective, adjective.replace(/ой$/, 'ая')].some(namesOrgan));
  return isAny && endings.test(adjective);
}

const PRONOUN = /^(?:сам[аои]?|од(?:ин|н[аои])|он[аои]?)$/;

/** «Задний рог медиального мениска», «диск L4-L5», «правое лёгкое» */
function isName(words: readonly string[]): boolean {
  const last = words.at(-1) ?? '';
  // «Акромиально-ключичный сустав»
  const head = words.findIndex(
    (word, i) => !isAdjective(word) && !(/о$/.test(word) && isAdjective(words[i + 1] ?? '')),
  );
  if (head < 0) return namesOrgan(last) || /(?:й|[^в]ая|яя|гкое)$/.test(last);
  const name = words[head]!;
  const isThing =
    !PRONOUN.test(name) &&
    isStructure(name) &&
    isDeclined(name) &&
    (isNoun(name) ? NOMINATIVE.test(name) : /[ыи]$/.test(name));
  const isBehind = (word: string) =>
    isOblique(word) || /§/.test(word) || (/(?:[аяыийв]|[иь]я)$/.test(word) && !isNoun(word) && !isAdjective(word));
  return (
    isThing && !words.some((word) => isPredicate(word) || isPreposition(word)) && words.slice(head + 1).every(isBehind)
  );
}

/** «Голова · внутричерепного кровоизлияния нет» */
function wordsAheadOfAbsent(words: readonly string[]): number {
  const at = words.indexOf('нет') - 1;
  if (at < 1 || !isSaidAbsent(words[at]!)) return 0;
  const name = words.slice(0, words.slice(0, at).findLastIndex((word) => !isOblique(word)) + 1);
  return isName(name) ? name.length : 0;
}

/** How many words name where the finding is that stands behind them in the nominative, or is denied. */
export function wordsAhead(text: string): number {
  const words = plainWords(text.split(/[,.:;()]/, 1)[0]!);
  const absent = wordsAheadOfAbsent(words);
  if (absent) return absent;
  const at = words.findIndex((word) => isOne(word) || areFindings(word) || mayBeFindings(word));
  if (at < 1) return 0;
  const found = words[at]!;
  const areSeveral = areFindings(found) || !isOne(found);
  let length = at;
  while (length && isOf(words[length - 1]!, found, areSeveral)) length--;
  const name = words.slice(0, length);
  if (!isName(name) || words.slice(at).some(isVerb)) return 0;
  if (isOne(found) || areFindings(found) || length < at) return length;
  // Neither «шейка аневризмы» nor «стенка кисты утолщена»
  const isOrgan = name.every((word) => namesOrgan(word) || isAdjective(word)) && (length > 1 || /[ыи]$/.test(name[0]!));
  return isOrgan ? length : 0;
}

/** The text of a remark: «левый яичник: киста 34 мм». */
export function withNameLeading(said: string, surely?: number): string {
  const length = wordsAhead(said);
  const start = tokensOf(said)[length]?.start ?? 0;
  return length && /\s/.test(said[start - 1]!)
    ? `${textOf(said.slice(0, start))}: ${textOf(said.slice(start), surely)}`
    : textOf(said, surely);
}
