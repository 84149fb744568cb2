// no-i18n-file: words of Russian reports
/** Compares a draft with the dictation and the template, and tells the doctor what to look at. */
import type { DraftExtras, DraftReview, SectionTexts, StdWording } from '../../../base/records/drafts.ts';
import type { DraftSection } from '../../../base/records/report.ts';
import { low } from '../../../base/wordEdges.ts';
import { inOneGo, type Steps } from '../../../base/yielding.ts';
import { asSentence, D_GLUE, distinct, dPlain, dSents, dWords, sentencesOf, wordStart } from '../../language/forms.ts';
import { dNum, dOrd, numbersOf } from '../../language/numbers.ts';
import { asWritten } from '../../language/spelling.ts';
import { withMarksWritten } from '../../language/spokenMarks.ts';
import { applyingCorrections, withCorrectionsApplied } from '../../placing/appliedCorrections.ts';
import { saysNormal } from '../../placing/normal.ts';
import { remarksOf } from '../../placing/remarks.ts';
import { withoutAlsoConcluded } from '../conclusion/dictated.ts';
import { standsFor } from '../ordinaryWords.ts';
import { studyWords, withoutStudyName } from '../pieces/idleWords.ts';
import { conclusionIndex, writtenSections } from '../sections.ts';
import { draftSpeech } from '../spokenOrders.ts';
import { applyCorrections } from './corrections.ts';
import { descriptionReview } from './descriptionReview.ts';
import { levelReminders } from './levelReminders.ts';

const SENTENCE_OF_NORM = /не выявл|не определя|не получено|без патолог|без особенност|в пределах нормы|норма$/;

/** «плеврального» is no left side, and «правильной» no right one. */
const SIDES = [wordStart('с?лев|влев'), wordStart('с?прав(?!ил)|вправ(?!лен)')];

/** The program wrote the spleen index itself, so it is no number that nobody said. */
function withoutComputedIndex(secs: SectionTexts, { spleenIndex }: DraftExtras): SectionTexts {
  const text = spleenIndex && secs[spleenIndex.to];
  if (!text?.includes(spleenIndex!.measurement)) return secs;
  const rest = sentencesOf(text).filter((line) => line !== spleenIndex!.line);
  return { ...secs, [spleenIndex!.to]: rest.join(' ') };
}

/** A sentence that was compared word by word counts as the words that it was made from, or not at all. */
const withCompared = (secs: SectionTexts, { compared = [] }: DraftExtras, as: (said: string) => string): SectionTexts =>
  Object.fromEntries(
    Object.entries(secs).map(([at, text]) => [
      at,
      compared.reduce((rest, { was, now }) => rest.replace(now, () => as(was)), text),
    ]),
  );

const spokenNumbers = (text: string): number[] => distinct(numbersOf(dNum(text)));

function compareNumbers(
  sections: DraftSection[],
  secs: SectionTexts,
  unclear: string[],
  said: string,
  standing: string,
) {
  const written = writtenSections(sections, secs);
  const allSaid = spokenNumbers(said);
  const meant = spokenNumbers(standing);
  const kept = [...written.flatMap(({ section, text }) => [section.t, text]), ...unclear].flatMap(spokenNumbers);
  const inTemplate = sections.flatMap(({ x }) => numbersOf(x));
  const added = distinct(written.flatMap(({ text }) => numbersOf(text))).filter((n) => !inTemplate.includes(n));
  // «Узлы 4 и 6 мм» may be one of 4.6 mm, but says both as it stands.
  const known = [...allSaid, ...numbersOf(said), ...dOrd(said)];
  return {
    lost: meant.filter((n) => !kept.includes(n)).slice(0, 8),
    extra: added.filter((n) => !known.includes(n)).slice(0, 8),
    back: added.filter((n) => allSaid.includes(n) && !meant.includes(n)).slice(0, 8),
  };
}

