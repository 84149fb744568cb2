// no-i18n-file: spoken Russian, and the labels of doubts
/** Puts a report together from the model's pieces. A piece that fails a check stands in the doctor's words, marked. */
import type {
  AssembledDraft,
  Correction,
  DraftDoubt,
  DraftExtras,
  SectionTexts,
} from '../../../base/records/drafts.ts';
import { FIX, takesBack } from '../../language/corrections.ts';
import { segmentLevel } from '../../language/segments.ts';
import { wordedLike } from '../../language/wordedLike.ts';
import { conclusionEdit } from '../conclusion/conclusionEdit.ts';
import { conclusionRange, dictatedConclusion } from '../conclusion/dictated.ts';
import { verifiedBrief } from '../conclusion/verifiedBrief.ts';
import type { DraftSubject } from '../messages.ts';
import { sectionRouter, withoutOwnHeading } from '../sectionRouter.ts';
import { conclusionIndex } from '../sections.ts';
import { applyCalculation } from '../spleen/spleenIndex.ts';
import { draftSpeech } from '../spokenOrders.ts';
import { type AnchoredPiece, createCursor, type DraftPiece, readAnswer } from './anchoring.ts';
import { facts, levels, norm } from './facts.ts';
import { isIdle, isTalk } from './idleWords.ts';
import { evidenceOf, judgePiece, withDictatedSize } from './judgePiece.ts';
import { type Mark, marksOf } from './marks.ts';
import { chooseSections, withoutHeadingLevel } from './pieceSections.ts';
import { names, tidy } from './words.ts';

/** «МРТ позвоночника» */
const NAMES_STUDY = /^(?:мрт|м?скт|кт) /i;

/** The model's claim that a finding was taken back counts only with a later remark about the same thing. */
const isCancelled = ({ piece, start, heard }: AnchoredPiece, pieces: DraftPiece[], said: string): boolean =>
  piece.x &&
  pieces.some(
    (other) =>
      other !== piece &&
      !other.t.trim() &&
      FIX.test(other.h) &&
      said.lastIndexOf(other.h) > start &&
      names(other.h, heard),
  );

/**
 * Numbers in `to` count from 1, so `conclusion` is raised by one. With -1 for a template without a
 * conclusion, this would match pieces addressed to 0, so the call depends on a dictated conclusion
 * having been found first.
 */
const mendedConclusion = (pieces: DraftPiece[], conclusion: number): string =>
  tidy(
    pieces
      .filter(({ to }) => to.includes(conclusion + 1))
      .map(({ t }) => t.replace(/^\s*заключение[:.\s]*/i, ''))
      .join(' '),
  );

