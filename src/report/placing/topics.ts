/** Of what each remark of a dictation speaks as it stands among the others, as `npm run learn` has learned it. */
import { lazily } from '../../base/lazily.ts';
import learned from './learned-topics.json';
import { answersTo, networksOf, toldBy } from './recurrent.ts';
import { placeOfPause, traitsOf } from './wordTraits.ts';

const networks = lazily(() => networksOf(learned));

interface Remark {
  words: readonly string[];
  isAfterBreath: boolean;
}

/** For each remark how much speaks for each title. */
export function topicsOf(remarks: readonly Remark[]): ReadonlyMap<string, number>[] {
  const places = remarks.map(({ words, isAfterBreath }) => [
    placeOfPause(isAfterBreath),
    ...words.flatMap((word) => traitsOf(word)),
  ]);
  const answers = networks().map((network) =>
    answersTo(
      network,
      places.map((own) => toldBy(network, own)),
    ),
  );
  return remarks.map(
    (_, at) =>
      new Map(
        learned.titles.map((title, i) => [title, answers.reduce((sum, of) => sum + of[at]![i]!, 0) / answers.length]),
      ),
  );
}
