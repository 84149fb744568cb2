/**
 * Holds the model's sections to what the doctor said. A sentence with a changed value gives way to the doctor's
 * words and is only offered; a value from nowhere goes; and a dictated sentence that is missing is listed.
 */
import type { Correction, DraftDoubt, SectionTexts, StdWording } from '../../../base/records/drafts.ts';
import type { DraftSection } from '../../../base/records/report.ts';
import { escapePattern } from '../../../base/wordEdges.ts';
import { isReversed } from '../../language/corrections.ts';
import {
  asSentence,
  clausesOf,
  D_GLUE,
  distinct,
  dPlain,
  dWords,
  phraseSplit,
  sentencesOf,
} from '../../language/forms.ts';
import { dOrd } from '../../language/numbers.ts';
import { asWritten } from '../../language/spelling.ts';
import { wordedLike } from '../../language/wordedLike.ts';
import { goesOn } from '../../placing/anyReport.ts';
import { isFinding } from '../../placing/learned.ts';
import { saysNormal } from '../../placing/normal.ts';
import { remarksOf } from '../../placing/remarks.ts';
import { isAdjective, isPredicate } from '../../placing/wordForms.ts';
import { wordsOf } from '../../placing/words.ts';
import { changedSense } from '../changedSense.ts';
import { descriptionSource } from '../conclusion/dictated.ts';
import { standsFor } from '../ordinaryWords.ts';
import { facts } from '../pieces/facts.ts';
import { isIdle, isTalk, studyWords } from '../pieces/idleWords.ts';
import { tidy } from '../pieces/words.ts';
import { headingReader } from '../sectionRouter.ts';
import { writtenSections } from '../sections.ts';
import { draftSpeech } from '../spokenOrders.ts';
import { changedValues, type Setting, unsaidValues, withoutExamples } from './changedValues.ts';
import { changedWords } from './changedWords.ts';
import { keysOf, partsOf, type Span, sourceSpan, spanText, type Token, tokensOf } from './sourceSpans.ts';

interface Answer {
  secs: SectionTexts;
  unclear: string[];
  /** The corrections that the dictation bears out. */
  fixed: Correction[];
}

const headingOf = ({ t, aliases = [] }: DraftSection): string => [t, ...aliases].join(' ');

/** What a section's names say in the report. «Выпот» only leads to «Полость сустава»: who said it has to find it in the text. */
const writtenHeading = ({ t, aliases = [] }: DraftSection): string =>
  [t, ...aliases.filter((alias) => !wordsOf(alias).some(isFinding))].join(' ');

const wholeText = (text: string, part: Token[]): string => spanText(text, part, [0, part.length - 1]);

const keepingClauses = (sentence: string, keeps: (clause: string) => boolean): string =>
  asSentence(clausesOf(sentence).filter(keeps).join(', '));

const withoutNegations = (clause: string): string =>
  dPlain(clause)
    .split(' ')
    .filter((word) => !/^(?:не|ни|нет|без)$/.test(word))
    .join(' ');

/** Whether a phrase has the words of a clause, denied or not. */
const speaksOf = (phrase: string, clause: string): boolean =>
  dWords(clause).every(
    (word) => word.length < 4 || D_GLUE.test(word) || dWords(phrase).some((other) => standsFor(other, word)),
  );

/** «Кисты справа 35 мм» and «слева 18 мм», which an editor may write as two sentences. */
function sidesOf(sentence: Token[]): Token[][] {
  const hasNumber = (part: Token[]) => part.some(({ kind }) => kind === 'number');
  const parts: Token[][] = [[]];
  for (const [i, token] of sentence.entries())
    if (/^с(?:лев|прав)а$/.test(token.word) && hasNumber(parts.at(-1)!) && hasNumber(sentence.slice(i)))
      parts.push([token]);
    else parts.at(-1)!.push(token);
  return parts;
}

