// no-i18n-file: spoken Russian
/** Whether a draft may have changed the meaning. The model's own list of corrections is never trusted here. */
import type { DescriptionReview, SectionTexts } from '../../../base/records/drafts.ts';
import type { DraftSection } from '../../../base/records/report.ts';
import { low, wholeWord } from '../../../base/wordEdges.ts';
import type { Steps } from '../../../base/yielding.ts';
import { factText } from '../../language/factText.ts';
import {
  clausesOf,
  D_GLUE,
  dPlain,
  dSents,
  dWords,
  phraseSplit,
  REPORTING_VERB,
  wordStart,
} from '../../language/forms.ts';
import { asWritten } from '../../language/spelling.ts';
import { saysNormal } from '../../placing/normal.ts';
import { remarksOf } from '../../placing/remarks.ts';
import { deniesSame } from '../../placing/words.ts';
import { descriptionSource } from '../conclusion/dictated.ts';
import { headingReader, sectionRouter } from '../sectionRouter.ts';
import { isOfBothSides, sectionAgrees, writtenSections } from '../sections.ts';
import { factPhrases } from './factPhrases.ts';

const IN_SIDE = 'в (?:лев|прав)о[йм]';
const SELF_CORRECTION = wordStart(
  [
    `${IN_SIDE}[\\s,]+(?:нет|точнее|вернее)[\\s,]+(?=${IN_SIDE})`,
    '(?:слева|справа)[\\s,]+(?:нет|точнее|вернее)[\\s,]+(?=слева|справа)',
    '\\d+(?:[.,]\\d+)?\\s*(мм|см|мл)[\\s,]+(?:точнее|вернее)[\\s,]+(?=\\d+(?:[.,]\\d+)?\\s*\\1)',
  ].join('|'),
  'gi',
);
const OPENING_VERB = new RegExp(`^${REPORTING_VERB}\\s`);
const DICTATION_WORD = /^(?:точка|запятая|абзац|дальше|значит|смотрим|пишем|описание)$/;
const NEGATIVE = wholeWord('без|не|нет|отсутств[а-я]*|норм[а-я]*');
const SIDES = ['лев', 'прав'].map((side) =>
  wholeWord(`${side}(?:ый|ая|ое|ые|ого|ой|ому|ом|ую|ых|ыми?|осторонн[а-я]+)|с${side}а`),
);

const routeKey = (body: string): string => factText(body).trim().replace(OPENING_VERB, '');

/** The beginnings of the words that may name something. */
const termsOf = (text: string): string[] =>
  dWords(text)
    .filter((word) => word.length >= 4 && !D_GLUE.test(word) && !DICTATION_WORD.test(word))
    .map((word) => word.slice(0, 4));

function namesOtherSide(title: string, text: string): boolean {
  const [side, second] = SIDES.filter((pattern) => pattern.test(low(title)));
  const isOfOther = (line: string) =>
    !isOfBothSides(line) && SIDES.some((other) => other !== side && other.test(low(line)));
  return Boolean(side && !second && text.split('\n').some(isOfOther));
}

/** The doctor's own sentence is gone, or a kept negation speaks of a structure that is now described. */
function contradictsOldText({ x, own }: DraftSection, text: string): boolean {
  const [before, after] = [dSents(x), dSents(text)];
  if (own && before.some((sentence) => !after.includes(sentence))) return true;
  const changed = after.filter((sentence) => !before.includes(sentence));
  const described = new Set(dWords(changed.join(' ')).map((word) => word.slice(0, 4)));
  return before.some(
    (sentence) =>
      after.includes(sentence) && NEGATIVE.test(sentence) && termsOf(sentence).some((term) => described.has(term)),
  );
}

