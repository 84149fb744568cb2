// no-i18n-file: section titles and spoken Russian
/** In which sections of a report on the spine the levels are told of. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import type { SectionHeading } from '../../base/records/report.ts';
import { factLevels, factText } from '../language/factText.ts';
import { distinct } from '../language/forms.ts';
import { LEVELS, oneLevel } from '../language/levels.ts';
import { segmentLevel } from '../language/segments.ts';
import { isFinding } from './learned.ts';
import { saysNormal } from './normal.ts';
import { UNTOLD } from './reportSubjects.ts';
import { isPredicate } from './wordForms.ts';

/** It speaks of the level named last, whatever it tells of. */
const SAME_LEVEL = /на этом(?: же)? уровне|(?<![а-яё])(?:здесь|там)(?![а-яё])/i;

/** «Верхние два сегмента», «на других уровнях», «диски темнее» */
const SEVERAL =
  /(?:диск|сегмент)(?:[иы]|ов|ам|ах)(?![а-яё])|уровнях|(?:два|три|четыре|[2-4]) (?:[а-яё]+ )?(?:диск|сегмент)а/i;

const THESE_LEVELS = /на (?:этих|тех)(?: же)?(?: [а-яё]+)? уровнях/i;
const OTHERS = /(?:остальны|други|прочи)[ех] ((?:[а-яё]+ )?(?:диск|сегмент)[а-яё]+)/i;
const OTHER_LEVELS = /(?<![а-яё])(?:остальных|других|прочих) уровнях/i;
const LIST = new Intl.ListFormat('ru');
/** «L4-L5 и L5-S1» */
const levelsOf = (segments: readonly SectionHeading[]): string =>
  LIST.format(segments.map(({ t }) => t.replace(/^\S+ /, '')));

/** The level that a text speaks of: the last pair of vertebrae, or the only one; empty for several. */
export function levelIn(text: string): string | undefined {
  const all: readonly string[] = text.match(LEVELS) ?? [];
  const levels = distinct(all);
  // «L4 смещён относительно L5»
  const both = levels.join('-');
  return all.findLast((level) => level.includes('-')) ?? (oneLevel(both) ? both : levels.length > 1 ? '' : levels[0]);
}

const THIS_LEVEL = /(?<![а-яё])(?:на этом(?: же)? уровне|здесь|тут)(?: же)?(?![а-яё])/i;
const AT_LEVEL = /^на этом(?: же)? уровне /i;
/** Under another title «на этом уровне» has to name it, and «на этих двух уровнях» the last ones with findings. */
export function withLevelNamed(text: string, level: string, changed: readonly SectionHeading[]): string {
  const named = changed.length > 1 ? text.replace(THESE_LEVELS, `на уровнях ${levelsOf(changed.slice(-2))}`) : text;
  // «На этом уровне грыжа спускается за тело S1» names another vertebra.
  const isMeant = level && (levelIn(text) === undefined || AT_LEVEL.test(text));
  return isMeant ? named.replace(THIS_LEVEL, `на уровне ${level}`) : named;
}

/** «Остальные диски не изменены» stands before the segments, and names those with findings: «диски, кроме L4-L5, не изменены». */
export function exceptFor(segments: readonly SectionHeading[], text: string): string {
  const names = levelsOf(segments);
  const exceptions = `кроме ${names},`;
  return names
    ? text
        .replace(OTHER_LEVELS, `всех уровнях, ${exceptions}`)
        .replace(OTHERS, `$1, ${exceptions}`)
        .replace(/,(?=[.,:]|$)/g, '')
    : text;
}

/** The segments of the spine that a text names. Asked anew for every section that a remark may suit. */
export const pairsIn = memoizeByText((text): readonly string[] =>
  distinct(factLevels(factText(text)).filter(oneLevel)),
);

/** «Диск L3-L4 выступает на 2 мм, диск L4-L5 на 4 мм», «ахилл нормальный, апоневроз тоже» */
export function leavesOutVerb(words: readonly string[], text: string, last: readonly string[]): boolean {
  const says = (word: string) => isPredicate(word) || isFinding(word);
  if (words.length < 2 || words.some(says)) return false;
  const value = words.findIndex((word) => /^\d/.test(word));
  const isSaidAgain = (word: string) => word.length < 4 || last.includes(word);
  // «Протрузия L5-S1 3 мм» needs none.
  const isOfLevel = value > 0 && pairsIn(text).length > 0 && words.slice(0, value).every(isSaidAgain);
  // What a finding is said of has to stand in its own section, instead of the ready text. «Крестообразные целы, боковые тоже» says it itself.
  return words.at(-1) === 'тоже' ? !text.includes(',') && saysNormal(last.join(' ')) : isOfLevel && last.some(says);
}

/** These are described for the whole spine, and may have a finding at one level. */
const ALONG_SPINE = /канал|пластинки|опорные|спинной мозг|корешки/i;

export function spineOf(sections: readonly SectionHeading[], discs: number) {
  const segments = sections.map(({ t }) => segmentLevel(t));

  /** For a remark that suits the section `to` best. `segment` was spoken of last. */
  function sectionOf(to: number, text: string, segment = ''): number {
    const named = pairsIn(text);
    if (segment && !/(?:Th|[CLS])\d/.test(text) && SAME_LEVEL.test(text) && segments.includes(segment))
      return segments.indexOf(segment);
    if (!segments[to]) return to;
    // «L3-L4 и L4-L5 без грыж» and «остальные диски чистые» are told of the discs.
    const isOfSeveral = named.length ? named.length > 1 : SEVERAL.test(text);
    const at = isOfSeveral ? -1 : segments.indexOf(named[0] ?? (segment || '-'));
    return at >= 0 ? at : discs >= 0 ? discs : UNTOLD;
  }

  /** «Суставы с артрозом» by itself is told of all levels, «дуральный мешок сдавлен» of the last one. */
  const isAlongSpine = (to: number, isAlone: boolean): boolean =>
    ALONG_SPINE.test(sections[to]?.t ?? '') && !(isAlone && /опорные/i.test(sections[to]!.t));

  return { segments, sectionOf, isAlongSpine };
}
