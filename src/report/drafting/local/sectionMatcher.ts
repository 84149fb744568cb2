// no-i18n-file: section titles and spoken Russian
import type { SectionHeading } from '../../../base/records/report.ts';
import { low } from '../../../base/wordEdges.ts';
import { factLevels, factText } from '../../language/factText.ts';
import { distinct } from '../../language/forms.ts';
import { isSegmentTitle } from '../../language/segments.ts';
import { indexByName, POSTERIOR_ELEMENTS, SACRUM, sectionRouter, VERTEBRAL_BODIES } from '../sections.ts';
import { type Cues, pairKeys, stemsOf } from './cues.ts';

export interface SectionMatcher {
  /** The section with this title or alias; −1 for none or several. */
  index(name: string): number;
  /** The sections that a phrase speaks of. Only a phrase with exactly one can be placed by itself. */
  candidates(text: string, previous?: number): number[];
}

/** These decide alone, whatever else the phrase names. */
const OPENINGS: [RegExp, title: string][] = [
  [/^(?:анамнез|в анамнезе|показания|жалобы)(?=[\s:]|$)/, 'Показания'],
  [/^(?:в сравнении|по сравнению|сравнение|см[.\s]+заключение)/, 'Сравнение'],
  [/^(?:методика|исследование выполнено)(?=[\s:]|$)/, 'Методика'],
];
const NEVER_GUESSED = /анамнез|оперирован|в прошлом|предыдущ|ранее|рекоменд/;
const GENERAL_NAME = /^(?:описание|сегмент|методика|показания|сравнение|заключение|рекомендации)/;
const ROOT = /кореш(?:ка|ок|ку|ком)\s+[clst]\d\d?(?![\d-])/g;

/** A segment's description takes in its disc and its part of the canal. */
export const DESCRIBED_BY_SEGMENT = ['Межпозвонковые диски', 'Позвоночный канал'];

const field = (text: string): string => ` ${stemsOf(text).join(' ')} `;

function spineTitles(facts: string, levels: string[]): string[] {
  const sacralCyst = levels.length === 1 && /^s[1-5]$/.test(levels[0]!) && /ерин[а-я]*\s+кист/.test(facts);
  return [
    /ось\s+позвон|поясничн[а-я]*\s+лордоз/.test(facts) && 'Ось и нумерация позвонков',
    /тел[оаеу]\s+[a-z]\d\d?\s+позвонк/.test(facts) && VERTEBRAL_BODIES,
    /спондилоартроз|фасеточн/.test(facts) && facts.includes('сустав') && POSTERIOR_ELEMENTS,
    sacralCyst && SACRUM,
  ].filter((title) => title !== false);
}

/** «грыжа L4-L5 с компрессией корешка L5» is about one segment: gives it without its roots, or null for several. */
function withoutOwnRoots(facts: string, levels: string[]): string | null {
  const pair = levels.find((level) => level.includes('-'));
  if (!pair || levels.some((level) => level !== pair && !pair.split('-').includes(level))) return null;
  const rest = facts.replace(ROOT, ' ');
  return distinct(factLevels(rest)).length === 1 ? rest : null;
}

export function sectionMatcher(sections: SectionHeading[], cues: Cues): SectionMatcher {
  const names = indexByName(sections.map(({ t, aliases = [] }) => [t, ...aliases].map((name) => low(name).trim())));
  const index = (name: string) => names.get(low(name)) ?? -1;
  const isPlain = (at: number) => at >= 0 && !sections[at]!.k;
  const isSegment = (at: number) => isSegmentTitle(sections[at]?.t ?? '');
  const isSpine = index(VERTEBRAL_BODIES) >= 0;
  const route = sectionRouter(sections);
  const fields = [...names]
    .filter(([name]) => name.length > 3 && !GENERAL_NAME.test(name))
    .map(([name, at]) => ({ stems: field(name), at }));

  /** By cue, title or alias. The «матки» of «шейка матки» does not name the section «Матка» as well. */
  function namedSections(text: string): number[] {
    const stems = field(text);
    const cued = pairKeys(text).flatMap((key) =>
      cues.has(key) ? { stems: ` ${key} `, at: index(cues.get(key)!) } : [],
    );
    const found = [...cued, ...fields].filter((name) => isPlain(name.at) && stems.includes(name.stems));
    const standsAlone = (name: string) =>
      found
        .filter((other) => other.stems !== name && other.stems.includes(name))
        .reduce((rest, longer) => rest.replaceAll(longer.stems, ' | '), stems)
        .includes(name);
    return found.filter((name) => standsAlone(name.stems)).map(({ at }) => at);
  }

  function candidates(text: string, previous = -1): number[] {
    const facts = factText(text);
    const opening = OPENINGS.find(([pattern]) => pattern.test(facts));
    if (opening) return [index(opening[1])].filter((at) => at >= 0);
    if (NEVER_GUESSED.test(facts)) return [];

    const levels = distinct(factLevels(facts));
    const routed = [route(text).to];
    if (isSpine) {
      if (levels.length > 1) {
        const oneSegment = withoutOwnRoots(facts, levels);
        if (oneSegment === null) return [];
        routed.push(route(oneSegment).to);
      }
      routed.push(...spineTitles(facts, levels).map(index).filter(isPlain));
      if (levels.length === 0 && isSegment(previous) && /на (?:этом|том же) уровне/.test(facts)) routed.push(previous);
    }
    const found = distinct([...routed.filter((at) => at >= 0), ...namedSections(text)]);
    return found.some(isSegment) ? found.filter((at) => !DESCRIBED_BY_SEGMENT.includes(sections[at]!.t)) : found;
  }

  return { index, candidates };
}