/** The words of new sentences that neither the dictation, the template nor a standard wording accounts for. */
function madeWords(sections: DraftSection[], secs: SectionTexts, said: string, wordings: StdWording[]): string[] {
  const sources = [
    said,
    ...sections.flatMap(({ t, x }) => [t, x]),
    ...wordings.flatMap(({ name, text }) => [name, text]),
  ];
  const vocabulary = distinct(sources.flatMap(dWords));
  const written = writtenSections(sections, secs);
  // A conclusion names the sections of its findings: «Левый желудочек: гипокинез…».
  const titles = written.map(({ section }) => section.t).join(' ');
  const made = written.flatMap(({ section, text }) => {
    const old = new Set(dSents(section.x));
    const ownSources = low(`${said} ${section.x} ${section.k === 'concl' ? titles : ''}`);
    const words = dSents(text).flatMap((sentence) => (old.has(sentence) ? [] : dWords(sentence)));
    return distinct(words).filter((word) => {
      if (word.length < 3 || D_GLUE.test(word) || dNum(word) !== word) return false;
      const side = /^с?(лев|прав)/.exec(word)?.[1];
      return side ? !wordStart(`с?${side}`).test(ownSources) : !vocabulary.some((known) => standsFor(known, word));
    });
  });
  return distinct(made).slice(0, 12);
}

function conclusionWarnings(sections: DraftSection[], secs: SectionTexts): { norm: boolean; concl: boolean } {
  const at = conclusionIndex(sections);
  const conclusion = sections[at];
  if (!conclusion || conclusion.own) return { norm: false, concl: false };
  const text = secs[at];
  if (text === undefined) {
    // The ready conclusion stays as long as all is normal.
    const isOpen = (said: string) => !conclusion.x.trim() || !saysNormal(said);
    return { norm: false, concl: writtenSections(sections, secs).some((one) => !one.section.k && isOpen(one.text)) };
  }
  const [stock, sentences] = [dSents(conclusion.x), dSents(text)];
  const keepsNorm = sentences.some((sentence) => stock.includes(sentence) && SENTENCE_OF_NORM.test(sentence));
  return { norm: keepsNorm && sentences.some((sentence) => !stock.includes(sentence)), concl: false };
}

/**
 * `claimed` is the list of corrections that the model named. `speechParts` are the inputs of every assembly of
 * the draft, where it was dictated in several goes.
 */
export function* reviewing(
  sections: DraftSection[],
  drafted: SectionTexts,
  unclear: string[],
  dictation: string,
  claimed?: unknown,
  ext?: DraftExtras | null,
  speechParts?: string[] | null,
): Steps<DraftReview> {
  const study = studyWords([ext?.tpl, ...sections.map(({ t }) => t)].join(' '), sections);
  // Typed words come here as they are, and stand in the report as it writes them.
  const heard = (part: string) =>
    asWritten(withoutStudyName(draftSpeech(withMarksWritten(part)).text, study), sections);
  const spoken = (part: string) => heard(withCorrectionsApplied(part).text);
  const corrected = yield* applyingCorrections(dictation);
  const said = heard(corrected.text);
  yield;
  const parts = speechParts?.length ? speechParts.map(spoken) : [said];
  const own = withoutComputedIndex(drafted, ext ?? {});
  const secs = withCompared(own, ext ?? {}, (words) =>
    remarksOf(spoken(words))
      .map((phrase) => asSentence(phrase))
      .join(' '),
  );
  const { fixed, standing } = applyCorrections(said, claimed);
  const written = ` ${dPlain(Object.values(secs).join(' '))} `;
  const placed = [written, ...unclear, ...writtenSections(sections, secs).map(({ section }) => section.t)]
    .map(low)
    .join(' ');
  // They are listed by themselves, and have changed nothing.
  const withoutUnplaced = (part: string) =>
    unclear.reduce((rest, phrase) => rest.replace(phrase, ' ').replace(asWritten(phrase), ' '), part);
  const wordings = (ext?.std ?? []).filter(({ text }) => written.includes(` ${dPlain(text)} `));
  yield;
  const description = yield* descriptionReview(
    sections,
    secs,
    parts.map((part) => withoutUnplaced(withoutAlsoConcluded(part).text)),
  );
  yield;
  const numbers = compareNumbers(sections, secs, unclear, heard(dictation), standing);
  yield;
  return {
    warn: {
      ...description,
      ...numbers,
      sides: SIDES.some((side) => side.test(standing) && !side.test(placed)),
      made: madeWords(
        sections,
        withCompared(own, ext ?? {}, () => ''),
        said,
        wordings,
      ),
      ...conclusionWarnings(sections, secs),
    },
    fixed: [...corrected.fixed, ...fixed],
    std: wordings.map(({ name }) => name),
    miss: levelReminders(sections, secs, said, ext ?? {}),
  };
}

export const draftWarn = (...draft: Parameters<typeof reviewing>): DraftReview => inOneGo(reviewing(...draft));
