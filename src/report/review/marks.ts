/** The marks in a draft's text and in its source. They exist on the screen only, and never reach the report. */
import type { DraftDoubt } from '../../base/records/drafts.ts';
import { escapePattern, low } from '../../base/wordEdges.ts';
import { T } from '../../i18n/language.ts';
import { el } from '../../kit/dom.ts';
import { conclusionRange } from '../drafting/aiKb.ts';
import type { OpenReport } from '../editor/openReport.ts';
import { norm } from '../editor/phrases.ts';
import { asBefore } from '../editor/savedDraft.ts';
import { secPlain } from '../editor/sectionText.ts';
import { templateById } from '../editor/state.ts';
import { allMatches } from '../language/forms.ts';
import { openDoubts, reviewOf, standingWhole } from './keptDraft.ts';

/** A stretch of a text that stands out. */
export interface Mark {
  start: number;
  end: number;
  look: { className: string; title?: string };
  /** What a click on it swaps. */
  doubt?: DraftDoubt;
}

const SPINE = /* no-i18n */ 'Позвоночник';
const TOKENS =
  /* no-i18n */ /(?<![\p{L}\d])[rq]\d{1,2}(?![\p{L}\d])|\d+(?:[.,]\d+)?\s*(?:см|сантиметр[а-яё]*)(?![а-яё])|[а-яё]+/giu;
/** Tokens that in a spine report are usually a misheard level or term. */
const OFTEN_MISHEARD = /* no-i18n */ /^[rq]\d/i;
/** A disc that protrudes by centimetres was most likely said in millimetres. */
const DISC_LESION = /* no-i18n */ /грыж|экструзи|протрузи/i;

const SENTENCE = /\S.*?(?:[.!?](?=\s)|(?=\s*$))/gm;

/** A mark that overlaps the one before it is shortened. */
function withMarks(text: string, marks: Mark[]): (Node | string)[] {
  const nodes: (Node | string)[] = [];
  let at = 0;
  for (const { start, end, look } of marks.toSorted((a, b) => a.start - b.start)) {
    if (end <= at) continue;
    nodes.push(text.slice(at, start), el('span', look, text.slice(Math.max(start, at), end)));
    at = end;
  }
  return [...nodes, text.slice(at)];
}

function doubtMarks(sentence: string, doubts: DraftDoubt[]): Mark[] {
  return doubts.flatMap((doubt) => {
    const look = doubt.maybe
      ? { className: 'rep-check swap', title: `${T('Нажмите, чтобы заменить на')} «${doubt.maybe}»` }
      : { className: 'rep-check', title: `${T('Сверьте с диктовкой')}: «${doubt.heard}»` };
    return allMatches(doubt.text, SENTENCE).flatMap((part) => {
      const start = sentence.search(standingWhole(part));
      return start < 0 ? [] : [{ start, end: start + part.length, look, doubt }];
    });
  });
}

function wordMarks(sentence: string, isSpine: boolean, made: string[]): Mark[] {
  return [...sentence.matchAll(TOKENS)].flatMap(({ 0: token, index: start }): Mark[] => {
    const place = { start, end: start + token.length };
    if (isSpine && (OFTEN_MISHEARD.test(token) || (/^\d/.test(token) && DISC_LESION.test(sentence))))
      return [{ ...place, look: { className: 'rep-check', title: T('Сверьте с диктовкой') } }];
    return made.includes(low(token)) ? [{ ...place, look: { className: 'rep-made' } }] : [];
  });
}

/** In a section's draft text new sentences, places to check, and words that nobody said stand out. */
export function draftMarks(report: OpenReport, index: number, text: string): Mark[] {
  const section = report.sections[index]!;
  const old = new Set(allMatches(secPlain(asBefore(section)), SENTENCE).map(norm));
  const doubts = openDoubts(report).filter(({ to }) => to === index || section.k === 'concl');
  const made = reviewOf(report).made?.map(low) ?? [];
  const isSpine = templateById(report.tpl)?.group === SPINE;
  return [...text.matchAll(SENTENCE)].flatMap(({ 0: sentence, index: at }) => {
    const isNew = !old.has(norm(sentence));
    // The doubts of an earlier checked answer stay marked when a local one was added to it.
    const marks = [
      ...doubtMarks(sentence, doubts),
      ...(report.asm!.checked ? [] : wordMarks(sentence, isSpine, isNew ? made : [])),
    ].map((mark) => ({ ...mark, start: at + mark.start, end: at + mark.end }));
    return isNew ? [{ start: at, end: at + sentence.length, look: { className: 'rep-new' } }, ...marks] : marks;
  });
}

/** An offered conclusion. All of it is new. */
export const markedOffer = (report: OpenReport, index: number, text: string): (Node | string)[] =>
  withMarks(
    text,
    draftMarks(report, index, text).filter(({ look }) => look.className !== 'rep-new'),
  );

/** The source text, with the phrases of the description whose meaning may have changed. */
export function markedSource(text: string, report: OpenReport): (Node | string)[] {
  const { review = [] } = reviewOf(report);
  const { speechParts, base } = report.asm!;
  // With blanks for what was said as a conclusion.
  const described = (review.length ? speechParts : []).reduce((rest, part) => {
    const { start = 0, end = 0 } = conclusionRange(part, base) ?? {};
    return rest.replace(part.slice(start, end), (said) => ' '.repeat(said.length));
  }, text);
  const marks = review.flatMap((phrase) =>
    Array.from(described.matchAll(new RegExp(escapePattern(phrase), 'g')), ({ index }) => ({
      start: index,
      end: index + phrase.length,
      look: { className: 'rep-compare' },
    })),
  );
  return withMarks(text, marks);
}
