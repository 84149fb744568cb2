// no-i18n-file: spoken Russian
/** Whether the model's text for a piece has lost, reordered or invented words. */
import { low } from '../../../base/wordEdges.ts';
import { allMatches, distinct, dSents, dWords } from '../../language/forms.ts';
import { cPre, cWords } from '../../language/nearWords.ts';
import { type Dictionary, isOtherTerm, isTemplateWord } from './dictionary.ts';
import { facts, norm } from './facts.ts';
import { anyWithin, far, GLUE, gluedPairs, HARD, STRUCTURE, sound, stem, stemsOf } from './words.ts';

/** Sides are compared as values: «слева» may become «левой». */
const meaningful = (word: string): boolean => word.length >= 4 && !GLUE.test(word) && !/^с?(?:лев|прав)/.test(word);

/** `needed` is the part of the heard words that must be accounted for. One garbled word may give way to one word. */
export function lost(heard: string, mended: string, heading: string, { terms }: Dictionary, needed = heard): boolean {
  const written = cWords(norm(mended));
  // The heading may stand for a heard word that it repeats, but never make up for another.
  const present = [...written, ...cWords(norm(heading))];
  const isIn = (words: string[]) => (word: string) =>
    words.some((other) => far(stem(word), stem(other)) <= 0.4 && !isOtherTerm(word, other)) ||
    (stem(word).length >= 4 && words.some((other) => stem(other).includes(stem(word))));
  const needful = cWords(norm(needed)).filter(meaningful);
  const missing = needful.filter((word) => !isIn(present)(word));
  const heardStems = stemsOf(norm(heard));
  const isNew = (word: string) => !anyWithin(0.4, stem(word), heardStems);
  const added = written.filter((word) => meaningful(word) && isNew(word));
  // «Хрящ обычной толщины» under «Хрящ» may become «Обычной толщины», but no «Диск обычной толщины».
  const displaced = needful.some((word) => isTemplateWord(word) && !isIn(written)(word));
  return (
    missing.length > added.length ||
    (displaced && written.some((word) => (meaningful(word) || STRUCTURE.test(word)) && isNew(word))) ||
    missing.some((word) => HARD.test(word) || terms.has(stem(word)) || isTemplateWord(word))
  );
}

/** The same words again, as in «Очаг без отёка. Очаг с отёком.» for «очаг без отёка», make a second finding. */
export function repeated(heard: string, mended: string): boolean {
  const sentences = dSents(mended);
  if (sentences.length > distinct(sentences).length) return true;
  const [before, after] = [stemsOf(norm(heard)), stemsOf(norm(mended)).filter((one) => one.length >= 4)];
  const countIn = (all: string[], one: string) => all.filter((other) => other === one).length;
  const again = distinct(after).filter((one) => countIn(after, one) > Math.max(1, countIn(before, one)));
  return again.length > 1;
}

/** What a report may write for Russian words: sequences, planes, units. */
const SEQUENCE = /^(?:t[12]|tof|flair|stir|dwi|swi|adc|pd|fs|dixon|mip|mpr|mra|mrcp|hu|th|[ivx]+)$/;

/** «HCC» and «FNH», which nobody said in either alphabet. */
export function hasForeignTerm(heard: string, mended: string): boolean {
  const spoken = cWords(low(heard));
  return allMatches(low(mended).replace(/(?<=[a-z])-(?=[a-z])/g, ''), /(?<![a-zа-я\d])[a-z]{2,}(?![a-zа-я\d])/g).some(
    (term) => {
      const [written = ''] = cWords(term);
      return !SEQUENCE.test(term) && ![...spoken, ...gluedPairs(spoken)].some((word) => far(word, written) <= 0.5);
    },
  );
}

/** Words have changed places where there are several values, sides or negations that they could belong to. */
export function moved(heard: string, mended: string, { terms }: Dictionary): boolean {
  const { num, side, neg } = facts(heard);
  const sizes = num.filter((value) => /\D$/.test(value));
  if (sizes.length < 2 && side.length < 2 && neg.length < 2) return false;
  const [before, after] = [stemsOf(heard), stemsOf(mended)];
  const onceIn = (stems: string[], one: string) => stems.includes(one) && stems.indexOf(one) === stems.lastIndexOf(one);
  const positions = after
    .filter((one) => one.length >= (terms.has(one) ? 4 : 6) && onceIn(before, one) && onceIn(after, one))
    .map((one) => before.indexOf(one));
  return positions.some((position, i) => i > 0 && position < positions[i - 1]!);
}

