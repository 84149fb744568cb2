// no-i18n-file: section titles and spoken Russian
/** Which of the sections that the model named a piece may really go to. */
import type { SectionHeading } from '../../../base/records/report.ts';
import { low } from '../../../base/wordEdges.ts';
import { factText } from '../../language/factText.ts';
import { isSegmentTitle } from '../../language/segments.ts';
import { sectionAgrees } from '../sections.ts';
import { facts, levels, norm } from './facts.ts';
import { tidy } from './words.ts';

function fits(heading: string, text: string): boolean {
  const [title, words] = [low(heading), low(text)];
  const namesOnly = (part: string, other: string) => words.includes(part) && !words.includes(other);
  if (title.startsWith('медиальный отдел') && namesOnly('латеральн', 'медиальн')) return false;
  if (title.startsWith('латеральный отдел') && namesOnly('медиальн', 'латеральн')) return false;
  return sectionAgrees(heading, text);
}

/** The heading's level is one of several that the text names, or lies in a range such as «L1–L4». */
function inRange(heading: string, text: string): boolean {
  const [level = ''] = levels(heading);
  const named = levels(norm(text));
  if (named.length > 1 && named.includes(level)) return true;
  const [, letter, upper, lower] = /^([a-z])(\d+)-\1(\d+)$/.exec(level) ?? [];
  return [...factText(text).matchAll(/\b([clst])(\d\d?)[-–\s,]+\1(\d\d?)/g)].some(
    ([, rangeLetter, first, last]) =>
      rangeLetter === letter && Number(upper) >= Number(first) && Number(lower) <= Number(last),
  );
}

export function chooseSections(sections: SectionHeading[], named: number[], heard: string, mended: string): number[] {
  const title = (at: number) => sections[at]!.t;
  if (named.length === 1) return named.filter((at) => fits(title(at), mended) || inRange(title(at), mended));

  // A finding with a size or a side is never copied to several sections.
  const { num, side } = facts(heard);
  const shared = num.length + side.length > 0 ? [] : named;
  const ranged = shared.filter((at) => inRange(title(at), heard) || inRange(title(at), mended));
  if (ranged.length > 0) return ranged;
  return named.filter((at) => !sections[at]!.k && !isSegmentTitle(title(at)) && fits(title(at), mended)).slice(0, 1);
}

const VERTEBRA = '(?:th|[clst])\\d\\d?';
const TO_NEXT = '[-–](?:th|[clst])?\\d\\d?';
const LEADING_LEVEL = new RegExp(
  `^((?:на уровне\\s+)?(?:сегменты?\\s+)?)(${VERTEBRA}(?:${TO_NEXT})?)(?:(?:,\\s*|\\s+и\\s+)${VERTEBRA}${TO_NEXT})*[:,]?\\s+`,
  'i',
);

/** The text without a leading level that the headings of its sections already name. */
export function withoutHeadingLevel(text: string, headings: string[]): string {
  const [beginning, label, levelWord] = LEADING_LEVEL.exec(text) ?? [];
  if (!beginning || !isSegmentTitle(headings[0]!)) return text;
  const [level = ''] = levels(levelWord!);
  const repeats = headings.length > 1 || level === levels(headings[0]!)[0];
  return repeats && (label || level.includes('-')) ? tidy(text.slice(beginning.length)) : text;
}
