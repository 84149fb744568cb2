// no-i18n-file: spoken Russian
/**
 * «Киста 14 мм, простите, 17 мм»: new words take the place of those of their kind, in the last remark or in the one that they
 * name. Where that can't be told for sure, all stays as it was said, so that the doctor is asked.
 */
import type { Correction } from '../../base/records/drafts.ts';
import { WORD_END, WORD_START } from '../../base/wordEdges.ts';
import { CORRECTION_WORDS } from '../language/corrections.ts';
import { dPlain } from '../language/forms.ts';
import { withHyphens } from '../language/spelling.ts';
import { isSaidAbsent } from './learned.ts';
import { ALIKE, isDescribing, isSame, type Pair, repairOf, type Word, wordsOf } from './repair.ts';
import { isAdjective, isPredicate, isPreposition } from './wordForms.ts';

const FILLER = `(?:(?:ах|ну|так|э+|я|это|вс[её]-?таки)${WORD_END}[\\s,]*)*`;
/** «Ой», «нет, простите», and what stands before «не 12, а 15 мм»; «нет» with a full stop denies, and so does «нет, ой». */
const TURN = new RegExp(
  `[\\s,.–—-]*${WORD_START}(?:${FILLER}(?:нет(?!\\s+ой|\\.)|${CORRECTION_WORDS}|не\\s+(?<named>[^,.;]{1,40}?),?\\s+а)${WORD_END}[\\s,.!:–—-]*)+${FILLER}(?=[а-яё\\da-z])`,
  'gi',
);
/** «Нет» and «то есть» may as well deny and explain. */
const DOUBTFUL = /^[\s.,]*(?:нет|то есть)[\s,.]*$/i;

type Cut = (text: string) => string[];
const clausesOf: Cut = (text) => text.split(/[.;!?](?=\s|$)|,(?!\d)|\n(?!\d|[мс]м)/).filter((clause) => clause.trim());

/** So many characters before a correction may be meant by it, and so many after it may belong to it. */
const [LOOKS_BACK, GOES_ON] = [400, 200];

const lastRemark = (words: readonly Word[]): Word[] => words.filter(({ remark }) => remark === words.at(-1)!.remark);
const denies = (words: readonly Word[]): boolean => words.some(({ isDenied }) => isDenied);

/** «Жидкости слева», «камней в нём» and «данных за острую пневмонию» lack a «нет». */
function lacksDenial(words: readonly Word[]): boolean {
  const remark = lastRemark(words);
  const isBehindLink = (at: number) => remark.slice(0, at).findLast((word) => !isDescribing(word))?.kind === 'link';
  const told = remark.findLastIndex(
    ({ kind, text }, at) => /size|level/.test(kind) || isPredicate(text) || (kind === 'finding' && !isBehindLink(at)),
  );
  // «МР-данных»
  return remark.slice(told + 1).some(({ text }) => isSaidAbsent(text.replace(/^.*-/, '')));
}

/** Another text takes the place of that from `start` to `end`. */
type Change = Pick<Word, 'start' | 'end' | 'text'>;

/** «В левой доле киста, ой, справа»: no ending changes. */
function sideChanged(remark: readonly Word[], { text }: Word, head: string): Change[] {
  const [side, ...next] = remark.slice(remark.findLastIndex(({ kind }) => kind === 'side'));
  const noun = next.find((word) => !isDescribing(word));
  if (!side || !noun || !/^с(?:права|лева)$/.test(text) || text.includes(side.text.slice(0, 3))) return [];
  return [{ start: side.start, end: noun.end, text: `${head.slice(next[0]!.start, noun.end)} ${text}` }];
}

/** «В средней доле, ой, в язычковых сегментах очаг»: the place is said anew, and after a mere «нет» with the same noun. */
function placeAnew(remark: readonly Word[], after: readonly Word[], isDoubtful: boolean): Change[] {
  const [first, again] = after;
  const link = [first, again].find((word) => word?.kind === 'link');
  const place = remark.slice(remark.findLastIndex(({ text }) => text === link?.text));
  const [start, ...named] = place;
  // «Узел в верхней доле у корня, ой, в нижней» goes no further.
  const goesOn = after.filter((word) => word.remark === link?.remark).length > place.length + 1;
  if (!link || start?.text !== link.text || !named.length || !goesOn) return [];
  if (named.some(({ kind, text }) => /link|finding|size/.test(kind) || isPredicate(text))) return [];
  if (isDoubtful && !named.some(({ kind, text }) => kind === 'other' && after.some((word) => word.text === text)))
    return [];
  return [{ start: start.start, end: named.at(-1)!.end, text: first!.text }];
}

const isSaidAgain = ({ text }: Word, words: readonly Word[]): boolean =>
  words.some((word) => word.text.slice(0, 4) === text.slice(0, 4));