export function* descriptionReview(
  sections: DraftSection[],
  secs: SectionTexts,
  speechParts: string[],
): Steps<DescriptionReview> {
  const readHeading = headingReader(sections);
  const termsBySection = sections.map(({ k, x }, at) => new Set(k === 'concl' ? [] : termsOf(secs[at] ?? x)));
  const vocabulary = new Set(termsBySection.flatMap((terms) => [...terms]));
  const dictatedRoutes = new Map<string, { to: number; phrase: string }>();
  /** For each fact: how much more often it was said than written. */
  const balance = new Map<string, { count: number; phrase?: string }>();
  const review = new Set<string>();
  const routes: DescriptionReview['routes'] = [];
  let meaning = false;

  function count(fact: string, step: number, phrase?: string): void {
    const entry = balance.get(fact);
    balance.set(fact, { count: (entry?.count ?? 0) + step, phrase: phrase ?? entry?.phrase });
  }

  /** The section that the doctor named last. */
  let heading = -1;

  /** The written sentences, each of which may stand for one dictated phrase. */
  const written = writtenSections(sections, secs).flatMap(({ section, at, text }) =>
    section.k === 'concl' ? [] : dSents(text).map((sentence) => ({ at, sentence })),
  );
  function takeVerbatim(phrase: string): DraftSection | undefined {
    const same = written.filter(({ sentence }) => sentence === dPlain(phrase));
    const found = same.find(({ at }) => at === heading) ?? same[0];
    if (!found) return undefined;
    written.splice(written.indexOf(found), 1);
    return sections[found.at];
  }

  const names = sections.flatMap(({ t, aliases = [] }) => [t, ...aliases].map(dPlain));
  function withoutTitle(phrase: string): string {
    const words = phrase.split(/\s+/);
    const count = [4, 3, 2, 1].find((n) => words.length > n && names.includes(dPlain(words.slice(0, n).join(' '))));
    return words.slice(count ?? 0).join(' ');
  }

  function readDictated(phrase: string): void {
    const named = readHeading(`${phrase}:`);
    if (named.explicit) heading = named.to;
    if (named.explicit && !named.body) return;
    const { to, body: routed, explicit } = readHeading(phrase);
    // «Желчный пузырь: конкремент» and «селезёнка не увеличена» may have lost their names to the section's title.
    const unnamed = routed.includes(':') ? routed.replace(/^[^:]{2,60}:\s+/, '') : withoutTitle(routed);
    const whole = takeVerbatim(routed);
    const verbatim = whole ?? takeVerbatim(unnamed);
    const body = whole || !verbatim ? routed : unnamed;
    if (to >= 0 && body) {
      const key = routeKey(body);
      const earlier = dictatedRoutes.get(key)?.to ?? to;
      dictatedRoutes.set(key, { to: earlier === to ? to : -1, phrase });
    }
    // A correction that still stands in the text is pointed out by itself.
    const corrected = verbatim ? body : body.replace(SELF_CORRECTION, '');
    const title = verbatim?.t ?? (explicit ? sections[heading]!.t : '');
    const facts = factPhrases(corrected, title);
    for (const fact of facts) count(fact, 1, phrase);

    // A clause without a fact can only be looked for by its words.
    const clauses = clausesOf(corrected);
    const single = clauses.length === 1;
    const present = (single && termsBySection[to]) || vocabulary;
    for (const clause of clauses) {
      if (facts.length > 0 && (single || factPhrases(clause, title).length > 0)) continue;
      if (termsOf(clause).some((term) => !present.has(term))) review.add(phrase);
    }
  }

  function readWritten(section: DraftSection, from: number, text: string): void {
    const retained = new Set(dSents(section.x));
    for (const phrase of phraseSplit(text)) {
      if (retained.has(dPlain(phrase))) continue;
      const named = readHeading(phrase);
      const dictated = dictatedRoutes.get(routeKey(named.body));
      const { to } = dictated ?? (sectionAgrees(section.t, phrase) ? named : sectionRouter(sections)(phrase));
      if (to < 0 || to === from) continue;
      if (!routes.some((known) => known.from === from && known.to === to)) routes.push({ from, to });
      if (dictated) review.add(dictated.phrase);
    }

    // A number in braces is the template's example, never a measurement.
    const oldFacts = factPhrases(section.x.replace(/\{[^}]*\}/g, ''), section.t);
    for (const fact of factPhrases(text, section.t)) {
      const old = oldFacts.indexOf(fact);
      if (old >= 0) oldFacts.splice(old, 1);
      // The doctor may also have said what the template says.
      if (old < 0 || (balance.get(fact)?.count ?? 0) > 0) count(fact, -1);
    }
    meaning ||=
      (section.own && oldFacts.length > 0) || namesOtherSide(section.t, text) || contradictsOldText(section, text);
  }

  const isWritten = (phrase: string) => {
    const plain = dPlain(phrase);
    return written.some(({ sentence }) => sentence === plain);
  };
  /** «Кисты справа до 35 мм, слева до 18 мм», which was written as two sentences. */
  function asParted(phrase: string): string[] {
    for (const { index } of isWritten(phrase) ? [] : phrase.matchAll(/(?<=\s)\S/g)) {
      const rest = isWritten(phrase.slice(0, index)) ? asParted(phrase.slice(index)) : [];
      if (rest.length > 0 && rest.every(isWritten)) return [phrase.slice(0, index), ...rest];
    }
    return [phrase];
  }

  for (const part of speechParts) {
    const remarks = remarksOf(descriptionSource(part, sections));
    yield;
    const dictated = asWritten(remarks.join('\n'));
    yield;
    const phrases = phraseSplit(dictated)
      .flatMap(asParted)
      // Where nothing is written of it, the template's own text says the same.
      .filter(
        (phrase) =>
          !saysNormal(phrase) || isWritten(phrase) || written.some(({ sentence }) => deniesSame(phrase, sentence)),
      );
    for (const phrase of phrases) {
      yield;
      readDictated(phrase);
    }
  }
  const read = new Set<string>();
  /** «Выпот в обоих суставах до 2 мм» was said once and stands under each of them. */
  function readOnce(text: string): string {
    const isRepeated = (line: string) => read.has(line) && written.some(({ sentence }) => sentence === line);
    const lines = text.split('\n').filter((line) => !isRepeated(dPlain(line)));
    for (const line of lines) read.add(dPlain(line));
    return lines.join('\n');
  }
  for (const { section, at, text } of writtenSections(sections, secs)) {
    yield;
    if (section.k !== 'concl') readWritten(section, at, readOnce(text));
  }
  for (const { count, phrase } of balance.values()) {
    meaning ||= count !== 0;
    if (count > 0) review.add(phrase!);
  }
  return {
    meaning: meaning || review.size + routes.length > 0,
    review: [...review].slice(0, 24),
    routes: routes.slice(0, 8),
  };
}
