// no-i18n-file: section titles and spoken Russian
/** The sections of a spine's segments, by the level in their titles. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import type { SectionHeading } from '../../base/records/report.ts';
import { factLevels, factText } from './factText.ts';
import { oneLevel } from './levels.ts';

export const isSegmentTitle = (title: string): boolean => /^сегмент\s/i.test(title);

/** The level that a segment's title names, in the form of `factText`; empty for any other section. */
export const segmentLevel = memoizeByText((title): string =>
  isSegmentTitle(title) ? (factLevels(factText(title))[0] ?? '') : '',
);

/** The index of the one section of a spoken segment, or −1. */
export function segmentSection(sections: SectionHeading[], spoken: string): number {
  const level = factText(spoken).trim();
  const found = oneLevel(level) ? sections.flatMap(({ t }, at) => (segmentLevel(t) === level ? [at] : [])) : [];
  return found.length === 1 ? found[0]! : -1;
}
