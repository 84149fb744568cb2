// no-i18n-file: section titles
/** Reads a dictation for a report: which remarks it has, and in which of the report's sections each belongs. */

import { memoizeByText } from '../../base/memoizeByText.ts';
import type { ReportTemplate, SectionHeading } from '../../base/records/report.ts';
import { low } from '../../base/wordEdges.ts';
import { inOneGo, type Steps } from '../../base/yielding.ts';
import { sectionAgrees } from '../drafting/sections.ts';
import { factLevels, factText, oneLevel } from '../language/factText.ts';
import { capitalised } from '../language/finishSentence.ts';
import { distinct, sentencesOf } from '../language/forms.ts';
import { areOpposed } from '../language/opposites.ts';
import { isSegmentTitle, segmentLevel } from '../language/segments.ts';
import templates from '../templates/templates.json';
import { groupsOf, type Token, tokensOf } from './features.ts';
import { isFinding, isNoun, isSaidAbsent, titles } from './learned.ts';
import { saysNormal } from './normal.ts';
import { readPath, type SaidWord, type Subject, scoresOf } from './path.ts';
import { byLevels, saysMore, withSameFinding } from './sameFinding.ts';
import { joined, LINK_AT_END } from './sentence.ts';
import { plainOfTemplate, SEGMENT, titleKey } from './titles.ts';
import { isAdjective, isOblique, isPredicate } from './wordForms.ts';
import { wordsOf } from './words.ts';

/** A section with its ready text, where the caller knows it. */
export type KnownSection = SectionHeading & { x?: string };

/** The ready text of the whole report says the same. */
export const WHOLE_STUDY = -2;
/** Several sections suit it alike, or none tells of it: «киста» by itself. */
export const UNTOLD = -3;
/** The segment of the spine that the remark names. */
const OF_LEVEL = -4;

/** The title that speaks of the study as a whole. */
const STUDY = 'Исследование';
/** The title that names the study: «МРТ коленного сустава». */
export const NAME = 'Область исследования';
/** Whatever has no section of its own. */
const OTHERS = 'Дополнительно';
/** How the study was made. */
const METHOD = 'Методика';
/** The only section of a report without ready text. */
const ALL = 'Описание';
/** What a report has no section for. */
const ELSEWHERE = titles.indexOf('');

/** What was said in one breath. */
export interface Breath {
  text: string;
  /** It is one remark, or a part of one. */
  whole?: boolean;
  /** It is one remark and no part of another. */
  apart?: boolean;
}

export interface PlacedRemark {
  text: string;
  /** -1 for none that the report has, `WHOLE_STUDY` or `UNTOLD`. */
  to: number;
  /** The pair of vertebrae that was spoken of last. */
  segment: string;
  /** Other sections of which it tells as well: «печень и селезёнка увеличены». */
  also?: number[];
}

/** What was spoken of before. */
export interface Context {
  to: number;
  segment?: string;
  /** The doctor turned to it, and it holds what follows as far as that suits it. */
  chosen?: boolean;
}

const NOTHING: Context = { to: -1 };

export interface ReportReader {
  read(breaths: readonly Breath[], before?: Context): PlacedRemark[];
  /** The same, for a long dictation. */
  reading(breaths: readonly Breath[], before?: Context): Steps<PlacedRemark[]>;
  /** How probable each section is for a remark, the best first. */
  suits(remark: string, before?: Context): { to: number; share: number }[];
  /** The other sections of which a sentence tells as well. */
  alsoTellsOf(sentence: string): readonly number[];
  /** The section that takes what no other one describes; -1 for none. */
  others: number;
  /** For each section the pair of vertebrae that it describes. */
  segments: readonly string[];
}

const HOLDS = 3;
/** A remark of which no section is so probable is left to the doctor. */
const PROBABLE = 0.5;
/** So probable it has to be that a remark belongs into no section. */
const FOREIGN = 0.5;
const BEGINS_AFTER_STOP = 6;
/** One sentence for two is a smaller fault than half a remark under another organ. */
const IN_ONE_BREATH = -1;

