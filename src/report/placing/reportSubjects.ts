// no-i18n-file: section titles
/** What the sections of a report speak of: under which titles it was learned. */
import type { ReportTemplate, SectionHeading } from '../../base/records/report.ts';
import { low } from '../../base/wordEdges.ts';
import { capitalised } from '../language/finishSentence.ts';
import { distinct } from '../language/forms.ts';
import { segmentLevel } from '../language/segments.ts';
import templates from '../templates/templates.json';
import { groupsOf, tokensOf } from './features.ts';
import { titles } from './learned.ts';
import { pathReader, type Subject } from './path.ts';
import { plainOfTemplate, SEGMENT, titleKey } from './titles.ts';
import { isPreposition } from './wordForms.ts';

/** A section with its ready text, where the caller knows it. */
export type KnownSection = SectionHeading & { x?: string };

/** The ready text of the whole report says the same. */
export const WHOLE_STUDY = -2;
/** Several sections suit it alike, or none tells of it: «киста» by itself. */
export const UNTOLD = -3;
/** The segment of the spine that the remark names. */
export const OF_LEVEL = -4;

/** The title that speaks of the study as a whole. */
const STUDY = 'Исследование';
/** The title that names the study: «МРТ коленного сустава». */
export const NAME = 'Область исследования';
/** Whatever has no section of its own. */
export const OTHERS = 'Дополнительно';
/** How the study was made. */
export const METHOD = 'Методика';
/** The only section of a report without ready text. */
export const ALL = 'Описание';
/** Where the segments of a spine have no sections of their own, this tells of them. */
export const DISCS = 'Межпозвонковые диски';
/** What a report has no section for. */
const ELSEWHERE = titles.indexOf('');

/** «Над» would also be in «надпочечники». */
const stemsOf = (title: string): string[] =>
  (low(title).match(/[а-яa-z]{3,}/g) ?? []).flatMap((word) => (isPreposition(word) ? [] : word.slice(0, 5)));

/** «Мозг» is also in «мозга». */
const holds = (words: readonly string[], others: readonly string[]): boolean =>
  others.length > 0 && others.every((other) => words.some((word) => word.startsWith(other) || other.startsWith(word)));

/** «Обоих менисков», «остальные диски», «вышележащие сегменты»: of more than one section. */
const OF_ALL = /(?<![а-я])(?:об(?:а|е|оих|еих|оими|еими)(?![а-я])|остальн|(?:выше|ниже)лежащ|всех )/;

/** «Киста в печени и правой почке» names «Печень» and «Почки», «оба мениска» those of both sides. */
export function isNamedIn({ t, aliases = [] }: SectionHeading, text: string): boolean {
  const said = stemsOf(text);
  const names = [t, ...aliases].flatMap((name) => name.split(/ и |, /)).map(stemsOf);
  return names.some((name) => holds(said, name) || (OF_ALL.test(low(text)) && holds(said, name.slice(-1))));
}

/** «Связки» is in «Коллатеральные связки». */
export const isPartOfName = (sections: readonly SectionHeading[], word: string): boolean =>
  sections.some(({ t, aliases = [] }) => [t, ...aliases].some((name) => holds(stemsOf(name), stemsOf(word))));

/** «Остальные диски» tells of every segment. */
export const namesAllLevels = (text: string): boolean => OF_ALL.test(low(text)) && /диск|сегмент|уровн/i.test(text);

/** A title that shares a word with a section's name may tell so much less of it than the best one does. */
const ALIKE = 3;

/** «Лимфоузлы» are another name of «Лимфатические узлы». */
const isAlso = (name: string): string | undefined =>
  (templates as ReportTemplate[])
    .flatMap((template) => template.sections)
    .find(({ aliases }) => aliases?.some((alias) => low(alias) === low(name)))?.t;

/** What was learned under the titles that a name holds, or that hold the name. */
function titlesNamed(name: string): number[] {
  const known = titles.indexOf(titleKey(capitalised(name)));
  const other = known >= 0 ? known : titles.indexOf(isAlso(name) ?? name);
  if (other >= 0) return [other];
  const stems = stemsOf(name);
  const alike = titles.flatMap((title, at) =>
    holds(stems, stemsOf(title)) || holds(stemsOf(title), stems) ? [at] : [],
  );
  // «Позвонки» isn't «Позвоночный канал», and «Мозг» no «Костный мозг».
  const words = tokensOf(name).map(({ word }) => word);
  const scores = pathReader(alike.map((title) => ({ title }))).shares(words);
  return alike.filter((_, i) => scores[i]! > Math.max(...scores) - ALIKE);
}

/** What was learned of a section: under its own title, else under those of all that its names and its ready text name. */
function titlesFor({ t, aliases = [], x = '' }: KnownSection): number[] {
  const own = titles.indexOf(titleKey(t));
  if (own >= 0) return [own];
  const named = [t, ...aliases].flatMap((name) => name.split(/\s+и\s+|\s*[,/]\s*/)).flatMap(titlesNamed);
  const described = stemsOf(plainOfTemplate(x));
  return distinct([...named, ...titles.flatMap((title, at) => (holds(described, stemsOf(title)) ? [at] : []))]);
}

export interface ReportSubject extends Subject {
  to: number;
}

const OF_ITS_LEVEL: ReportSubject = { title: titles.indexOf(SEGMENT), to: OF_LEVEL };

/** `others`: the section of whatever has none of its own. */
export function subjectsOf(sections: readonly KnownSection[], others: number): ReportSubject[] {
  const hasSegments = sections.some(({ t }) => segmentLevel(t));
  const own = sections.flatMap((section, to): ReportSubject[] => {
    const { t, k, aliases = [] } = section;
    if (k || t === OTHERS) return [];
    if (segmentLevel(t)) return [OF_ITS_LEVEL];
    const known = [...titlesFor(section), ...(t === DISCS && !hasSegments ? [OF_ITS_LEVEL.title] : [])];
    if (known.length) return known.map((title) => ({ title, to }));
    const words = tokensOf([t, ...aliases].join(' ')).map(({ word }) => word);
    return [{ title: ELSEWHERE, to, own: new Set(words.flatMap(groupsOf)) }];
  });
  const names = new Set(sections.map(({ t }) => t));
  const isBuiltIn = (templates as ReportTemplate[]).some((template) =>
    template.sections.every(({ t }) => names.has(t)),
  );
  // What belongs under any other title has no section here.
  const isLacking = (title: string, at: number) =>
    !own.some((subject) => subject.title === at) && !(title === DISCS && hasSegments);
  const elsewhere = titles.flatMap((title, at) =>
    isLacking(title, at) ? [{ title: at, to: others, isLacking: true }] : [],
  );
  return [
    // The built-in templates have a place for whatever is said of their studies. First: where nothing tells, it is not the
    // section that nothing was learned of.
    ...(isBuiltIn && !names.has(ALL) ? [] : elsewhere),
    ...new Map(own.map((subject) => [`${subject.title} ${subject.to}`, subject])).values(),
    { title: titles.indexOf(OTHERS), to: others },
    { title: titles.indexOf(STUDY), to: WHOLE_STUDY },
    ...(names.has(NAME) ? [] : [{ title: titles.indexOf(NAME), to: sections.findIndex(({ t }) => t === METHOD) }]),
  ];
}