/** The dictation, and which of its clauses a written sentence stands for. */
function readSource(dictation: string, sections: DraftSection[], allWritten: string) {
  const text = remarksOf(asWritten(descriptionSource(draftSpeech(dictation).text, sections), sections)).join('\n');
  const tokens = tokensOf(text);
  const elsewhere = keysOf(allWritten);
  const claimed = new Set<number>();

  const readHeading = headingReader(sections);
  /** For each sentence, the section that the doctor had named last. */
  const headings = new Map<number, DraftSection | undefined>();
  let heading: DraftSection | undefined;
  for (const sentence of partsOf(tokens, 'sentence')) {
    const { to, body, explicit } = readHeading(`${wholeText(text, sentence)}:`);
    if (explicit) heading = sections[to];
    if (explicit && !body) claimed.add(sentence[0]!.clause);
    headings.set(sentence[0]!.sentence, heading);
  }

  return {
    text,
    tokens,
    claimed,
    clauses: phraseSplit(text).flatMap(clausesOf),
    values: facts(text),
    written: distinct(dWords(allWritten)),
    spanOf: (sentence: string, section: DraftSection) =>
      sourceSpan(tokens, sentence, {
        heading: headingOf(section),
        elsewhere,
        prior: (token) => (headings.get(token.sentence) === section ? 0.75 : 0) - (claimed.has(token.clause) ? 0.2 : 0),
      }),
    /** A number must be the stretch's own; its side or level may have been named a sentence earlier. */
    valuesAround([first, last]: Span) {
      const from = tokens.findIndex(({ sentence }) => sentence >= tokens[first]!.sentence - 1);
      return { ...facts(spanText(text, tokens, [from, last])), num: facts(spanText(text, tokens, [first, last])).num };
    },
    /** Its whole sentences, and the one before. */
    textAround([first, last]: Span): string {
      const near = tokens.filter(
        ({ sentence }) => sentence >= tokens[first]!.sentence - 1 && sentence <= tokens[last]!.sentence,
      );
      return wholeText(text, near);
    },
    /** With the doctor's own pauses, where these words follow each other. */
    asSaid(...pieces: string[]): string {
      const words = pieces.join(' ').match(/[\p{L}\d]+/gu) ?? [];
      const inOneGo = new RegExp(words.map(escapePattern).join('[^\\p{L}\\d]+'), 'iu');
      return inOneGo.exec(dictation)?.[0] ?? pieces.join('. ');
    },
    /** A sentence that was said word for word, under no other heading; or one side of «Кисты справа 35 мм, слева 18 мм». */
    verbatim(sentence: string, section: DraftSection): Span | undefined {
      const sentences = partsOf(tokens, 'sentence');
      const same = [...sentences, ...sentences.flatMap(sidesOf)].filter(
        (part) =>
          dPlain(wholeText(text, part)) === dPlain(sentence) &&
          [undefined, section].includes(headings.get(part[0]!.sentence)),
      );
      const said = same.find(([first]) => !claimed.has(first!.clause)) ?? same[0];
      return said && [tokens.indexOf(said[0]!), tokens.indexOf(said.at(-1)!)];
    },
    claim([first, last]: Span): void {
      for (const { clause } of tokens.slice(first, last + 1)) claimed.add(clause);
    },
  };
}

type Source = ReturnType<typeof readSource>;

