// no-i18n-file: section titles
/** What the sections of a report speak of: under which titles it was learned. */
import type { ReportTemplate, SectionHeading } from '../../base/records/report.ts';
import { low } from '../../base/wordEdges.ts';
import { distinct, sentencesOf } from '../language/forms.ts';
import templates from '../templates/templates.json';
import { titles } from './learned.ts';
import { type Subject, sharesOf } from './shares.ts';
import { DISCS, plainOfTemplate, SEGMENT, titleKey } from './titles.ts';
import { isPreposition } from './wordForms.ts';
import { plainWords } from './words.ts';

/** A section with its ready text, where the caller knows it. */
export interface KnownSection extends SectionHeading {
  x?: string;
  /** The doctor has taken the ready text out of the report. */
  off?: boolean;
}

/** The ready text of the whole report says the same. */
export const WHOLE_STUDY = -2;
/** Several sections suit it alike, or none tells of it: «киста» by itself. */
export const UNTOLD = -3;

/** The title that speaks of the study as a whole. */
const STUDY = 'Исследование';
/** The title that names the study: «МРТ коленного сустава». */
export const NAME = 'Область исследования';
/** What a report has no section for, as it was learned from reports that lacked one. */
const ELSEWHERE = '';
/** Whatever has no section of its own. */
export const OTHERS = 'Дополнительно';
/** What is to be done next, with or without «рекомендую»: «УЗИ почек», «контроль через год». */
const ADVICE = 'Рекомендации';
/** How the study was made. */
export const METHOD = 'Методика';
/** Why the study was made, and what was done before. */
export const HISTORY = 'Показания';
/** What has changed since the last study. */
export const COMPARISON = 'Сравнение';
/** The only section of a report without ready text. */
export const ALL = 'Описание';

const keyOf = (name: string): string => low(titleKey(name));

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
  const isOfAll = OF_ALL.test(low(text));
  return names.some((name) => holds(said, name) || (isOfAll && holds(said, name.slice(-1))));
}

/** «Остальные диски» tells of every segment. */
export const namesAllLevels = (text: string): boolean => OF_ALL.test(low(text)) && /диск|сегмент|уровн/i.test(text);

export interface ReportSubject extends Subject {
  to: number;
}

/** The titles of each ready template's sections, by all their names: «Мышцы» may be «Глазодвигательные мышцы». */
const STUDIES = (templates as ReportTemplate[]).map(({ sections }) => {
  const described = sections.filter(({ k }) => !k);
  return new Map(
    described.flatMap(({ t, aliases = [] }) => [...aliases, t].map((name) => [keyOf(name), titleKey(t)] as const)),
  );
});
const OF_STUDIES = distinct(STUDIES.flatMap((study) => [...study.values()]));
const TITLES = new Map(titles.map((title) => [low(title), title]));

/** Where a report has no section for the first, the second one tells of it. */
const INSTEAD = new Map([
  [SEGMENT, DISCS],
  [NAME, METHOD],
  [OTHERS, ALL],
]);

/** A report that has less in common with each study may be of any. */
const ALIKE = 0.12;

/** Which titles the sections have, and what else may be said of such a study. The ready template most like the report tells. */
function titlesOf(sections: readonly KnownSection[]) {
  const names = sections.map(({ t, k }) => (k === 'rec' ? keyOf(ADVICE) : k ? '-' : keyOf(t)));
  const studies = STUDIES.map((study) => {
    const known = names.map((name) => study.get(name));
    const all = distinct([...study.values()]);
    const lacking = all.filter((title) => !known.includes(title));
    return { study, lacking, likeness: (all.length - lacking.length) / (all.length + names.length) };
  }).sort((a, b) => b.likeness - a.likeness);
  const byName = [...studies.map(({ study }) => study), TITLES];
  const own = names.map((name) => byName.find((known) => known.has(name))?.get(name));
  const [{ study, lacking, likeness }] = studies as [(typeof studies)[number]];
  const isAlike = likeness >= ALIKE;
  return {
    own,
    lacking: isAlike ? (lacking.length ? [...lacking, ELSEWHERE] : []) : titles,
    /** What other studies describe, and this one mostly doesn't. */
    foreign: new Set(isAlike ? OF_STUDIES.filter((title) => ![...study.values()].includes(title)) : []),
  };
}

/** So probable a title has to be for a section with an unknown name. */
const PROBABLE = 0.1;
/** What stands in a section for all tells of no single one. */
const SINGLE = titles.flatMap((name, title) => (name === ALL ? [] : { title }));
const sharesOfSingle = sharesOf(SINGLE);

/** How probable each title is for the name of a section, or for a sentence of its ready text. */
function sharesFor({ t, aliases = [], x = '' }: KnownSection): ReadonlyMap<number, number> {
  const texts = [...t.split(' и '), ...aliases, ...sentencesOf(plainOfTemplate(x))];
  const shares = texts.map((text) => sharesOfSingle(plainWords(text)));
  return new Map(SINGLE.map(({ title }, i) => [title, Math.max(...shares.map((share) => share[i]!))]));
}

/** Which titles tell of each section of a report, and which section tells of its discs. */
export function subjectsOf(sections: readonly KnownSection[]) {
  const { own, lacking, foreign } = titlesOf(sections);
  const sectionOf = (title: string): number => own.indexOf(own.includes(title) ? title : (INSTEAD.get(title) ?? '-'));
  const unknown = sections.map((section, at) => (section.k || own[at] !== undefined ? undefined : sharesFor(section)));
  const subjects = titles.flatMap((name, title): ReportSubject[] => {
    if (name === STUDY) return [{ title, to: WHOLE_STUDY }];
    const to = sectionOf(name);
    if (to >= 0 || [OTHERS, NAME, ADVICE].includes(name)) return [{ title, to, isForeign: foreign.has(name) }];
    const shares = unknown.map((one) => one?.get(title) ?? 0);
    const most = Math.max(...shares);
    if (most > PROBABLE) return [{ title, to: shares.indexOf(most) }];
    return lacking.includes(name) ? [{ title, to: sectionOf(OTHERS) }] : [];
  });
  return { subjects, discs: sectionOf(DISCS) };
}
