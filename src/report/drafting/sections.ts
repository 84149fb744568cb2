// no-i18n-file: section titles and spoken Russian
/** Which section of a template a fragment of dictation belongs to, by anatomy alone. */
import type { SectionTexts } from '../../base/records/drafts.ts';
import type { SectionHeading } from '../../base/records/report.ts';
import { low, wholeWord } from '../../base/wordEdges.ts';
import { factLevels, factText, oneLevel } from '../language/factText.ts';
import { distinct, dPlain, wordStart } from '../language/forms.ts';
import { segmentLevel, segmentSection } from '../language/segments.ts';

export const VERTEBRAL_BODIES = 'Тела позвонков и замыкательные пластинки';
export const POSTERIOR_ELEMENTS = 'Задние опорные структуры';
export const SACRUM = 'Крестцовый отдел';

/** History, comparison and method take only what is said under their names or in their set words. */
export const isNamedByHeading = (title: string): boolean => /^(?:методика|показания|сравнение|описание)$/i.test(title);

/** The section for what no other one describes. */
export const OTHERS = 'Дополнительно';

/** «Дополнительная доля» and «прочие отделы» are not about that section. */
export const isNameless = (title: string): boolean => isNamedByHeading(title) || title === OTHERS;

export const conclusionIndex = (sections: SectionHeading[]): number => sections.findIndex(({ k }) => k === 'concl');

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

export const isOfOneSide = (title: string): boolean => RIGHT_TITLE.test(low(title)) || LEFT_TITLE.test(low(title));

export const MENISCI = ['Медиальный мениск', 'Латеральный мениск'];

/** Whether a text keeps to the side and the segment that its section's title names. */
export function sectionAgrees(title: string, text: string): boolean {
  const isOfOther = (other: RegExp) => other.test(low(text)) && !isOfBothSides(text);
  if (RIGHT_TITLE.test(low(title)) && isOfOther(OF_LEFT)) return false;
  if (LEFT_TITLE.test(low(title)) && isOfOther(OF_RIGHT)) return false;
  const declared = segmentLevel(title);
  if (!declared) return true;
  return factLevels(factText(text)).every((level) => level === declared || declared.split('-').includes(level));
}

export interface Route {
  /** −1 when the fragment names no section, or more than one. */
  to: number;
  /** The text to file: the fragment without the title that it began with. */
  body: string;
  /** The fragment began with the section's title and a colon. */
  explicit: boolean;
}

export type SectionRouter = (fragment: string) => Route;

/** Levels and organs are named in a history too. */
const HISTORY = /анамнез|показани|сравнени|ранее|операци|оперирован|выполнен/;
const LIVER_SEGMENT = wholeWord('(?:сегмент[ае]|s[1-8])\\s+печени');
const VERTEBRAL_BODY = wordStart('тел[оаеу]\\s+(?:позвонк|[clst]\\d)|замыкательн[а-я]*\\s+пластин');

export function sectionRouter(sections: SectionHeading[]): SectionRouter {
  const titles = indexByName(sections.map(({ t, k }) => (k === 'concl' ? [] : [dPlain(t)])));
  const lookup = (title: string) => titles.get(dPlain(title)) ?? -1;

  function proposals(facts: string): number[] {
    const [level, ...others] = distinct(factLevels(facts));
    if (others.length > 0 || HISTORY.test(facts)) return [];
    const found: number[] = [];
    if (LIVER_SEGMENT.test(facts) && !/селезенк|почк|поджелудоч/.test(facts)) found.push(lookup('Печень'));
    if (level && oneLevel(level) && /диск(?!оген)|экструзи|протрузи|грыж/.test(facts))
      found.push(segmentSection(sections, level));
    if (/конус[а-я]*\s+спинного\s+мозга/.test(facts)) found.push(lookup('Конус и корешки конского хвоста'));
    if (/паравертебральн[а-я]*\s+(?:мышц|мягк)/.test(facts)) found.push(lookup('Паравертебральные мягкие ткани'));
    if (VERTEBRAL_BODY.test(facts)) found.push(lookup(VERTEBRAL_BODIES));
    if (/крестцов[а-я]*\s+канал/.test(facts))
      found.push(lookup(lookup('Крестцовый канал') < 0 ? SACRUM : 'Крестцовый канал'));
    if (/мр[-– ]?миелогра(?:мм|фи)/.test(facts)) found.push(lookup('МР-миелография'));
    if (!level && /дугоотростчат[а-я]*\s+сустав|желт[а-я]*\s+связк/.test(facts)) found.push(lookup(POSTERIOR_ELEMENTS));
    return found;
  }

  return (fragment) => {
    const colon = fragment.indexOf(':');
    const named = colon > 0 ? lookup(fragment.slice(0, colon)) : -1;
    if (named >= 0) return { to: named, body: fragment.slice(colon + 1).trim(), explicit: true };
    const found = proposals(factText(fragment));
    return { to: found.length === 1 ? found[0]! : -1, body: fragment, explicit: false };
  };
}
