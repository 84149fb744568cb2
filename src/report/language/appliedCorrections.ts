// no-i18n-file: spoken Russian
/**
 * «Киста 14 мм, простите, 17 мм» says that the cyst has 17 mm. A correction is applied where it is plain what takes the
 * place of what; any other stays in the text, so that the doctor is asked.
 */
import type { Correction } from '../../base/records/drafts.ts';
import { WORD_END, WORD_START } from '../../base/wordEdges.ts';
import { CORRECTION_WORDS, withCorrectionsJoined } from './corrections.ts';
import { NOMINATIVE_FEMININE } from './denials/claims.ts';
import {
  isAdjective,
  isFindingName,
  isNoun,
  isOrganName,
  isOtherValue,
  isPlainValue,
  isPreposition,
  isSameWord,
  type Token,
  tokensOf,
  unitOf,
} from './values.ts';

/** Words `from` to `to` give way to the correction's words `first` to `last`; the correction goes on at `next`. */
interface Exchange {
  from: Token;
  to: Token;
  first: number;
  last: number;
  next: number;
}

const firstValue = (after: Token[]): number => after.findIndex((token) => !isPreposition(token));

/** «в правой почке, нет, в левой почке»: the last words are said anew. */
function saidAnew(before: Token[], after: Token[]): Exchange | undefined {
  for (let count = Math.min(before.length, after.length, 8); count > 0; count--) {
    const last = before.slice(-count);
    const isOther = last.map((was, i) => isOtherValue(after[i]!, was));
    const adjective = before.at(-count - 1);
    // «правой почки, вернее печени»
    const isCut = isNoun(after[0]!) && adjective !== undefined && isAdjective(adjective);
    if (!isCut && isOther.includes(true) && last.every((was, i) => isOther[i] || isSameWord(after[i]!, was)))
      return { from: last[0]!, to: last.at(-1)!, first: 0, last: count - 1, next: count };
  }
  return undefined;
}

/** «желудочки расширены, нет, не расширены», and the other way round */
function deniedAnew(before: Token[], after: Token[]): Exchange | undefined {
  const was = before.at(-1);
  const isDenied = after[0]?.text === 'не';
  const now = after[isDenied ? 1 : 0];
  const wasDenied = before.at(-2)?.text === 'не';
  if (!was || now?.text !== was.text || isDenied === wasDenied) return undefined;
  const last = isDenied ? 1 : 0;
  return { from: wasDenied ? before.at(-2)! : was, to: was, first: 0, last, next: last + 1 };
}

/** «правой почки, вернее печени»: a noun with its adjectives in place of another. */
function otherNoun(before: Token[], after: Token[]): Exchange | undefined {
  const first = firstValue(after);
  const noun = after.findIndex((token, i) => i >= first && !isAdjective(token));
  const was = before.at(-1);
  if (first < 0 || noun < 0 || !was || !isNoun(was) || !isOtherValue(after[noun]!, was)) return undefined;
  let start = before.length - 1;
  while (start > 0 && isAdjective(before[start - 1]!)) start--;
  // «крупная киста, точнее опухоль» stays large, and «крупная узел» is no Russian.
  if (isFindingName(was) && noun === first && start < before.length - 1) {
    if (was.text.at(-1) !== after[noun]!.text.at(-1)) return undefined;
    start = before.length - 1;
  }
  const bringsPreposition = first > 0;
  if (bringsPreposition && start > 0 && isPreposition(before[start - 1]!)) start--;
  return { from: before[start]!, to: was, first: bringsPreposition ? 0 : first, last: noun, next: noun + 1 };
}

/** «В верхушке, нет, в средней трети»: another place behind the same preposition. */
function otherPlace(before: Token[], after: Token[]): Exchange | undefined {
  const [preposition, ...place] = after;
  if (!preposition || !/^(?:во?|на|по)$/.test(preposition.text) || place.length < 1 || place.length > 3)
    return undefined;
  const at = before.findLastIndex(({ text }) => text === preposition.text);
  // «В язычке пневмония, нет, в средней доле»
  const finding = before.findIndex((token, i) => i > at && isFindingName(token));
  const was = before.slice(at + 1, finding < 0 ? undefined : finding);
  const areWords = [...was, ...place].every((token) => token.kind === 'word' && !isPreposition(token));
  if (at < 0 || was.length < 1 || was.length > 3 || !areWords || [...was, ...place].some(isFindingName))
    return undefined;
  return { from: before[at]!, to: was.at(-1)!, first: 0, last: place.length, next: place.length + 1 };
}

