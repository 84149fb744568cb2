// no-i18n-file: Russian pronouns
/** What the remarks before one tell of it. */
import { contextPlaces } from './contextTraits.ts';
import { scorerOf } from './learned.ts';
import context from './learned-context.json';
import { isPredicate } from './wordForms.ts';
import { plainWords } from './words.ts';

type Words = readonly string[];

const POINTER = /^(?:н(?:его|ему|ими?|их|е[еюй]|ем)|ими?|ею|эт(?:от|[аиоу]|ого|о[йм]|ому|их|ими?)|там|здесь)$/;

/**
 * What a remark points back with before it has told of anything itself: «стенка кишки к нему подтянута», «клетчатка вокруг отёчна»,
 * but neither «связка утолщена, вокруг неё отёк» nor «вокруг печени жидкость». «Сонные у него чистые» speaks of the patient.
 */
export function pointerIn(text: string): string | undefined {
  const words = plainWords(text.split(/[,:;](?!\d)| и /, 1)[0]!);
  return words.find((word, i) =>
    /^(?:вокруг|рядом)$/.test(word) ? isPredicate(words[i + 1] ?? '') : POINTER.test(word) && words[i - 1] !== 'у',
  );
}

const concludes = scorerOf(context.concludes);
/** Above 0 for what rather belongs to a conclusion than to the description, as `npm run learn` has learned it. */
export const conclusiveness = (before: readonly Words[], words: Words): number =>
  concludes(contextPlaces(before, words));