const stemsOf = (title: string): string[] => (low(title).match(/[а-яa-z]{3,}/g) ?? []).map((word) => word.slice(0, 5));

/** «Мозг» is also in «мозга». */
const holds = (words: readonly string[], others: readonly string[]): boolean =>
  others.length > 0 && others.every((other) => words.some((word) => word.startsWith(other) || other.startsWith(word)));

/** A title that shares a word with a section's name may tell so much less of it than the best one does. */
const ALIKE = Math.log(3);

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
  const scores = scoresOf(
    words,
    alike.map((title) => ({ title })),
    -1,
  );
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

interface ReportSubject extends Subject {
  to: number;
}

function subjectsOf(sections: readonly KnownSection[], others: number): ReportSubject[] {
  const own = sections.flatMap((section, to): ReportSubject[] => {
    const { t, k, aliases = [] } = section;
    if (k || t === OTHERS) return [];
    if (segmentLevel(t)) return [{ title: titles.indexOf(SEGMENT), to: OF_LEVEL }];
    const known = titlesFor(section);
    if (known.length) return known.map((title) => ({ title, to }));
    const words = tokensOf([t, ...aliases].join(' ')).map(({ word }) => word);
    return [{ title: ELSEWHERE, to, own: new Set(words.flatMap(groupsOf)) }];
  });
  const names = new Set(sections.map(({ t }) => t));
  const isBuiltIn = (templates as ReportTemplate[]).some((template) =>
    template.sections.every(({ t }) => names.has(t)),
  );
  return [
    // The built-in templates have a place for whatever is said of their studies. First: where nothing tells, it is not the
    // section that nothing was learned of.
    ...(isBuiltIn && !names.has(ALL) ? [] : [{ title: ELSEWHERE, to: others }]),
    ...new Map(own.map((subject) => [`${subject.title} ${subject.to}`, subject])).values(),
    { title: titles.indexOf(OTHERS), to: others },
    { title: titles.indexOf(STUDY), to: WHOLE_STUDY },
    ...(names.has(NAME) ? [] : [{ title: titles.indexOf(NAME), to: sections.findIndex(({ t }) => t === METHOD) }]),
  ];
}

/** The one word in which the titles of counterparts differ: «Правый сустав» and «Левый сустав». */
function sidesApart(title: string, lastTitle: string): { next: string; last: string } | undefined {
  const [words, lastWords] = [wordsOf(title), wordsOf(lastTitle)];
  const [at, ...others] = words.flatMap((word, i) => (word === lastWords[i] ? [] : [i]));
  if (at === undefined || others.length > 0 || words.length < 2 || words.length !== lastWords.length) return undefined;
  const [next, last] = [words[at]!, lastWords[at]!];
  return areOpposed(next, last) ? { next, last } : undefined;
}

const pairsIn = (text: string): string[] => distinct(factLevels(factText(text)).filter(oneLevel));

/** «Неровные» names nothing, so it is said of what the doctor turned to. */
const saysOnlyHow = (text: string): boolean => wordsOf(text).every((word) => isAdjective(word) || isPredicate(word));

