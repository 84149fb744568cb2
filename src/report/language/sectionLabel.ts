/** What a section takes under another name: «Надпочечники: узел 15 мм» stands among «Верхние отделы живота». */
import { joined, jointOf } from './breaths.ts';
import { isOrgan, liesIn, placesIn } from './denials/places.ts';
import { capitalised } from './finishSentence.ts';

/** The text with the spoken name before it, where the section's title does not tell which organ is meant. */
export function underName(name: string, title: string, text: string): string {
  const [named, titled, said] = [name, title, text].map(placesIn);
  const organs = named!.filter(isOrgan);
  const joint = jointOf(name, text);
  // «Желчный пузырь», «удалён» under «Жёлчный пузырь и протоки»
  if (joint === ' ' && organs.length === 1 && title.includes(' и ')) return capitalised(joined(name, joint, text));
  const isTold = [...titled!, ...said!].some((place) => liesIn([place], organs) || liesIn(organs, [place]));
  return organs.length === 0 || isTold ? text : capitalised(joined(name, joint ?? ': ', text));
}
