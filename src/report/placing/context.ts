/** What the remarks before one tell of it, as `npm run learn` has learned it. */
import { contextPlaces } from './contextTraits.ts';
import { scorerOf } from './learned.ts';
import context from './learned-context.json';

type Words = readonly string[];

const concludes = scorerOf(context.concludes);
/** Above 0 for what rather belongs to a conclusion than to the description. */
export const conclusiveness = (before: readonly Words[], words: Words): number =>
  concludes(contextPlaces(before, words));