function holdSection(section: DraftSection, text: string, source: Source, wordings: string) {
  const earlier = sentencesOf(`${section.x}\n${wordings}`).flatMap(clausesOf);
  const examples = new Set(earlier.filter((clause) => clause.includes('{')).map(dPlain));
  const kept = new Set(earlier.filter((clause) => !clause.includes('{')).map(dPlain));
  const setting: Setting = {
    said: source.values,
    given: {
      ...facts(`${section.t}. ${withoutExamples(section.x)} ${wordings}`),
      // A template names both sides, which gives neither to a new finding.
      side: facts(`${section.t}. ${section.own ? section.x : ''}`).side,
    },
    title: facts(section.t),
    written: facts(text),
  };
  const names = `${writtenHeading(section)}. ${wordings} ${section.own ? section.x : ''}`;
  const template = section.own ? '' : withoutExamples(section.x);
  const doubts: Omit<DraftDoubt, 'to'>[] = [];

  /** The doctor's own sentences that a refused one had taken the place of. */
  const displaced = (sentence: string): string[] =>
    sentencesOf(section.own ? section.x : '').filter(
      (own) => !text.includes(own) && dWords(own).some((word) => word.length > 3 && dWords(sentence).includes(word)),
    );

  const compared: Correction[] = [];
  const invented: string[] = [];

  /** The template's clauses without their negations. */
  const ownClauses = new Map(earlier.map((clause) => [withoutNegations(clause), clause]));

  /** A clause of the template that has lost or got its «не», though nobody said so, stands as it was. */
  const asInTemplate = (sentence: string): string => {
    const clauses = clausesOf(sentence.replace(/[.!?]$/, ''));
    const [subject = ''] = dWords(sentence);
    const restored = clauses.map((clause) => {
      const own = ownClauses.get(withoutNegations(clause));
      return own &&
        dPlain(own) !== dPlain(clause) &&
        !phraseSplit(source.text).some((said) => speaksOf(said, clause.includes(' ') ? clause : `${subject} ${clause}`))
        ? own.replace(/[.!?]$/, '')
        : clause;
    });
    return restored.some((clause, i) => clause !== clauses[i]) ? asSentence(restored.join(', ')) : sentence;
  };

  /** «Сухожилия надостной», the beginning of a list, says nothing of them. */
  const saysSomething = (clause: string): boolean =>
    wordsOf(clause).some((word) => isPredicate(word) || isAdjective(word) || word === 'без');

  /** The template's sentences that nobody said. They give way to what was found. */
  const unsaid = new Set<string>();
  const isUnsaid = (clause: string): boolean =>
    !section.own &&
    kept.has(dPlain(clause)) &&
    !(
      saysSomething(clause) &&
      source.clauses.some((said) => saysNormal(said) === saysNormal(clause) && speaksOf(`${section.t} ${said}`, clause))
    );

  /** «Киста 12 мм, контуры ровные», where only the cyst was said. */
  function withoutUnsaid(sentence: string): string {
    const clauses = clausesOf(sentence);
    const found = clauses.findIndex((clause) => !kept.has(dPlain(clause)) && !saysNormal(clause));
    if (found < 0 || !clauses.some(isUnsaid)) return sentence;
    const needsBefore = found > 0 && goesOn(clauses[found - 1]!, clauses[found]!);
    return asSentence(clauses.filter((clause, i) => !isUnsaid(clause) || (needsBefore && i < found)).join(', '));
  }

  function judge(sentence: string) {
    const span = source.verbatim(sentence, section) ?? source.spanOf(sentence, section);
    const heard = span ? spanText(source.text, source.tokens, span) : '';
    const meant = wordedLike(heard, sentence);
    const fresh = keepingClauses(sentence, (clause) => !kept.has(dPlain(clause)));
    const risks = span
      ? [
          ...changedValues(meant, sentence, fresh, { ...setting, said: source.valuesAround(span) }),
          ...(isReversed(source.textAround(span)) ? ['смысл'] : []),
          ...changedWords(meant, fresh, { around: source.textAround(span), names, template, written: source.written }),
        ]
      : unsaidValues(fresh, setting);
    // One word of another phrase, such as «пузырь», is no source, and would stand there as a sentence.
    const isScrap =
      risks.includes('лишнее слово') &&
      dWords(heard).filter(({ length }) => length > 3).length < 2 &&
      facts(heard).num.length === 0;
    return { span, heard, fresh, risks, isInvented: isScrap || (!span && fresh !== '' && risks.length === 0) };
  }

  /** Several statements in one sentence, as in «Желудочки расширены, третий 8 мм», are held one by one. */
  function holdsEach(sentence: string): boolean {
    const clauses = clausesOf(sentence);
    if (clauses.length < 2 || clauses.some((clause) => examples.has(dPlain(clause)))) return false;
    const judged = clauses.map((clause) => judge(asSentence(clause)));
    const holds = judged.every(
      ({ span, fresh, risks, isInvented }) => !fresh || (span && !isInvented && risks.length === 0),
    );
    const heardSpans = judged.flatMap(({ span }) => (span ? [span] : []));
    const whole: Span = [
      Math.min(...heardSpans.map(([first]) => first)),
      Math.max(...heardSpans.map(([, last]) => last)),
    ];
    // Each may hold by itself with a word of the other: «задней цела, передней разрыв».
    if (!holds || changedSense(spanText(source.text, source.tokens, whole), sentence, names).length > 0) return false;
    for (const { span } of judged) if (span) source.claim(span);
    compared.push({ was: source.asSaid(...judged.map(({ heard }) => heard)), now: sentence });
    return true;
  }

  function hold(written: string): string[] {
    const sentence = withoutUnsaid(asInTemplate(section.x.includes(written) ? written : asWritten(written)));
    const { span, heard, fresh, risks, isInvented } = judge(sentence);
    if (!fresh && !section.own && (!span || risks.length > 0 || clausesOf(sentence).some(isUnsaid))) {
      unsaid.add(sentence);
      return [sentence];
    }
    if ((isInvented || risks.length > 0) && holdsEach(sentence)) return [sentence];
    if (isInvented) {
      invented.push(sentence);
      return [];
    }
    const hasExample = clausesOf(sentence).some((clause) => examples.has(dPlain(clause)));
    if (risks.length === 0 && (!hasExample || facts(heard).num.length > 0)) {
      if (span) source.claim(span);
      if (span && fresh) compared.push({ was: source.asSaid(heard), now: sentence });
      return [sentence];
    }
    // Without its braces an example number would pass for a measurement.
    if (hasExample)
      return sentencesOf(keepingClauses(sentence, (clause) => !examples.has(dPlain(clause)))).flatMap(hold);
    if (!fresh) return [sentence];
    if (!span) {
      const own = displaced(sentence);
      return own.length > 0
        ? own
        : [keepingClauses(sentence, (clause) => kept.has(dPlain(clause)) || !unsaidValues(clause, setting).length)];
    }
    source.claim(span);
    const words = tidy(heard);
    doubts.push({ text: words, maybe: sentence, heard, why: distinct(risks).join(', '), in: words });
    return [...displaced(sentence), words];
  }

  const seen = new Set<string>();
  const isFirst = (sentence: string) => sentence !== '' && !seen.has(sentence) && seen.add(sentence);
  const held = text.split('\n').map((line) => sentencesOf(line).flatMap(hold).filter(isFirst));
  const hasFinding = held.flat().some((sentence) => !unsaid.has(sentence) && !saysNormal(sentence));
  const lines = held.map((line) => line.filter((sentence) => !hasFinding || !unsaid.has(sentence)));
  // What nobody said is offered beside a sentence that stands, and never entered.
  const [beside] = lines.flat();
  if (beside && invented.length > 0)
    doubts.push({ text: beside, maybe: [beside, ...invented].join(' '), heard: '', why: 'лишнее слово', in: beside });
  return {
    text: lines
      .map((line) => line.join(' '))
      .join('\n')
      .trim(),
    doubts,
    compared,
  };
}