/** It agrees with no noun before it. */
const standsApart = (token: Token): boolean =>
  token.kind !== 'word' || isPreposition(token) || isOrganName(token) || /(?:[ое]го|[ое]й|[ыи]х)$/.test(token.text);

/** «Третьем» and «втором» stand in one case. */
const endingOf = ({ text }: Token): string => text.slice(-2).replace('е', 'о');

/** «справа 7 мм, нет, слева»: the only value of its kind, with other words after it. */
function earlierValue(before: Token[], after: Token[], clause: number): Exchange | undefined {
  const first = firstValue(after);
  const now = after[first];
  const at = now ? before.findIndex((was) => isOtherValue(now, was)) : -1;
  if (!now || at < 0 || before.slice(at + 1).some((was) => isOtherValue(now, was))) return undefined;
  const [was, between] = [before[at]!, before.slice(at + 1)];
  const previous = before[at - 1];
  if (isAdjective(now) && endingOf(now) !== endingOf(was)) return undefined;
  if (isNoun(now)) {
    const hasPreposition = previous !== undefined && isPreposition(previous);
    if (!between.every(standsApart) || hasPreposition !== first > 0 || (previous && isAdjective(previous)))
      return undefined;
  }
  let next = first + 1;
  while (after[next] && between[next - first - 1] && isSameWord(after[next]!, between[next - first - 1]!)) next++;
  const rest = after.slice(next, clause);
  if (rest.some((token) => between.some((other) => isSameWord(token, other) || isOtherValue(token, other))))
    return undefined;
  return { from: was, to: was, first, last: first, next };
}

const WORDS = `(?:(?:ах|а|ну|так|э+|я|нет)[\\s,]+)*(?:${CORRECTION_WORDS})${WORD_END}(?:[\\s,.!]+(?:нет|${CORRECTION_WORDS})${WORD_END})*`;
const insteadOf = (name: string) => `не\\s+(?<${name}>[^,.;]{1,40}?)[\\s,]+а\\s+`;
const TURN = new RegExp(
  `[\\s,–—-]+${WORD_START}(?:(?:(?<said>${WORDS})|нет${WORD_END})(?<comma>[\\s.:!–—-]*,)?[\\s,.:!–—-]+(?:${insteadOf('denied')})?|${insteadOf('only')})(?=\\S)`,
  'gi',
);

const GENITIVE = /(?:[ое]в|(?<!выв)[ыи]х|ей|ы|и|ния|а|кист|(?<!перел)ом|бляшек|трещин|аневризм|грыж)$/;

/** «Кист справа нет, слева 5 мм» denies; «киста справа, нет, слева» takes back. */
function mayDeny(before: Token[]): boolean {
  const finding = before.find(isFindingName);
  // «Миомы до 38 мм по задней стенке, нет, по передней»
  const isPlural =
    finding && /[ыи]$/.test(finding.text) && before.some(({ kind, start }) => kind === 'size' && start > finding.start);
  if (isPlural) return false;
  return finding
    ? GENITIVE.test(finding.text) && !NOMINATIVE_FEMININE.test(finding.text)
    : before.some(({ text }) => /(?:[ое]в|[ыи]х)$/.test(text));
}

const SIDES: Record<string, string> = { лев: 'прав', прав: 'лев' };
const SIDE_ADJECTIVE = new RegExp(
  `${WORD_START}(лев|прав)((?:ый|ая|ое|ые|[ое]го|[ое]й|ому|ом|ую|ых|ым|ыми)${WORD_END})`,
  'gi',
);

