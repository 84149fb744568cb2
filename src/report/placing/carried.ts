/**
 * «Слева перелом височной кости · в ячейках сосцевидного отростка кровь»: what is told of the side or the level of a remark before it
 * says it itself where it stands in another section. `npm run learn carried` has learned which remarks are.
 */
import { SURELY, unplacedIn } from './carriedTraits.ts';
import { scorerOf } from './learned.ts';
import learned from './learned-carried.json';
import type { PlacedRemark } from './reportReader.ts';
import { type KnownSection, OTHERS } from './reportSubjects.ts';

const carries = scorerOf(learned.carries);

export function withPlacesCarried(remarks: readonly PlacedRemark[], sections: readonly KnownSection[]): PlacedRemark[] {
  const isDescribed = ({ t, k, x }: KnownSection) => !k && (x || t === OTHERS);
  const told = remarks.map(({ text, to }) => {
    const section = sections[to];
    return { title: section && isDescribed(section) ? section.t : '', text };
  });
  const carried = unplacedIn(told, sections).filter(({ shows }) => carries(shows) > SURELY);
  return remarks.map((one, at) => {
    const own = carried.find((other) => other.at === at);
    // The next one of the same section need not say it again.
    const isSaid = carried.some(
      (other) => other.at < at && other.lead === own?.lead && remarks[other.at]!.to === one.to,
    );
    return own && !isSaid ? { ...one, text: `${own.place} ${one.text}` } : one;
  });
}
