/** The section of a phrase that was said straight into the report. */
import type { SectionTexts } from '../../base/records/drafts.ts';
import type { KnowledgeBase } from '../../base/records/knowledgeBase.ts';
import type { ReportSection } from '../../base/records/report.ts';
import { learned } from '../drafting/local/cues.ts';
import { type SectionMatcher, sectionMatcher } from '../drafting/local/sectionMatcher.ts';
import { readVocabulary } from '../drafting/local/sectionWords.ts';
import { type Vocabulary, vocabularyOf } from '../drafting/local/vocabulary.ts';
import {
  namesStudy,
  onlyNamesStudy,
  saysRestNormal,
  saysStudyNormal,
  studyWords,
} from '../drafting/pieces/idleWords.ts';
import { textOf } from '../editor/markup.ts';
import { firstSection, type OpenReport, PREAMBLE } from '../editor/openReport.ts';
import { templateTextOf } from '../editor/sections.ts';
import { panel, shownReport, shownTemplate } from '../editor/state.ts';
import { panelDocument } from '../elements/elements.ts';
import { jointOf, wholePhrases } from '../language/breaths.ts';
import { sentencesOf } from '../language/forms.ts';
import { TITLES } from '../plainReport.ts';
import { lines } from './keptDraft.ts';

/** Until the knowledge base has come, the templates' own words have to do. */
let knowledge: Pick<KnowledgeBase, 'regions'> = { regions: {} };
/**
 * Holds the one request for the knowledge base, so repeated calls share it. Only a failure clears
 * it and lets the next call ask again; an empty answer counts as done.
 */
let asked: Promise<void> | undefined;
/**
 * Valid for one `templates` object, compared by identity, and dropped when the knowledge base
 * arrives.
 */
let known: { templates: object; vocabulary: Vocabulary } | undefined;
let latest: { key: string; matcher: SectionMatcher } | undefined;

function vocabulary(): Vocabulary {
  const { templates } = panel;
  if (known?.templates !== templates) {
    known = { templates, vocabulary: vocabularyOf(templates, knowledge) };
    // The matcher was built from the old words, and its key doesn't mention them, so it has to go
    // along with them.
    latest = undefined;
  }
  return known.vocabulary;
}

/** While the doctor still looks at the images. */
export async function preparePlaces(): Promise<void> {
  // The error handler ends the promise normally, so after a failed request the code below still
  // runs, with the templates' words alone.
  asked ??= api.report.aiKb().then(
    (base) => {
      if (!base) return;
      knowledge = base;
      known = undefined;
    },
    (error) => {
      console.error(error);
      asked = undefined;
    },
  );
  await asked;
  await readVocabulary(vocabulary());
}

function matcherFor(sections: readonly ReportSection[]): SectionMatcher {
  // Has to come before `latest` is compared, because this call may clear it.
  const words = vocabulary();
  const described = sections.map((section) => ({ ...section, x: templateTextOf(section) }));
  // Only titles, aliases and template texts count; while these and the vocabulary stay the same,
  // the same matcher object is returned, and `placedWords` relies on that identity.
  const key = JSON.stringify(described.map(({ t, aliases, x }) => [t, aliases, x]));
  if (latest?.key !== key) latest = { key, matcher: sectionMatcher(described, learned, words) };
  return latest.matcher;
}

let sorted: { report: OpenReport; text: string; matcher: SectionMatcher; secs: SectionTexts } | undefined;

/** The words that wait for an assembly, each phrase under the section that it speaks of. */
export function placedWords(text: string): SectionTexts {
  const report = shownReport();
  if (!report || !text.trim()) return {};
  const matcher = matcherFor(report.sections);
  // Sorting takes as long as a frame. Typed words are sorted once the field is left, before anything can be copied.
  const isTyped = panelDocument().activeElement?.id === 'report-raw';
  const isSame = sorted?.report === report && sorted.matcher === matcher;
  // While the field has the focus, the earlier result is returned even if the text has changed
  // since.
  if (isSame && (isTyped || sorted!.text === text)) return sorted!.secs;
  const secs: SectionTexts = {};
  let previous = -1;
  for (const phrase of wholePhrases(text).flatMap(sentencesOf)) {
    // The section of the phrase before goes in as context, starting with -1 for none. A phrase
    // without a section is left out of the result, and the next one then starts without context.
    previous = matcher.sectionOf(phrase, previous);
    if (previous >= 0) secs[previous] = lines(secs[previous] ?? '', phrase);
  }
  sorted = { report, text, matcher, secs };
  return secs;
}

export function placeOf(phrase: string, active: number): { to: number; says: boolean } {
  const sections = shownReport()?.sections ?? [];
  // A section with a `k`, such as the conclusion, keeps whatever is said into it.
  if (!sections[active] || sections[active].k) return { to: active, says: true };
  const matcher = matcherFor(sections);
  const template = shownTemplate();
  const study = studyWords(
    `${template?.group} ${template?.name}`,
    sections.map((section) => ({ ...section, x: templateTextOf(section), own: false })),
  );
  const method = matcher.index(TITLES.method);
  // Stands before the check for a chosen section, so the name of the study goes to the method
  // section even then. `says` is false if the phrase holds nothing more than that name.
  if (method >= 0 && namesStudy(phrase)) return { to: method, says: !onlyNamesStudy(phrase, study) };
  const isPreamble = PREAMBLE.includes(sections[active].t);
  if (panel.chosen && !isPreamble) return { to: matcher.sectionOf(phrase, active, active), says: true };
  // Empty for the preamble, so nothing said there ties the next phrase to it.
  const last = isPreamble ? '' : (sentencesOf(textOf(sections[active].said)).at(-1) ?? '');
  // What was said after a breath goes on about the same.
  if (last && jointOf(last.replace(/\.$/, ''), phrase) !== null) return { to: active, says: true };
  // An active section without words gives no context, hence -1.
  const to = matcher.sectionOf(phrase, last ? active : -1);
  // The template says so of all that was not described.
  const text = method >= 0 ? templateTextOf(sections[method]!) : '';
  // A normal study as a whole counts only if no section matched and the active one has no words
  // yet.
  const isOfStudy = saysRestNormal(phrase, false, text) || (to < 0 && !last && saysStudyNormal(phrase));
  // Without a template text in some ordinary section there is nothing to rely on, so the phrase is
  // then placed like others.
  if (method >= 0 && isOfStudy && sections.some(({ k, tpl }) => !k && textOf(tpl))) return { to: method, says: false };
  // A phrase that matches nothing stays where the doctor is, except that the preamble passes it on
  // to the first section.
  return { to: to >= 0 ? to : isPreamble ? firstSection(shownReport()!) : active, says: true };
}