/** None where it isn't plain what changes. */
function changesOf(pairs: readonly Pair[], before: readonly Word[], after: readonly Word[], tail: string): Change[] {
  const [first, last] = [pairs[0]!, pairs.at(-1)!];
  const next = after[after.indexOf(last.now) + 1];
  const isMore = next?.remark === last.now.remark && !tail.slice(last.now.end, next.start).includes('\n');
  const left = lastRemark(before).filter(({ start }) => start > last.was.start).length;
  const said = after.filter(({ remark }) => remark === last.now.remark);
  // «Канал сужен до 9 мм, ой, не сужен», «значительный перелом, ой, значительный выпот»
  const isReversed = denies(before.slice(before.indexOf(first.was))) !== denies(said);
  // «Печень 150 мм, простите, селезёнка 120 мм», «L4-L5 протрузия 3 мм, простите, L5-S1 грыжа 6 мм»
  const added = after.slice(0, after.indexOf(first.now)).filter((word) => !isDescribing(word) && word.kind !== 'link');
  const namesOther = added.some(({ kind }) => kind !== 'finding' || !isReversed);
  if (namesOther || pairs.filter((pair) => !isSame(pair) && !/link|unit/.test(pair.was.kind)).length > 2) return [];
  const remark = lastRemark(before);
  const isRepeated = pairs.every(isSame);
  // What was said before and is now said again changes nothing.
  if (isRepeated && !remark.includes(first.was)) return [];
  if (isRepeated && (isReversed || (isMore && left === 1))) {
    // «Отёка в теле L1 нет, ой, в теле L1 отёк»
    const isAllAnew = remark.every((word) => word.start >= first.was.start || isSaidAgain(word, said));
    const start = Math.min(first.was.start, isAllAnew ? remark[0]!.start : Infinity);
    return [{ start, end: before.at(-1)!.end, text: tail.slice(after[0]!.start, last.now.end) }];
  }
  // What else was said can only follow the last words: «в левой пазухе, нет, в правой киста».
  if (isMore && left > 1) return [];
  return pairs.map(({ was, now }, i) => ({
    start: was.start,
    end: was.end,
    text: tail.slice(pairs[i - 1]?.now.end ?? after[0]!.start, now.end).trim(),
  }));
}

/** «Не 12, а 15 мм» names what gives way. «Шейка не увеличена, а утолщена» doesn't, whatever else was said to be. */
function namedIn(words: readonly Word[], named: readonly Word[]): readonly Word[] {
  const at = words.findLastIndex((_, i) => named.every(({ text }, n) => words[i + n]?.text === text));
  const end = at + named.length;
  const tells = named.some(({ kind, text }) => kind === 'other' && (isPredicate(text) || isAdjective(text)));
  return at < 0 || (tells && end < words.length) ? [] : words.slice(at, end + Number(words[end]?.kind === 'unit'));
}

/** «Не разрыв, растяжение» without the first two words */
const withoutDenied = (words: readonly Word[]): readonly Word[] =>
  words[0]?.isDenied && words[0].kind === 'finding' && words[1]?.kind === 'finding' ? words.slice(1) : words;

/** The doctor may have broken off at a preposition: «мениск без, ой, диск без патологии». */
function joined(text: string, rest: string): string {
  const [again, word = ''] = /^\s*([а-яё]+)(?=\s)/.exec(rest) ?? [''];
  return text + (isPreposition(word) && text.endsWith(` ${word}`) ? rest.slice(again.length) : rest);
}

function corrected(head: string, { 0: turn, groups }: RegExpExecArray, tail: string, remarksOf: Cut) {
  const from = head.length > LOOKS_BACK ? head.lastIndexOf(' ', head.length - LOOKS_BACK) + 1 : 0;
  const said = wordsOf(head.slice(from), from, remarksOf);
  const before = groups!.named ? namedIn(said, wordsOf(groups!.named, 0, remarksOf)) : said;
  const after = withoutDenied(wordsOf(tail.slice(0, GOES_ON), 0, remarksOf));
  if (!before.length || !after.length) return undefined;
  const { score, pairs } = repairOf(before, after);
  if (pairs.length && score <= ALIKE && DOUBTFUL.test(turn)) return undefined;
  const remark = lastRemark(before);
  const anew = pairs.length ? [] : placeAnew(remark, after, DOUBTFUL.test(turn));
  const changes = pairs.length
    ? changesOf(pairs, before, after, tail)
    : anew.length
      ? anew
      : sideChanged(remark, after[0]!, head);
  if (!changes.length) return undefined;
  const [start, end] = [changes[0]!.start, changes.at(-1)!.end];
  const text = changes.reduceRight((now, one) => now.slice(0, one.start) + one.text + now.slice(one.end), head);
  return {
    text: joined(text, tail.slice((pairs.at(-1)?.now ?? after[0]!).end)),
    correction: { was: head.slice(start, end), now: text.slice(start, end + text.length - head.length) },
  };
}

/** Those that no later one undid. */
export function standing(fixed: readonly Correction[], text: string): Correction[] {
  const holds = (where: string, words: string) => ` ${dPlain(where)} `.includes(` ${dPlain(words)} `);
  return fixed.filter(({ now }, i) => holds(text, now) || !fixed.slice(i + 1).some((later) => holds(later.was, now)));
}

/** The text with the corrections that are plain, and what they changed. `remarksOf` cuts a text into its remarks. */
export function withCorrectionsApplied(
  said: string,
  remarksOf: Cut = clausesOf,
): { text: string; fixed: Correction[] } {
  const fixed: Correction[] = [];
  let text = withHyphens(said);
  TURN.lastIndex = 0;
  for (let turn = TURN.exec(text); turn; turn = TURN.exec(text)) {
    const { 0: words, index } = turn;
    const head = text.slice(0, index);
    const denial = /^\s*нет(?=\s+(?:нет?\s|$))/i.exec(words)?.[0];
    const isDenial = denial && lacksDenial(wordsOf(head.slice(-LOOKS_BACK), 0, remarksOf));
    const found = isDenial ? undefined : corrected(head, turn, text.slice(index + words.length), remarksOf);
    TURN.lastIndex = index + (found ? 0 : (isDenial ? denial : words).length);
    if (!found) continue;
    text = found.text;
    fixed.push(found.correction);
  }
  return fixed.length ? { text, fixed: standing(fixed, text) } : { text: said, fixed };
}
