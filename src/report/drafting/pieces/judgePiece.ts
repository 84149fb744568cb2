// no-i18n-file: spoken Russian, and the labels of doubts
/** Decides whether the model's text of a piece may stand in place of the doctor's words. */
import { escapePattern, low, wholeWord } from '../../../base/wordEdges.ts';
import { FIX, isReversed } from '../../language/corrections.ts';
import { dWords, sameLists } from '../../language/forms.ts';
import { wordedLike } from '../../language/wordedLike.ts';
import { changedSense } from '../changedSense.ts';
import { changedCount } from '../howMany.ts';
import type { AnchoredPiece } from './anchoring.ts';
import { changed, corrected, facts, levels, norm, type TextFacts } from './facts.ts';
import { hasForeignTerm, lost, moved, type OddWord, repeated, strange } from './wordChecks.ts';
import { anyWithin, FILLER, HARD, stem, stemsOf, tidy, tokens } from './words.ts';

/** What all pieces of one answer are judged against. */
export interface Evidence {
  /** The other transcripts of the same sound. */
  alt: { facts: TextFacts; words: string[]; stems: string[] } | null;
}

export interface Verdict {
  /** What goes into the section: the doctor's own words when there is any risk. */
  text: string;
  /** The model's text, before any heard word was put back. */
  offered: string;
  risks: string[];
  odd: OddWord[];
  /** Numbers and levels that stand although the doctor's words do not hold them so. */
  fromElsewhere: string[];
}

/** Finds a text in any case, with е matching ё. */
export const looseText = (text: string): string => escapePattern(text).replace(/[её]/gi, '[её]');

const REAL_LEVEL = /^(?:c[1-8]|t(?:[1-9]|1[0-2])|l[1-6]|s[1-5])$/i;
const isImpossibleLevel = (text: string): boolean => /^[a-z]\d\d?$/i.test(text) && !REAL_LEVEL.test(text);

/** A size stays as dictated, however unlikely the model finds it. */
export function withDictatedSize({ piece: { maybe }, heard, mended }: AnchoredPiece): string {
  const replaced = maybe?.now && /\d\s*(?:мм|см|мл)/i.test(maybe.text) && heard.includes(maybe.text);
  return replaced && !mended.includes(maybe.text) ? mended.replace(maybe.now, () => maybe.text) : mended;
}

const withoutUnit = (number: string): string => number.replace('−', '-').replace(/\D+$/, '');

/** Takes back the risks that a supplied unit or another transcript explains, and gives the values to mark instead. */
function explainedValues(risks: Set<string>, heard: TextFacts, mended: TextFacts, alt?: TextFacts): string[] {
  const values: string[] = [];
  const unitless = !heard.num.some((number) => /мм|см|мл/.test(number));
  if (risks.has('число') && unitless && sameLists(heard.num.map(withoutUnit), mended.num.map(withoutUnit))) {
    risks.delete('число');
    values.push(mended.num.at(-1)!);
  }
  for (const [kind, risk] of [
    ['lev', 'уровень'],
    ['num', 'число'],
  ] as const) {
    // With nothing new the values were dropped or swapped, which no other transcript explains.
    const unsaid = mended[kind].filter((value) => !heard[kind].includes(value));
    const explained = unsaid.length > 0 && unsaid.every((value) => alt?.[kind].includes(value));
    if (explained && (kind === 'lev' || heard.num.length === mended.num.length) && risks.delete(risk))
      values.push(...unsaid);
  }
  return values;
}

/** More words come from nowhere than there are garbled words that they could stand for. */
function hasExtraWords(odd: OddWord[], { heard }: AnchoredPiece, text: string, evidence: Evidence): boolean {
  const written = tokens(text).map(stem);
  const garbled = tokens(heard).filter(
    (token) => !FILLER.test(token) && !/^\d/.test(token) && !anyWithin(0.34, stem(token), written),
  );
  const fromNowhere = odd.filter(
    (word) => !word.back && !word.heard && !anyWithin(0.2, stem(word.text), evidence.alt?.stems ?? []),
  );
  return fromNowhere.length > garbled.length;
}