/** A written word that sounds like no heard word. */
export interface OddWord {
  text: string;
  /** The heard word that it may stand for, or empty. */
  heard: string;
  /** The heard word is to go back into the text. */
  back: boolean;
  /** It is the heard word with the opposite prefix. */
  opposite?: true;
}

/** The first of the words with the least distance. */
function nearest(words: string[], distanceOf: (word: string) => number): { word: string; distance: number } {
  let best = { word: '', distance: Number.POSITIVE_INFINITY };
  for (const word of words) {
    const distance = distanceOf(word);
    if (distance < best.distance) best = { word, distance };
  }
  return best;
}

function areOpposites(heard: string, written: string): boolean {
  const [first, second] = [cPre(heard), cPre(written)];
  return (
    first !== second &&
    far(stem(heard.slice(first.length)), stem(written.slice(second.length))) <= 0.2 &&
    far(stem(heard), stem(written)) > 0.12
  );
}

const CONNECTING =
  /^(?:с?лев|с?прав(?!ил)|уровн|размер|толщин|област|полост|участ|количеств|визуализир|определя|выявля|отмеча|сегмент)/;

export function strange(heardText: string, mended: string, { longTerms, known }: Dictionary): OddWord[] {
  const spoken = dWords(heardText);
  const heard = [...spoken, ...distinct(dWords(norm(heardText))).filter((word) => !spoken.includes(word))];
  const pool = [...heard.map(stem), ...gluedPairs(heard.map(stem))];
  const writtenStems = stemsOf(mended);
  const leftOver = heard.filter((word) => word.length >= 4 && !anyWithin(0.4, stem(word), writtenStems));
  const isTerm = (word: string) => longTerms.includes(stem(word));
  /** An existing word that the text no longer has was no misheard one. */
  const isDisplaced = (word: string) => leftOver.includes(word) && isTemplateWord(word);
  /** How close to a heard word any term but the written one comes. */
  const rivalOf = (word: string, written: string) =>
    nearest(longTerms, (term) => (term === written ? Number.POSITIVE_INFINITY : far(stem(word), term))).distance;

  function judge(text: string): OddWord | null {
    const written = stem(text);
    if (pool.includes(written)) return null;
    const opposite = heard.find((word) => areOpposites(word, text));
    if (opposite) return { text, heard: opposite, back: true, opposite: true };

    // Nonsense was heard, and a medical word that sounds like it was written.
    const alike = nearest(
      heard.filter(({ length }) => length >= 4),
      (word) => sound(stem(word), written),
    );
    if (
      alike.distance <= 0.5 &&
      known(text) &&
      !known(alike.word) &&
      !isTemplateWord(alike.word) &&
      rivalOf(alike.word, written) >= alike.distance - 0.1
    )
      return null;

    const close = nearest(
      heard.filter((word) => stem(word).length >= 5),
      (word) => far(stem(word), written),
    );
    if (close.distance > 0.2 && close.distance <= 0.5 && rivalOf(close.word, written) < close.distance - 0.1)
      return { text, heard: close.word, back: isTerm(close.word) || isDisplaced(close.word) };

    const reach = (other: string) => (other[0] !== written[0] ? 0.2 : isTerm(text) ? 0.4 : 0.34);
    if (text.length < 4 || CONNECTING.test(text) || pool.some((other) => far(other, written) <= reach(other)))
      return null;

    const { word, distance } = nearest(leftOver, (other) => far(stem(other), written));
    if (distance <= 0.62 && isTerm(text) && !isTemplateWord(word) && rivalOf(word, written) >= distance - 1e-9)
      return null;
    return { text, heard: distance <= 0.75 ? word : '', back: isTerm(word) || HARD.test(word) || isDisplaced(word) };
  }

  return dWords(mended).flatMap((word) => judge(word) ?? []);
}
