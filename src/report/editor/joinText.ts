/** Two changes of one text become one: of two windows, or of the doctor and a program. */
import { diff3Merge } from 'node-diff3';
import { commonEnds } from '../../base/commonEnds.ts';

/** Fields and tags of stored markup stay whole. */
const FIELD = '<span class="r(?:slot|ch)\\b[^>]*>(?:[^<]|<i\\b.*?</i>)*</span>|<[^>]*>|&[a-z]+;';
const SENTENCES = new RegExp(`(?:${FIELD}|[^<.!?]|[.!?](?!\\s|<br>|$))+(?:[.!?]+\\s*)?(?:<br>|\\n)*|[.!?<]\\s*`, 'gu');
const WORDS = new RegExp(`${FIELD}|\\d+(?:,\\d+)?|\\p{L}+|.`, 'gsu');

const cut = (text: string, pattern: RegExp): string[] => text.match(pattern) ?? [];

type Conflict = (base: string, own: string, other: string) => string;

/** Each part that only one side has changed is as that side has it. */
function merged(base: string, own: string, other: string, pattern: RegExp, settle: Conflict): string {
  const regions = diff3Merge(cut(own, pattern), cut(base, pattern), cut(other, pattern));
  return regions
    .map(({ ok, conflict }) => {
      if (ok) return ok.join('');
      const [o, a, b] = [conflict!.o, conflict!.a, conflict!.b].map((part) => part.join(''));
      return settle(o!, a!, b!);
    })
    .join('');
}

/** Both went on at the same place: neither addition may cut the other's last word. */
function bothAdditions(before: string, own: string, other: string): string {
  const endsWord = (text: string) => /\S$/.test(before) && /^\S/.test(text);
  const [first, second] = endsWord(other) ? [other, own] : [own, other];
  return `${first.trimEnd()} ${second.trimStart()}`;
}

/** Stands for words that both have changed, each in another way. */
const NOT_JOINED = '\u0000';

/** Both changes, where they leave each other alone. */
function joinedWords(base: string, own: string, other: string): string {
  const changeOf = (text: string) => {
    const { head, end } = commonEnds(base, text);
    return { from: head, to: base.length - end, text: text.slice(head, text.length - end) };
  };
  const changes = [changeOf(own), changeOf(other)] as const;
  const [first, second] = changes[0].from <= changes[1].from ? changes : [changes[1], changes[0]];
  const before = base.slice(0, first.from);
  if (first.from === second.to)
    return before + bothAdditions(before, changes[0].text, changes[1].text) + base.slice(first.to);
  if (first.to > second.from) return NOT_JOINED;
  return before + first.text + base.slice(first.to, second.from) + second.text + base.slice(second.to);
}

function joinedSentences(base: string, own: string, other: string): string {
  const text = merged(base, own, other, WORDS, joinedWords);
  return text.includes(NOT_JOINED) ? `${other}\n${own}` : text;
}

/** The same for every value of a measured number. */
const lineOf = (slot: string): string =>
  slot.includes('&quot;id&quot;') ? slot.match(/data-tpl="[^"]*"|&quot;id&quot;:[^,]*/g)!.join() : slot;

/** A measured number follows its line in each window by itself: that is no change of the text. */
export function withNumbersOf(other: string, text: string): string {
  const slots = /<span class="rslot\b[^>]*>[^<]*<\/span>/g;
  const known = new Map(cut(other, slots).map((slot) => [lineOf(slot), slot]));
  return text.replace(slots, (slot) => known.get(lineOf(slot)) ?? slot);
}

export const joinText = (base: string, own: string, other: string): string =>
  merged(withNumbersOf(other, base), withNumbersOf(other, own), other, SENTENCES, joinedSentences);

/** A program gives a newer text in place of what it had given. Where the doctor has changed the same words, his stay. */
export const correctedText = (given: string, text: string, now: string): string =>
  merged(given, text, now, WORDS, (_, own) => own);