/** «Киста левой доли 12 мм, нет, справа» */
function otherSide(head: string, tail: string): { text: string; correction: Correction } | undefined {
  const now = /^с(?:лева|права)(?=\s*$)/i.exec(tail)?.[0].toLowerCase();
  const [was, ...others] = head.matchAll(SIDE_ADJECTIVE);
  if (!now || !was || others.length > 0 || /с(?:лева|права)/i.test(head)) return undefined;
  const [whole, side = '', ending = ''] = was;
  const turned = SIDES[side.toLowerCase()]!;
  if (!now.includes(turned)) return undefined;
  const written = (/^[А-Я]/.test(whole) ? turned[0]!.toUpperCase() + turned.slice(1) : turned) + ending;
  return {
    text: head.slice(0, was.index) + written + head.slice(was.index + whole.length) + tail.slice(now.length),
    correction: { was: whole, now: written },
  };
}

function corrected(sentence: string): { text: string; correction: Correction } | undefined {
  for (const { 0: turn, index, groups } of sentence.matchAll(TURN)) {
    const { said = '', comma, denied, only } = groups!;
    const start = index + turn.length;
    const [head, tail] = [sentence.slice(0, index), sentence.slice(start)];
    const [before, after] = [tokensOf(head), tokensOf(tail)];
    if (only && !head.toLowerCase().includes(only.toLowerCase())) continue;
    const isBareNo = !said && !only && !denied;
    if (isBareNo && !(comma && turn.startsWith(',')) && mayDeny(before)) continue;

    const end = tail.search(/[,;](?!\d)/);
    const clause = end < 0 ? after.length : after.filter((token) => token.start < end).length;
    const exchange = after.length
      ? (deniedAnew(before, after) ??
        saidAnew(before, after) ??
        otherNoun(before, after) ??
        earlierValue(before, after, clause) ??
        otherPlace(before, after.slice(0, clause)))
      : undefined;
    const turned = exchange ? undefined : otherSide(head, tail);
    if (turned) return turned;
    if (!exchange) continue;
    const { from, to, first, last, next } = exchange;
    // «Аденомиоз, то есть эндометриоз» explains.
    if (/то есть$/i.test(said) && !after.slice(first, last + 1).some(isPlainValue)) continue;
    const value = after[last]!;
    const lacksUnit = value.kind === 'size' && unitOf(to.text) !== '' && !unitOf(value.text);
    // «14 мм, вернее 2 кисты»
    if (lacksUnit && next < clause) continue;

    const was = head.slice(from.start, to.end);
    const now = tail.slice(after[first]!.start, value.end) + (lacksUnit ? ` ${unitOf(to.text)}` : '');
    const begins = from.start === 0 && /^[А-ЯЁ]/.test(was) ? now[0]!.toUpperCase() + now.slice(1) : now;
    const rest = tail.slice(after[next - 1]!.end);
    const text = head.slice(0, from.start) + begins + head.slice(to.end) + rest;
    return { text: text.replace(/(?<![а-яё])в (?=втор)/gi, 'во '), correction: { was, now } };
  }
  return undefined;
}

/** A breath between «простите» and what is said instead. */
const AWAITS_VALUE = new RegExp(`(${WORD_START}(?:${CORRECTION_WORDS})${WORD_END})[\\s,.]*\\n\\s*`, 'gi');
/** A breath between a number and its unit. */
const AWAITS_UNIT = /(?<=[\dа-яё])\s*\n\s*(?=(?:(?:милли|санти)метр|миллилитр|процент|[мс]м(?![а-яё])))/gi;
const SENTENCE_END = /((?<!\d)\.(?!\d)|\.(?=\s|$)|[;!?\n])/;

/** The text with the corrections that are plain, and what they changed. */
export function withCorrectionsApplied(said: string): { text: string; fixed: Correction[] } {
  const fixed: Correction[] = [];
  const sentences = withCorrectionsJoined(said.replace(AWAITS_VALUE, '$1 ').replace(AWAITS_UNIT, ' ')).split(
    SENTENCE_END,
  );
  const text = sentences.map((sentence) => {
    let now = sentence;
    for (let next = corrected(now); next; next = corrected(now)) {
      now = next.text;
      fixed.push(next.correction);
    }
    return now;
  });
  return { text: fixed.length > 0 ? text.join('') : said, fixed };
}