export function reportReader(sections: readonly KnownSection[]): ReportReader {
  const others = [OTHERS, ALL].map((name) => sections.findIndex(({ t }) => t === name)).find((at) => at >= 0) ?? -1;
  const segments = sections.map(({ t }) => segmentLevel(t));
  const subjects = subjectsOf(sections, others);

  const subjectOf = ({ to }: Context): number =>
    subjects.findIndex((subject) => subject.to === (segments[to] ? OF_LEVEL : to));
  // Where the report has no place for the rest, what was said may as well be of an organ that it lacks.
  const bonus = others < 0 ? HOLDS - 1 : HOLDS;
  const subjectsAfter = (before?: Context): ReportSubject[] => {
    const chosen = before?.chosen ? subjectOf(before) : -1;
    return subjects.map((subject, s) => (s === chosen ? { ...subject, bonus } : subject));
  };

  /**
   * After «Медиальный мениск» only a word such as «латеральный» turns to its counterpart, whatever is torn there more often.
   * Counterparts are described alike.
   */
  function turnsTo(at: number, last: number, text: string): boolean {
    const [next, before] = [sections[at]!, sections[last]];
    const sides = before && (next.x ?? '') === (before.x ?? '') && sidesApart(next.t, before.t);
    return !sides || wordsOf(text).some((word) => areOpposed(word, sides.last) && !areOpposed(word, sides.next));
  }

  /** Where a subject lies for this remark; undefined when it can't speak of that. */
  function sectionOf({ to }: ReportSubject, text: string, { segment, to: last }: Context): number | undefined {
    if (to !== OF_LEVEL)
      return to < 0 || (sectionAgrees(sections[to]!.t, text) && turnsTo(to, last, text)) ? to : undefined;
    const named = pairsIn(text);
    const at = named.length > 1 ? -1 : segments.indexOf(named[0] ?? (segment || '-'));
    return at >= 0 && sectionAgrees(sections[at]!.t, text) ? at : undefined;
  }

  function suits(remark: string, before?: Context) {
    const words = tokensIn(remark).map(({ word }) => word);
    const scores = scoresOf(words, subjectsAfter(before), before ? subjectOf(before) : -1);
    const most = Math.max(...scores);
    const shares = new Map<number, number>();
    subjects.forEach((subject, s) => {
      const to = sectionOf(subject, remark, before ?? NOTHING);
      if (to !== undefined) shares.set(to, (shares.get(to) ?? 0) + Math.exp(scores[s]! - most));
    });
    const all = [...shares.values()].reduce((sum, share) => sum + share, 0);
    return [...shares].map(([to, share]) => ({ to, share: share / all })).sort((a, b) => b.share - a.share);
  }

  /** «Гидронефроз» in a report on the womb. */
  const isForeign = (text: string): boolean => sharesOf(text, [...subjects, { title: ELSEWHERE }]).at(-1)! > FOREIGN;

  function placed(text: string, subject?: ReportSubject, before?: Context): PlacedRemark {
    const segment = pairsIn(text).at(-1) ?? before?.segment ?? '';
    const likely = suits(text, before);
    const [best] = likely;
    const suited = (subject && sectionOf(subject, text, { to: -1, ...before, segment })) ?? best?.to ?? others;
    // «Норма» is said of what the doctor turned to.
    const read = suited === WHOLE_STUDY && before?.chosen && !OF_REST.test(text) ? before.to : suited;
    const isProbable = (to: number) => likely.some((one) => one.to === to && one.share >= PROBABLE);
    // Where nothing was found, any section that says so will do.
    const isTold = read === before?.to || saysNormal(text) || isProbable(read);
    const to = isTold ? read : best && isProbable(best.to) ? best.to : isForeign(text) ? others : UNTOLD;
    if (to === -1 && before?.chosen && saysOnlyHow(text)) return { text, to: before.to, segment };
    if (to === -1 && isOfAnyOrgan(text)) return { text, to: UNTOLD, segment };
    return { text, to, segment: segments[to] || segment };
  }

  function* reading(breaths: readonly Breath[], before?: Context): Steps<PlacedRemark[]> {
    const words = breaths.flatMap(({ text, whole, apart }, breath) =>
      tokensIn(text).map((token, i) => ({ ...token, breath, isFirst: i === 0, whole, apart })),
    );
    const plain = words.map(({ word }) => word);
    const said = words.map(({ word, isFirst, breath, whole, apart }, i): SaidWord => {
      const last = isFirst ? (breaths[breath - 1]?.text ?? '') : '';
      const isStopped = /[.!?;]\s*$/.test(last);
      return {
        word,
        paused: isFirst,
        ...(!isFirst && { bonus: IN_ONE_BREATH }),
        ...(((whole && !isFirst) || isSecondWith(plain, i)) && { begins: false }),
        // A heading, and not the beginning of a sentence.
        ...(isStopped && (isTitle(last.replace(/[.!?;\s]+$/, '')) ? { begins: true } : { bonus: BEGINS_AFTER_STOP })),
        ...(apart && { begins: isFirst }),
      };
    });
    const path = yield* readPath(said, subjectsAfter(before), before ? subjectOf(before) : -1);
    const heard = words.map((word, i) => ({ ...word, cut: path[i]!.cut }));
    const starts = path.flatMap(({ begins }, i) => (begins || i === 0 ? [i] : []));
    /** «Печень и» · «селезёнка увеличены» is one remark, and for each the subjects beside its first. */
    const shared = new Map<number, number[]>();
    for (let n = starts.length - 1; n > 0; n--) {
      const [first, next] = [starts[n - 1]!, starts[n]!];
      if (said[next]!.paused || !onlyNames(words.slice(first, next).map(({ word }) => word))) continue;
      shared.set(first, [path[next]!.subject, ...(shared.get(next) ?? [])]);
      starts.splice(n, 1);
    }
    const followsComma = (at: number) =>
      at > 0 && !words[at]!.isFirst && breaths[words[at]!.breath]!.text.slice(words[at - 1]!.end).startsWith(',');
    const remarks: PlacedRemark[] = [];
    let context = before && { ...before, segment: before.segment || segments[before.to] };
    for (const [n, start] of starts.entries()) {
      yield;
      for (const text of textsOf(breaths, heard, start, starts[n + 1] ?? words.length)) {
        const parts = byLevels(text);
        const subject = parts.length > 1 ? undefined : subjects[path[start]!.subject];
        for (const part of parts) {
          const last = remarks.at(-1);
          const remark = placed(withSameFinding(last?.text ?? '', part), subject, context);
          const also = shared
            .get(start)
            ?.flatMap((other) => sectionOf(subjects[other]!, part, context ?? NOTHING) ?? []);
          if (also) {
            remark.to = (subject && sectionOf(subject, part, context ?? NOTHING)) ?? remark.to;
            remark.also = also;
          }
          if (remark.to >= 0) context = remark;
          // «Воротная вена расширена, тромб в просвете» is one sentence.
          if (last?.to === remark.to && followsComma(start)) last.text += `, ${remark.text}`;
          else remarks.push(remark);
        }
      }
    }
    return remarks;
  }
  const read = (breaths: readonly Breath[], before?: Context) => inOneGo(reading(breaths, before));
  const alsoTellsOf = memoizeByText((sentence) => read([{ text: sentence }]).flatMap(({ also = [] }) => also));
  return { read, reading, suits, alsoTellsOf, others, segments };
}

