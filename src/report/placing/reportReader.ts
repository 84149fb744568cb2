// no-i18n-file: section titles
/** Reads a dictation for a report: which remarks it has, and in which of the report's sections each belongs. */

import { memoizeByText } from '../../base/memoizeByText.ts';
import { low } from '../../base/wordEdges.ts';
import { inOneGo, type Steps } from '../../base/yielding.ts';
import { sectionAgrees } from '../drafting/sections.ts';
import { sentencesOf } from '../language/forms.ts';
import { areOpposed } from '../language/opposites.ts';
import { segmentLevel } from '../language/segments.ts';
import { titles } from './learned.ts';
import { saysNormal } from './normal.ts';
import { readWhole, type Subject, scoresOf } from './path.ts';
import {
  ALL,
  ELSEWHERE,
  type KnownSection,
  OF_ITS_LEVEL,
  OF_LEVEL,
  OTHERS,
  type ReportSubject,
  subjectsOf,
  UNTOLD,
  WHOLE_STUDY,
} from './reportSubjects.ts';
import { byLevels, ofEachLevel } from './sameFinding.ts';
import { onlyNames, refersToLast, withFindingOf, withSameStatement, withSubjectOf } from './sharedStatement.ts';
import { type Breath, pairsIn, saysFinding, statementsIn, tokensIn, wordsSaid } from './statements.ts';
import { onlySaysWhere } from './whereabouts.ts';
import { isAdjective, isPredicate, OF_PLACE } from './wordForms.ts';
import { wordsOf } from './words.ts';

export interface PlacedRemark {
  text: string;
  /** -1 for none that the report has, `WHOLE_STUDY` or `UNTOLD`. */
  to: number;
  /** The pair of vertebrae that was spoken of last. */
  segment: string;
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
  /** Where a remark stands. */
  sectionsOf(remark: PlacedRemark): readonly number[];
  /** The sections of which a sentence tells that stands in one. */
  toldOf(sentence: string, at: number): readonly number[];
  /** The section that takes what no other one describes; -1 for none. */
  others: number;
  /** For each section the pair of vertebrae that it describes. */
  segments: readonly string[];
}

const HOLDS = 3;
/** A remark of which no section is so probable is left to the doctor; the second where the report may lack its organ. */
const [PROBABLE, CLEARLY] = [0.4, 0.6];
/** So probable it has to be that a remark belongs into no section. */
const FOREIGN = 0.5;

const sideOf = (word: string): string | undefined => /^с?(прав(?!ил)|лев)/.exec(word)?.[1];

/** «Медиальный» and «латеральный», «правый» and «слева» */
const areCounterparts = (word: string, other: string): boolean =>
  areOpposed(word, other) || ['прав лев', 'лев прав'].includes(`${sideOf(word)} ${sideOf(other)}`);

/** The one word in which the titles of counterparts differ: «Правый сустав» and «Левый сустав». */
function sidesApart(title: string, lastTitle: string): { next: string; last: string } | undefined {
  const [words, lastWords] = [wordsOf(title), wordsOf(lastTitle)];
  const [at, ...others] = words.flatMap((word, i) => (word === lastWords[i] ? [] : [i]));
  if (at === undefined || others.length > 0 || words.length < 2 || words.length !== lastWords.length) return undefined;
  const [next, last] = [words[at]!, lastWords[at]!];
  return areCounterparts(next, last) ? { next, last } : undefined;
}

/** «Мениски целы», «в обоих менисках», «оба мениска»: the noun without its ending. */
const OF_BOTH = /^(?:в )?(?:об(?:а|е|оих|еих) )?([а-я]{3,}?)(?:[ыи]|[ая]х|(?<=^оба .*)а)(?= |$)/;

/** «Неровные» names nothing, so it is said of what the doctor turned to. */
const saysOnlyHow = (text: string): boolean => wordsOf(text).every((word) => isAdjective(word) || isPredicate(word));