/** The dictated sentences with a clause that the sections do not hold. Whole, so that none loses its negation. */
function leftOut({ text, tokens, claimed }: Source, written: string, cancelled: string, idle: string): string[] {
  const [writtenKeys, cancelledKeys, writtenWords] = [keysOf(written), keysOf(cancelled), distinct(dWords(written))];
  const isMissing = ({ key, word }: Token) =>
    !writtenKeys.has(key) && !writtenWords.some((one) => standsFor(word, one));

  function isLost(clause: Token[]): boolean {
    const telling = clause.filter(({ key }) => key && !cancelledKeys.has(key));
    // «в седьмом сегменте» may be written as S7.
    const words = telling.filter(({ kind, word }) => kind === 'word' && dOrd(word).length === 0);
    if (claimed.has(clause[0]!.clause)) return words.length > 0 && 2 * words.filter(isMissing).length >= words.length;
    return telling.length > words.length || (words.length > 0 && !isIdle(wholeText(text, clause), idle));
  }

  return partsOf(tokens, 'sentence')
    .filter((sentence) => partsOf(sentence, 'clause').some(isLost))
    .map((sentence) => wholeText(text, sentence))
    .filter((phrase) => !isTalk(phrase));
}

export function holdToDictation(
  answer: Answer,
  sections: DraftSection[],
  dictation: string,
  { std = [], tpl = '' }: { std?: StdWording[]; tpl?: string },
): { secs: SectionTexts; unclear: string[]; doubts: DraftDoubt[]; compared: Correction[] } {
  const withHeadings = (secs: SectionTexts) =>
    writtenSections(sections, secs)
      .map(({ section, text }) => `${writtenHeading(section)}. ${text}`)
      .join('\n');
  const source = readSource(dictation, sections, [withHeadings(answer.secs), ...answer.unclear].join('\n'));
  const wordings = std.map(({ text }) => text).join('\n');

  const secs: SectionTexts = {};
  const doubts: DraftDoubt[] = [];
  const compared: Correction[] = [];
  for (const { section, at, text } of writtenSections(sections, answer.secs)) {
    const held = holdSection(section, text, source, wordings);
    if (held.text) secs[at] = held.text;
    doubts.push(...held.doubts.map((doubt) => ({ to: at, ...doubt })));
    compared.push(...held.compared);
  }

  // An unplaced phrase is filed with one click, so the model's copy of it counts only where it is exact.
  const holds = (text: string, phrase: string) => ` ${dPlain(text)} `.includes(` ${dPlain(phrase)} `);
  const cancelled = answer.fixed.map(({ was }) => was).join('. ');
  const headings = writtenSections(sections, secs).map(({ section }) => section.t);
  const missing = leftOut(source, withHeadings(secs), cancelled, [studyWords(tpl, sections), ...headings].join(' '));
  const copied = answer.unclear.filter(
    (phrase) =>
      source.text.toLowerCase().includes(phrase.toLowerCase()) &&
      !missing.some((one) => holds(one, phrase) || holds(phrase, one)),
  );
  return { secs, unclear: [...missing, ...copied], doubts, compared };
}