/** How probable each of some subjects is for a text by itself. */
function sharesOf(text: string, subjects: readonly Subject[]): number[] {
  const words = tokensIn(text).map(({ word }) => word);
  const scores = scoresOf(words, subjects, -1);
  const most = Math.max(...scores);
  const all = scores.reduce((sum, score) => sum + Math.exp(score - most), 0);
  return scores.map((score) => Math.exp(score - most) / all);
}

const ANY = titles.flatMap((_, title) => (title === ELSEWHERE ? [] : [{ title }]));
/** «Киста», but not «холецистит» */
const isOfAnyOrgan = (text: string): boolean => Math.max(...sharesOf(text, ANY)) < FOREIGN;

let latest: { key: string; reader: ReportReader } | undefined;

/** The reader of a report, made anew only for other sections. */
export function readerOf(sections: readonly KnownSection[]): ReportReader {
  const key = JSON.stringify(sections.map(({ t, k, aliases, x }) => [t, k, aliases, x]));
  if (latest?.key !== key) latest = { key, reader: reportReader(sections) };
  return latest.reader;
}

/** The remarks of a dictation, each whole, wherever the doctor drew breath. */
export function* remarksIn(text: string, sections: readonly KnownSection[]): Steps<string[]> {
  const remarks = yield* readerOf(sections).reading(sentencesOf(text).map((breath) => ({ text: breath })));
  return remarks.map((remark) => remark.text);
}

