// no-i18n-file: spoken Russian
/** Whether the model's text for a piece has lost, reordered or invented words. */
import { low } from '../../../base/wordEdges.ts';
import { allMatches, distinct, dSents, dWords } from '../../language/forms.ts';
import { cWords } from '../../language/nearWords.ts';
import { areOpposed } from '../../language/opposites.ts';
import { isOrdinary, standsFor } from '../ordinaryWords.ts';
import { facts, norm } from './facts.ts';
import { anyWithin, far, GLUE, gluedPairs, HARD, STRUCTURE, stem, stemsOf } from './words.ts';

/** Sides are compared as values: «слева» may become «левой». */
const meaningful = (word: string): boolean => word.length >= 4 && !GLUE.test(word) && !/^с?(?:лев|прав)/.test(word);

/** `needed` is the part of the heard words that must be accounted for. One garbled word may give way to one word. */
export function lost(heard: string, mended: string, heading: string, needed = heard): boolean {
  const written = cWords(norm(mended));
  // The heading may stand for a heard word that it repeats, but never make up for another.
  const present = [...written, ...cWords(norm(heading))];
  const isIn = (words: string[]) => (word: string) => words.some((other) => standsFor(word, other));
  const needful = cWords(norm(needed)).filter(meaningful);
  const missing = needful.filter((word) => !isIn(present)(word));
  const heardStems = stemsOf(norm(heard));
  const isNew = (word: string) => !anyWithin(0.4, stem(word), heardStems);
  const added = written.filter((word) => meaningful(word) && isNew(word));
  // «Хрящ обычной толщины» under «Хрящ» may become «Обычной толщины», but no «Диск обычной толщины».
  const displaced = needful.some((word) => isOrdinary(word) && !isIn(written)(word));
  return (
    missing.length > added.length ||
    (displaced && written.some((word) => (meaningful(word) || STRUCTURE.test(word)) && isNew(word))) ||
    missing.some((word) => HARD.test(word) || isOrdinary(word))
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
export function moved(heard: string, mended: string): boolean {
  const { num, side, neg } = facts(heard);
  const sizes = num.filter((value) => /\D$/.test(value));
  if (sizes.length < 2 && side.length < 2 && neg.length < 2) return false;
  const [before, after] = [stemsOf(heard), stemsOf(mended)];
  const onceIn = (stems: string[], one: string) => stems.includes(one) && stems.indexOf(one) === stems.lastIndexOf(one);
  const positions = after
    .filter((one) => one.length >= 4 && onceIn(before, one) && onceIn(after, one))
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

const areOpposites = (heard: string, written: string): boolean =>
  areOpposed(heard, written) && far(stem(heard), stem(written)) <= 0.3;

const CONNECTING =
  /^(?:с?лев|с?прав(?!ил)|уровн|размер|толщин|област|полост|участ|количеств|визуализир|определя|выявля|отмеча|сегмент)/;

export function strange(heardText: string, mended: string): OddWord[] {
  const spoken = dWords(heardText);
  const heard = [...spoken, ...distinct(dWords(norm(heardText))).filter((word) => !spoken.includes(word))];
  const written = dWords(mended);
  const leftOver = heard.filter((word) => word.length >= 4 && !written.some((other) => standsFor(word, other)));

  return written.flatMap((text) => {
    if (text.length < 4 || CONNECTING.test(text) || heard.some((word) => standsFor(word, text))) return [];
    const opposite = heard.find((word) => areOpposites(word, text));
    if (opposite) return { text, heard: opposite, back: true, opposite: true as const };
    const { word, distance } = nearest(leftOver, (other) => far(stem(other), stem(text)));
    return { text, heard: distance <= 0.75 ? word : '', back: HARD.test(word) || isOrdinary(word) };
  });
}
