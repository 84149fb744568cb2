// no-i18n-file: Russian pronouns
/** What a remark shows of its place among the others: its words, how it follows the last one, and how much was said before. */
import { gapFeatures, PLACES, placeOf, qualityFeatures } from './features.ts';

type Words = readonly string[];

const stemsOf = (words: Words): string[] =>
  words.filter((word) => /^[а-яa-z]{5}/.test(word)).map((word) => word.slice(0, 5));

/** «Хрящ на нём», «канал здесь» */
const PRONOUN = /^(?:н?(?:его|ему|ими?|их|е[ейю])|нем|он[аои]?|эт(?:от|[аиоу]|ого|о[йм]|их|ими?)|там|тут|здесь)$/;

/** Where the weights of all that it shows stand. `before`: the words of the remarks before it. */
export function contextPlaces(before: readonly Words[], words: Words): number[] {
  const last = before.at(-1) ?? [];
  const told = new Set(before.flatMap(stemsOf));
  const stems = stemsOf(words);
  const again = stems.length ? Math.round((4 * stems.filter((stem) => told.has(stem)).length) / stems.length) : 'none';
  const traits = [
    ...qualityFeatures(words),
    ...gapFeatures([...last, ...words], last.length).map((trait) => `<${trait}`),
    `again ${again}`,
    `again ${again} of ${Math.min(stems.length, 6)}`,
    `told ${Math.min(before.length, 4)}`,
    `length ${Math.min(words.length, 12)}`,
    `points ${Math.min(
      words.findIndex((word) => PRONOUN.test(word)),
      6,
    )}`,
  ];
  return traits.map((trait) => placeOf(trait) % (PLACES / 4));
}

/** Of which side it speaks: «слева», «правая». */
export const sideIn = (word: string): string | undefined => /^с?(прав|лев)(?!ил)/.exec(word)?.[1];
