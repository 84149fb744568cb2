// no-i18n-file: section titles
/** What the sections of a report speak of: under which titles it was learned. */
import type { ReportTemplate, SectionHeading } from '../../base/records/report.ts';
import { low } from '../../base/wordEdges.ts';
import { sentencesOf } from '../language/forms.ts';
import { segmentLevel } from '../language/segments.ts';
import templates from '../templates/templates.json';
import { tokensOf } from './features.ts';
import { titles } from './learned.ts';
import { type Subject, sharesOf } from './shares.ts';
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

/** «Остальные диски» tells of every segment. */
export const namesAllLevels = (text: string): boolean => OF_ALL.test(low(text)) && /диск|сегмент|уровн/i.test(text);

export interface ReportSubject extends Subject {
  to: number;
}

/** «Лимфоузлы» are another name of «Лимфатические узлы». */
const ALSO = new Map(
  (templates as ReportTemplate[])
    .flatMap(({ sections }) => sections)
    .flatMap(({ t, aliases = [] }) => aliases.map((alias) => [low(alias), t])),
);
const knownTitle = (t: string): string | undefined =>
  [titleKey(t), ALSO.get(low(t))].find((title) => title && titles.includes(title));

const sharesOfTitles = sharesOf(titles.map((_, title) => ({ title })));

/** Beside the title that suits a name best, others may do so much less. */
const ALIKE = 0.1;
/** What comes so near to a section has no place elsewhere. */
const NEAR = -0.01;

/**
 * How well each title that no section has suits this one: above 1 where it holds the section's name, below 0 where it only comes
 * near. The words and the ready text tell of a section with an unknown name.
 */
function suitedBy({ t, k, aliases = [], x = '' }: KnownSection): readonly number[] {
  if (k || t === OTHERS) return [];
  const isKnown = knownTitle(t) !== undefined;
  const texts = isKnown ? [t] : [t, ...aliases, ...sentencesOf(plainOfTemplate(x))];
  const shares = texts.map((text) => sharesOfTitles(tokensOf(text).map(({ word }) => word)));
  const least = shares.map((share) => ALIKE * Math.max(...share));
  return titles.map((title, at) => {
    const most = Math.max(...shares.map((share) => share[at]!));
    const isAlike = shares.some((share, i) => share[at]! > least[i]!);
    if (isAlike && isNamedIn({ t }, title)) return 1 + most;
    return isKnown ? -most : isAlike ? most : 0;
  });
}

/** `others`: the section of whatever has none of its own. */
export function subjectsOf(sections: readonly KnownSection[], others: number): ReportSubject[] {
  const names = new Set(sections.map(({ t }) => t));
  // These have a place for whatever is said of their studies.
  const hasAll =
    !names.has(ALL) &&
    (templates as ReportTemplate[]).some((template) => template.sections.every(({ t }) => names.has(t)));
  const own = sections.map(({ t, k }) => (k || t === OTHERS ? undefined : knownTitle(t)));
  const suits = hasAll ? [] : sections.map(suitedBy);
  const subjects = titles.flatMap((name, title): ReportSubject[] => {
    if (name === SEGMENT && sections.some(({ t }) => segmentLevel(t))) return [{ title, to: OF_LEVEL }];
    // Where the segments have no sections, that of the discs tells of them.
    const to = own.indexOf(name === SEGMENT ? DISCS : name);
    if (to >= 0) return [{ title, to }];
    const shares = suits.map((suited) => suited[title] ?? 0);
    const most = Math.max(...shares);
    if (most > 0) return [{ title, to: shares.indexOf(most) }];
    return hasAll || Math.min(...shares) < NEAR ? [] : [{ title, to: others }];
  });
  return [
    ...subjects,
    { title: titles.indexOf(OTHERS), to: others },
    { title: titles.indexOf(STUDY), to: WHOLE_STUDY },
    ...(names.has(NAME) ? [] : [{ title: titles.indexOf(NAME), to: sections.findIndex(({ t }) => t === METHOD) }]),
  ];
}