/** Null when the answer holds no pieces, or nothing came of them. */
export function checkPieces(
  raw: string,
  { sections, said: dictation, group }: DraftSubject,
  ext: DraftExtras,
): AssembledDraft | null {
  const answer = readAnswer(raw, sections.length);
  if (!answer) return null;
  // `h` stays as the model gave it, because the cursor looks for those words in the dictation;
  // just `t` loses a heading.
  const pieces = answer.pieces.map((piece) => ({
    ...piece,
    t: withoutOwnHeading(
      sections,
      piece.to.map((n) => n - 1),
      piece.t,
    ),
  }));
  // The cursor passes `h` through `draftSpeech` as well, so both sides match token for token. The
  // offsets of `stretch` and of anchored pieces count in `said`, not in `dictation`.
  const said = draftSpeech(dictation).text;
  const conclusion = conclusionIndex(sections);
  const dictated = conclusion < 0 ? '' : dictatedConclusion(said, sections);
  const stretch = dictated ? conclusionRange(said, sections) : null;
  const evidence = evidenceOf(ext.alt);
  const route = sectionRouter(sections);

  const secs: SectionTexts = {};
  const unplaced: string[] = [];
  const doubts: DraftDoubt[] = [];
  const fixed: Correction[] = [];
  const cancellations: string[] = [];
  // The last segment heard, carried from piece to piece, so that a phrase without a level can be
  // held against it.
  let lastSegment = '';

  // Decides whether a piece without text or section is still reported. A number or level suffices,
  // as do words that are not idle; idle words count if they are no correction or study name and
  // the router finds them a section.
  function saysSomething(heard: string): boolean {
    const { num, lev } = facts(heard);
    return (
      num.length + lev.length > 0 ||
      !isIdle(heard, group) ||
      (!FIX.test(heard) && !NAMES_STUDY.test(heard) && route(heard).to >= 0)
    );
  }

  // The section's existing text opens it on the first write if `own` is set: «A.» and then «B.»
  // give «A. B.». Later writes append to `secs`, so that text is not added twice.
  function write(to: number, text: string, heard: string, marks: Mark[]): void {
    const { x, own } = sections[to]!;
    const before = secs[to] ?? (own ? x : '');
    secs[to] = before ? `${before} ${text}` : text;
    for (const mark of marks)
      if (!doubts.some((known) => known.to === to && known.text === mark.text && known.in === text))
        doubts.push({ to, ...mark, heard, in: text });
  }

  function place(anchored: AnchoredPiece): void {
    const { piece, heard, mended } = anchored;
    // A piece with `[0]` gets here with nothing named, and `chooseSections` then has just the
    // wording to go by.
    const named = piece.to.filter((n) => n > 0).map((n) => n - 1);
    const chosen = chooseSections(sections, named, heard, mended);
    const headings = chosen.map((at) => sections[at]!.t);
    const verdict = judgePiece(anchored, headings[0] ?? '', named.length > 1, evidence);
    // With several sections named, `judgePiece` drops the level risk, so its text may differ from
    // the dictation in a level; the heard words are filed instead.
    if (chosen.length === 0) {
      // The doctor may file an unplaced phrase with one click, so it passes the same checks.
      unplaced.push(named.length > 1 ? tidy(heard) : verdict.text);
      return;
    }

    const text = withoutHeadingLevel(verdict.text, headings);
    const segment = chosen.length === 1 ? segmentLevel(headings[0]!) : '';
    // A phrase without a level of its own that lands under another segment than the last one heard
    // is marked. An empty value on either side means no mark.
    const strayed = segment && lastSegment && segment !== lastSegment && levels(norm(heard)).length === 0;
    // A risk means `text` already holds the doctor's words, and one mark offers the model's
    // version with the reasons joined. Otherwise the sentence right after the piece is checked for
    // a retraction, and finer marks are gathered.
    const marks =
      verdict.risks.length > 0
        ? [{ text, maybe: verdict.offered, why: verdict.risks.join(', ') }]
        : [
            ...(takesBack(
              said
                .slice(anchored.end)
                .replace(/^[\s.,;!?]+/, '')
                .split(/[.!?\n]/)[0]!,
            )
              ? [{ text, maybe: '', why: 'смысл' }]
              : []),
            ...(strayed ? [{ text, maybe: '', why: 'раздел' }] : []),
            ...marksOf({ ...anchored, heard: wordedLike(heard, mended) }, text, verdict, answer!.doubt, evidence),
          ];
    for (const to of chosen) write(to, text, heard, marks);
  }

  // Skipped words are pushed while a piece is being anchored, before that piece is handled, which
  // keeps these phrases in dictated order.
  const cursor = createCursor(said, (skipped) => unplaced.push(skipped));
  for (const piece of pieces) {
    const anchored = cursor.anchor(piece);
    // A failed anchor leaves the cursor where it was, so words not yet passed are reported later
    // as skipped.
    if (!anchored) continue;
    const { start, heard, mended } = anchored;
    lastSegment = levels(norm(heard)).findLast((level) => level.includes('-')) ?? lastSegment;

    // The dictated conclusion is built after the loop, so pieces beginning inside it are not
    // placed. If one runs past its end, the words beyond are handed back for the next piece or for
    // `finish`.
    if (stretch && start >= stretch.start && start < stretch.end) cursor.giveBackFrom(stretch.end);
    else if (isCancelled(anchored, pieces, said)) fixed.push({ was: heard.replace(/[.,;]$/, ''), now: '' });
    else if (!mended && FIX.test(heard) && piece.to.length > 0) cancellations.push(heard);
    else if (!mended || piece.to.length === 0) {
      if (saysSomething(heard)) unplaced.push(heard);
    } else if (conclusion >= 0 && piece.to.includes(conclusion + 1)) unplaced.push(heard);
    else place({ ...anchored, mended: withDictatedSize(anchored) });
  }
  cursor.finish();
  // A retraction is dropped if it names a finding recorded in `fixed`; otherwise it stays visible.
  // This needs the complete list, hence after the loop.
  unplaced.push(...cancellations.filter((remark) => !fixed.some(({ was }) => names(was, remark))));

  if (dictated) secs[conclusion] = conclusionEdit(dictated, mendedConclusion(pieces, conclusion));
  // Entries in `fixed` alone do not make a draft.
  if (Object.keys(secs).length + unplaced.length === 0) return null;

  // Sections with a doubt are withheld from the brief, so it cannot rest on text still to be
  // confirmed. Keys of `secs` come back as strings, hence `Number`.
  const undoubted = Object.entries(secs).filter(([at]) => !doubts.some(({ to }) => to === Number(at)));
  const draft = {
    secs,
    concl: dictated ? '' : verifiedBrief(answer.concl, Object.fromEntries(undoubted), sections, said, ext.alt),
    unclear: unplaced.filter((phrase) => !isTalk(phrase)),
    aside: unplaced.filter(isTalk),
    doubts,
    fixed,
  };
  return applyCalculation(draft, sections, dictation, ext);
}