export const remarksOf = (text: string, sections: readonly KnownSection[]): string[] =>
  inOneGo(remarksIn(text, sections));

interface Word {
  start: number;
  end: number;
  breath: number;
  /** How much the words around it tell that a remark begins there. */
  cut: number;
}

/** «Киста 4 см» · «содержит перегородки» could nearly be two remarks, «киста» · «4 см» could not. */
const NEARLY_CUT = -6.2;
const isLoose = (cut: number, piece: string): boolean => cut > NEARLY_CUT && piece !== 'нет';
/** Where something was found and something else is normal, it takes less. */
const APART = -5.4;

/** «Грыжа с компрессией корешка и стенозом» */
const isSecondWith = (words: readonly string[], at: number): boolean =>
  words[at - 1] === 'и' &&
  /(?:[оеё]м|[ая]ми|ью|[ео]й)$/.test(words[at]!) &&
  !isNoun(words[at]!) &&
  words.lastIndexOf('с', at) >= 0;

/** «Печень, селезёнка», or «свободной жидкости» before «и увеличенных узлов нет»: what of them comes later. */
const onlyNames = (words: readonly string[]): boolean =>
  words.every(
    (word) =>
      word === 'и' || isAdjective(word) || isOblique(word) || (isNoun(word) && !isFinding(word)) || isSaidAbsent(word),
  );

const knownTitles = new Set(titles.map(low));
const isTitle = (text: string): boolean => isSegmentTitle(text) || knownTitles.has(low(text));

/** Signs that no word was learned of are said all the same. */
const tokensIn = (text: string): Token[] => {
  const tokens = tokensOf(text);
  return tokens.length ? tokens : [{ word: '', start: 0, end: text.length }];
};

/** «В остальном без особенностей» speaks of what was not described. */
const OF_REST = /^(?:в )?(?:остальн|проч|вс[её] (?!сегмент|отдел)|(?:больше|другого) ничего)/i;

const LEVEL_FIRST = /^(?:(?:на|в) )?(?:уровне |сегменте )?(?:Th|[CLST])\d\d?-(?:Th|[CLST])\d\d?/i;

/** «Отёк в теле Th12» · «грыж нет», and «протрузия L4-L5» · «L5-S1 без грыж» */
const isApart = (text: string, next: string, cut: number): boolean =>
  (cut > APART && saysNormal(text) !== saysNormal(next)) ||
  (pairsIn(text).length > 0 && pairsIn(next).some((pair) => !pairsIn(text).includes(pair))) ||
  // «Отверстие сужено» · «на L5-S1 протрузия», but «протрузия» · «на L5-S1»
  (LEVEL_FIRST.test(next) && [text, next.replace(LEVEL_FIRST, '')].every((one) => saysMore(wordsOf(one))));

/** What was said from one word to another, with all that stands between them: as a rule one sentence. */
function textsOf(breaths: readonly Breath[], words: readonly Word[], from: number, to: number): string[] {
  const texts: string[] = [];
  for (let i = from; i < to; ) {
    const { breath, cut } = words[i]!;
    const last = words.findLastIndex((word, at) => at < to && word.breath === breath);
    const start = words[i - 1]?.breath === breath ? words[i]!.start : 0;
    const next = words[last + 1];
    const isCutOff = next?.breath === breath;
    const said = breaths[breath]!.text.slice(start, isCutOff ? next.start : undefined).trim();
    const piece = isCutOff ? said.replace(LINK_AT_END, '') : said;
    const text = texts.at(-1);
    if (text === undefined || isApart(text, piece, cut)) texts.push(piece);
    else texts[texts.length - 1] = joined(text, isTitle(text) ? ': ' : isLoose(cut, piece) ? ', ' : ' ', piece);
    i = last + 1;
  }
  return texts;
}
