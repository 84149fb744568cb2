// no-i18n-file: section titles and spoken Russian
/** The sections of a template, and what their titles tell of sides and levels. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import type { SectionTexts } from '../../base/records/drafts.ts';
import type { SectionHeading } from '../../base/records/report.ts';
import { low, wholeWord } from '../../base/wordEdges.ts';
import { factLevels, factText } from '../language/factText.ts';
import { wordStart } from '../language/forms.ts';
import { segmentLevel } from '../language/segments.ts';

export const conclusionIndex = (sections: readonly SectionHeading[]): number =>
  sections.findIndex(({ k }) => k === 'concl');

/** The sections that a draft writes, in the template's order. */
export const writtenSections = <S>(sections: S[], secs: SectionTexts): { section: S; at: number; text: string }[] =>
  sections.flatMap((section, at) => (secs[at] === undefined ? [] : [{ section, at, text: secs[at] }]));

/** The index under each name; −1 under a name that two sections share. */
export function indexByName(namesOfSections: string[][]): Map<string, number> {
  const indexes = new Map<string, number>();
  namesOfSections.forEach((names, at) => {
    for (const name of new Set(names)) indexes.set(name, indexes.has(name) ? -1 : at);
  });
  return indexes;
}

const RIGHT_TITLE = wholeWord('правый|справа');
const LEFT_TITLE = wholeWord('левый|слева');
const OF_LEFT = wordStart('лев|слева');
const OF_RIGHT = wordStart('прав(?!ил)|справа');
const OF_BOTH = wordStart(
  '(?:больше|преимущественно) с(?:прав|лев)а|об(?:а|е|оих|еих|оими|еими)(?![а-я])|двусторонн|билатеральн|с (?:двух|2) сторон',
);

/** «Остеоартроз обоих суставов», «выпот справа и слева» */
export const isOfBothSides = (text: string): boolean =>
  OF_BOTH.test(low(text)) || (OF_LEFT.test(low(text)) && OF_RIGHT.test(low(text)));

export const namesSide = (text: string): boolean => OF_LEFT.test(low(text)) || OF_RIGHT.test(low(text));

/** What a section's title says of where its findings are. */
const placeIn = memoizeByText((title) => ({
  right: RIGHT_TITLE.test(low(title)),
  left: LEFT_TITLE.test(low(title)),
  segment: segmentLevel(title),
}));

export const isOfOneSide = (title: string): boolean => placeIn(title).right || placeIn(title).left;

/** Whether a text keeps to the side and the segment that its section's title names. */
export function sectionAgrees(title: string, text: string): boolean {
  const { right, left, segment } = placeIn(title);
  const isOfOther = (other: RegExp) => other.test(low(text)) && !isOfBothSides(text);
  if (right && isOfOther(OF_LEFT)) return false;
  if (left && isOfOther(OF_RIGHT)) return false;
  if (!segment) return true;
  // «Протрузии L3-L4 и L4-L5» is told of both under the first.
  const levels = factLevels(factText(text));
  return !levels.length || levels.some((level) => level === segment || segment.split('-').includes(level));
}