/** Puts heard words back where the endings allow it; where they don't, the replacement is a risk. */
function restoreWords(
  mended: string,
  heard: string,
  found: OddWord[],
): { text: string; odd: OddWord[]; risk?: string } {
  const odd: OddWord[] = [];
  let text = mended;
  let risk: string | undefined;
  for (const word of found) {
    const partOfHeard = word.heard.includes(stem(word.text));
    if (word.back && !partOfHeard && word.heard.slice(-2) === word.text.slice(-2)) {
      // With the doctor's own «ё».
      const own = wholeWord(looseText(word.heard), 'i').exec(heard)?.[0].toLowerCase() ?? word.heard;
      text = tidy(text.replace(wholeWord(looseText(word.text), 'i'), own));
      continue;
    }
    odd.push({ ...word, back: false });
    if (!word.back) continue;
    if (word.opposite || (HARD.test(word.heard) && HARD.test(word.text))) risk = 'степень';
    else if (word.heard && !partOfHeard) risk ??= 'пропущено слово';
  }
  return { text, odd, risk };
}

/** «слева, нет, не слева, а справа» */
const DENIED_AGAIN = /^[\s,]*не\s[^,]*,?\sа\s/i;

/** `heading` is that of the first section chosen; `severalNamed` tells that the model named more than one. */
export function judgePiece(
  anchored: AnchoredPiece,
  heading: string,
  severalNamed: boolean,
  evidence: Evidence,
): Verdict {
  const { piece, mended } = anchored;
  const heard = wordedLike(anchored.heard, mended);
  const { maybe } = piece;
  const meant =
    maybe?.now && isImpossibleLevel(maybe.text) && mended.includes(maybe.now)
      ? heard.replace(maybe.text, () => maybe.now)
      : heard;
  // The model may leave out the level that the heading names.
  const [level] = levels(heading);
  const namesLevel = (text: string) => levels(norm(text)).includes(level!);
  const compared = level && namesLevel(meant) && !namesLevel(mended) ? `${level}: ${mended}` : mended;

  const confirmed = corrected(heard, compared) === true;
  const risks = new Set(confirmed ? [] : changed(meant, compared));
  if (severalNamed) risks.delete('уровень');
  const fromElsewhere = explainedValues(risks, facts(heard), facts(mended), evidence.alt?.facts);
  const refused = (why: string[]) => ({
    text: tidy(anchored.heard),
    offered: mended,
    risks: why,
    odd: [],
    fromElsewhere: [],
  });
  if (risks.size > 0) return refused([...risks]);

  if (isReversed(heard)) return refused(['смысл']);

  const { text, odd, risk } = restoreWords(
    mended,
    heard,
    strange(heard, mended).filter((word) => !anyWithin(0.34, stem(low(word.text)), stemsOf(heading))),
  );
  if (risk === 'степень') return refused([risk]);
  if (
    repeated(heard, text) ||
    hasForeignTerm(heard, text) ||
    hasExtraWords(odd, { ...anchored, heard }, text, evidence)
  )
    return refused(['лишнее слово']);
  // A correction cancels what was said before it, never what follows it.
  const needed = confirmed ? meant.split(FIX).at(-1)!.replace(DENIED_AGAIN, '') : meant;
  if (risk || lost(meant, text, heading, needed)) return refused(['пропущено слово']);
  if (!confirmed && moved(meant, text)) return refused(['порядок']);
  if (changedSense(meant, text, heading).length > 0 || changedCount(meant, text)) return refused(['смысл']);
  return { text, offered: mended, risks: [], odd, fromElsewhere };
}

export function evidenceOf(alt = ''): Evidence {
  const words = dWords(norm(alt));
  return { alt: alt ? { facts: facts(alt), words, stems: [...new Set(words.map(stem))] } : null };
}