/** «Передняя связка разорвана» · «задняя цела» */
const isOther = (text: string, next: string): boolean =>
  saysNormal(next) && !saysNormal(text) && wordsOf(next).some(isPredicate);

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
    return (
      !sides || wordsOf(text).some((word) => areCounterparts(word, sides.last) && !areCounterparts(word, sides.next))
    );
  }

  /** Where a subject lies for this remark; undefined when it can't speak of that. */
  function sectionOf({ to }: ReportSubject, text: string, { segment, to: last }: Context): number | undefined {
    if (to < 0 && to !== OF_LEVEL) return to;
    if (to >= 0) {
      const meant = turnsTo(to, last, text) ? to : last;
      return sectionAgrees(sections[meant]!.t, text) ? meant : undefined;
    }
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

  /** «Протрузия L4-L5», but not «диск L4-L5 темнее» */
  const isOfLevel = (text: string): boolean => segments[suits(text)[0]?.to ?? -1] === pairsIn(text)[0];

  /** «Прорастает в левый кавернозный синус» names «Кавернозные синусы». */
  const names = (text: string, at: number): boolean =>
    wordsOf(sections[at]!.t).some((name) => wordsOf(text).some((word) => word.slice(0, 5) === name.slice(0, 5)));

  /** «Медиальный мениск дегенерация, латеральный разрыв»: each clause that names a section of its own. */
  function ofEachClause(text: string): string[] {
    const clauses = text.split(/, (?!\d)/);
    const named = clauses.map((clause) => suits(clause)[0]?.to ?? -1);
    const areNamed = named.every((to, i) => to >= 0 && !segments[to] && names(clauses[i]!, to));
    return areNamed && new Set(named).size === clauses.length ? clauses : [text];
  }

  /** «Кисты печени и почек»: each with its organ, where these have sections of their own. */
  function ofEachPlace(text: string): string[] {
    const [, first = '', second = ''] = /^(.+?) и ([а-яё ]+)$/i.exec(text) ?? [];
    const other = withFindingOf(first, second);
    if (!first || other === second) return [text];
    const [one, two] = [suits(first)[0]!, suits(other)[0]!];
    return one.to !== two.to && Math.min(one.to, two.to) >= 0 && Math.min(one.share, two.share) > CLEARLY
      ? [first, other]
      : [text];
  }

  /** The sections of both menisci for «мениски целы», and else the one that a remark belongs to. */
  function sectionsOf({ text, to }: PlacedRemark): number[] {
    const title = sections[to]?.t ?? '';
    const [, noun = ''] = OF_BOTH.exec(low(text)) ?? [];
    const isOfBoth = noun !== '' && wordsOf(title).at(-1)?.startsWith(noun);
    const other = isOfBoth ? sections.findIndex(({ t }) => sidesApart(t, title)) : -1;
    return other < 0 ? [to] : [to, other].sort((a, b) => a - b);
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
    const least = others < 0 ? CLEARLY : PROBABLE;
    const isProbable = (to: number) => likely.some((one) => one.to === to && one.share >= least);
    // Where nothing was found, any section that says so will do.
    const isTold = (read === before?.to && !isProbable(-1)) || saysNormal(text) || isProbable(read);
    const to = isTold ? read : best && isProbable(best.to) ? best.to : isForeign(text) ? others : UNTOLD;
    if (to === -1 && before?.chosen && saysOnlyHow(text)) return { text, to: before.to, segment };
    if (to === -1 && isOfAnyOrgan(text)) return { text, to: UNTOLD, segment };
    // «Мениски целы» stands first under the first one.
    const [first = to] = to < 0 ? [] : sectionsOf({ text, to, segment });
    return { text, to: first, segment: segments[to] || segment };
  }

  // Said alike, «с2» is a vertebra of the neck or of the sacrum.
  const isOfSacrum = sections.some(({ t }) => SACRUM.test(t)) && !segments.some((segment) => segment.startsWith('c'));
  const ofThisSpine = (breath: Breath): Breath =>
    isOfSacrum ? { ...breath, text: breath.text.replace(/(?<![a-z])C(?=[1-5](?!\d))/gi, 'S') } : breath;

  function* reading(spoken: readonly Breath[], before?: Context): Steps<PlacedRemark[]> {
    const breaths = spoken.map(ofThisSpine);
    const said = wordsSaid(breaths);
    const isPart = (start: number, end: number) => {
      const words = said.slice(start, end).map(({ word }) => word);
      const next = said[end];
      if (next && !next.paused) return false;
      if (next && (next.word === 'все' || isPredicate(next.word)) && onlyNames(words.join(' '))) return true;
      // «Киста в печени» · «в почках»: what is there comes next.
      const last = said.findLastIndex(({ paused }, i) => i < start && paused);
      const hasPlace = !next && said.slice(Math.max(last, 0), start).some(({ word }) => OF_PLACE.test(word));
      return !hasPlace && onlySaysWhere(words);
    };
    const path = yield* readWhole(said, subjectsAfter(before), before ? subjectOf(before) : -1, isPart);
    const remarks: PlacedRemark[] = [];
    let context = before && { ...before, segment: before.segment || segments[before.to] };
    const sectionAt = (word: number) => subjects[path[word]!.subject]!.to;
    for (const { text, at, followsComma } of yield* statementsIn(breaths, said, path, sectionAt)) {
      yield;
      const parts = byLevels(text)
        .flatMap((part) => ofEachLevel(part, isOfLevel))
        .flatMap(ofEachPlace)
        .flatMap(ofEachClause);
      const subject =
        parts.length === 1 ? subjects[path[at]!.subject] : parts.every(isOfLevel) ? OF_ITS_LEVEL : undefined;
      for (const part of parts) {
        const last = remarks.at(-1);
        const isLinked = said[at - 1]?.word === 'и' && !said[at]!.paused;
        const whole = isLinked && last ? withFindingOf(last.text, part) : withSameStatement(last?.text ?? '', part);
        const remark = placed(whole, subject, context);
        const finding = remarks.findLast(({ text: one }) => saysFinding(one))?.text ?? '';
        const named = withSubjectOf(finding, remark.text);
        // «Содержит перегородки»
        const tellsOfLast = named !== remark.text;
        if (last && last.to >= 0 && remark.to >= 0 && last.to !== remark.to) {
          if (tellsOfLast ? !names(remark.text, remark.to) : refersToLast(remark.text) && saysNormal(remark.text))
            remark.to = last.to;
          else remark.text = named;
        }
        if (remark.to >= 0) context = remark;
        // «Воротная вена расширена, тромб в просвете» is one sentence.
        const goesOn = followsComma || tellsOfLast || (saysOnlyHow(part) && !(last && isOther(last.text, part)));
        if (last?.to === remark.to && goesOn) last.text += `, ${remark.text}`;
        else remarks.push(remark);
      }
    }
    return remarks;
  }
  const read = (breaths: readonly Breath[], before?: Context) => inOneGo(reading(breaths, before));
  const toldOf = sections.map((_, at) =>
    memoizeByText((text) => read([{ text }], { to: at, chosen: true }).map(({ to }) => to)),
  );
  return {
    read,
    reading,
    suits,
    sectionsOf,
    toldOf: (sentence, at) => toldOf[at]!(sentence),
    others,
    segments,
  };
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

const SACRUM = /^крестцов/i;

/** «В остальном без особенностей» speaks of what was not described. */
const OF_REST = /^(?:в )?(?:остальн|проч|вс[её] (?!сегмент|отдел)|(?:больше|другого) ничего)/i;
