/**
 * What is found in a section takes the place of its ready text, and of the ready conclusion that all is normal. The sentences
 * stay on the screen, struck out, and stay out of every text that leaves the panel. Nothing of this is stored but the
 * doctor's own decisions: it follows the text.
 */
import { memoizeByText } from '../../base/memoizeByText.ts';
import type { DraftSection, ReportSection, ReportTemplate } from '../../base/records/report.ts';
import { plan, type RoutingPlan } from '../drafting/local/plan.ts';
import { sentencesOf } from '../language/forms.ts';
import { segmentLevel } from '../language/segments.ts';
import { wordedLike } from '../language/wordedLike.ts';
import { isFinding, isStructure } from '../placing/learned.ts';
import { saysNormal } from '../placing/normal.ts';
import { readerOf } from '../placing/reportReader.ts';
import { wordsOf } from '../placing/words.ts';
import { TITLES } from '../plainReport.ts';
import { contradiction } from '../templates/contradiction.ts';
import { DOUBTFUL, UNTRUE } from '../templates/contradictionTraits.ts';
import { clausesOf, concerns, deniesNothing, foundIn, tellsNothing } from '../templates/foundIn.ts';
import { toldOfSegment } from '../templates/segmentFindings.ts';
import { exactText, isMeasured, isPicked, type Piece, piecesOf, piecesOfTemplate, tidyText } from './markup.ts';
import { namesSameStudy, toldOfMethod } from './methodText.ts';
import { COMPARISON, type OpenReport, PREAMBLE } from './openReport.ts';
import { norm } from './phrases.ts';
import { type Denial, saidBesideResults } from './results.ts';
import { type ConfirmedContent, knownSections, stockOf } from './sectionText.ts';
import { apart, FIELDS, leavingText, lettersOf, partsOf, rangesOf, type Settled, settle } from './unfilled.ts';

export interface TemplateSentence extends Settled {
  /** With the white space after it. */
  pieces: Piece[];
  /** From the beginning of the ready text, in places of the document. */
  at: number;
  /** As a template is written. The doctor's decision about the sentence is stored under it. */
  notation: string;
  /** It stays out of the report. It `asks` where nobody said another conclusion. */
  struck: boolean;
  /** What was said in its place. */
  because: string;
  /** The doctor typed, chose or measured something in it. */
  isOwn: boolean;
  /** It stands, and the doctor had better look whether it may: something that was found perhaps makes it untrue. */
  isDoubtful: boolean;
}

/** «Аорта не расширена, диаметром 50 мм»: the number is the doctor's, but not what the template denies beside it. */
const DENIAL = new RegExp(
  /* no-i18n */ `(?:^| )(?:не|без) [^,.${FIELDS}]*,|,[^,${FIELDS}]* (?:не|без) [^,.${FIELDS}]*(?=[,.])`,
  'gi',
);

const SENTENCE_START = /(?<=[.!?]\s+|\n\s*)(?=[^\sа-яё])/g;

function cutIntoSentences(text: readonly Piece[]) {
  const starts = rangesOf(lettersOf(text), SENTENCE_START).map(([from]) => from);
  return [0, ...starts].flatMap((at, i) => {
    const pieces = partsOf(text, at, starts[i]);
    return pieces.length ? { at, pieces, notation: tidyText(exactText(pieces, 'notation')) } : [];
  });
}

const sentencesOfStock = memoizeByText(
  (text) => new Set(cutIntoSentences(piecesOfTemplate(text)).map(({ notation }) => notation)),
);

/** With what each sentence says beside the template's own text. */
const settledBeside = memoizeByText((stock) =>
  memoizeByText((markup) =>
    cutIntoSentences(piecesOf(markup)).map((sentence) => {
      const settled = settle(sentence.pieces, stock);
      return { ...sentence, ...settled, text: leavingText({ ...sentence, ...settled }) };
    }),
  ),
);

/** A section whose title was edited may have any of its template's sentences. */
const settledSentences = (section: ReportSection, template?: Pick<ReportTemplate, 'sections'>) =>
  settledBeside(stockOf(section, template) ?? template?.sections.map(({ x }) => x).join('\n') ?? '')(section.tpl);

interface Finding {
  /** Where it stands. */
  t: string;
  text: string;
  /** Without what it says is not there. */
  found: string;
  /** How probable it is that it speaks of each section. */
  shares: readonly number[];
}

/** Of what stands before the description only a comparison tells what is found now: «грыжа L4-L5 уменьшилась». */
const tellsOfNow = ({ t, text }: Finding): boolean =>
  !PREAMBLE.includes(t) || (t === COMPARISON && wordsOf(text).some(isFinding));
/** What was removed is not there now. Why the study was made tells of nothing found. */
const REMOVED = /эктоми|удал|после/i;

/** What is so now. */
function foundNow(finding: Finding): Finding | [] {
  if (tellsOfNow(finding)) return finding;
  const removed = clausesOf(finding.found).filter((clause) => REMOVED.test(clause));
  return removed.length ? { ...finding, found: removed.join('') } : [];
}

/** How surely a finding makes a ready sentence of another section untrue. */
function denies(finding: Finding, t: string, at: number, sentence: string, denials: readonly Denial[]): number {
  const segment = segmentLevel(t);
  const told = segment ? toldOfSegment(finding.t, finding.found, segment) : finding.found;
  if (!told) return Number.NEGATIVE_INFINITY;
  const isDenied = denials.some((one) => one.says === finding.text && one.t === t && sentence.includes(one.word));
  return isDenied ? Number.POSITIVE_INFINITY : contradiction(told, t, sentence, finding.shares[at] ?? 0);
}

/** «Слуховые проходы симметричные» tells nothing of the brain stem, which the same section describes. */
function tellsOfOther(said: string, title: string, ready: string): boolean {
  const stemsOf = (text: string) => wordsOf(text).flatMap((word) => (word.length > 3 ? word.slice(0, 4) : []));
  const named = stemsOf(`${title} ${ready}`);
  // «Обычных размеров, структура однородная» speaks of the whole section.
  const isOfPart = tellsNothing(said) && wordsOf(clausesOf(said)[0]!).some(isStructure);
  if (!isOfPart || stemsOf(wordedLike(said, title)).some((stem) => named.includes(stem))) return false;
  // «Рёбра целы»: what is found there would make «переломов не выявлено» untrue.
  return contradiction(wordsOf(said).filter(isStructure).join(' '), title, ready, 1) <= UNTRUE;
}

type Placed = Pick<RoutingPlan, 'items' | 'unclear'>;
let latest: { key: string; placed: Placed } | undefined;

/** The free dictation as a draft would place it. */
function placed(sections: DraftSection[], raw: string): Placed {
  const key = [raw.trim(), ...sections.map(({ t }) => t)].join('\n');
  if (latest?.key !== key) latest = { key, placed: raw.trim() ? plan(sections, raw) : { items: [], unclear: [] } };
  return latest.placed;
}

export type JudgedReport = Pick<OpenReport, 'sections' | 'asm' | 'raw' | 'results'>;

/** For each section the sentences of its template part; none where that is switched off or replaced by a draft. */
export function judgeTemplate(
  report: JudgedReport,
  template: ReportTemplate | undefined,
  confirmed?: ConfirmedContent,
): TemplateSentence[][] {
  const { sections, asm, raw } = report;
  const { said: written, denials } = saidBesideResults(report, template);
  const known = knownSections(sections, template);
  const reader = readerOf(known);
  // What was accepted in the assistant counts as said.
  const said = sections.map(({ k, before }, i) => {
    const own = (k && !before && confirmed?.[k]) || written[i]!;
    return i === confirmed?.section ? `${own}\n${confirmed.text}` : own;
  });
  const findingsIn = (text: string, at: number): Finding[] => {
    const { t, k } = sections[at]!;
    // What the conclusion tells was found as well. What is advised was not.
    if (k === 'rec') return [];
    return sentencesOf(text).flatMap((one) => {
      const found = foundIn(one);
      return deniesNothing(one) ? [] : { t, text: one, found, shares: concerns(found, reader) };
    });
  };
  // What waits for a draft, or found no section, was said all the same.
  const waiting = asm ? { items: [], unclear: asm.unclear } : placed(known, raw);
  const found = [...said.flatMap(findingsIn), ...waiting.items.flatMap(({ to, text }) => findingsIn(text, to))];
  const described = sections.map((_, i) => [
    ...sentencesOf(said[i]!),
    ...waiting.items.flatMap(({ to, text }) => (to === i ? text : [])),
  ]);
  const findings = found.flatMap(foundNow);
  const unplaced = waiting.unclear.flatMap(sentencesOf).find((text) => !saysNormal(text));

  return sections.map((section, i) => {
    const isPreamble = PREAMBLE.includes(section.t);
    if (section.off || (section.before && !isPreamble)) return [];
    const source = stockOf(section, template);
    const stock = source === undefined ? undefined : sentencesOfStock(source);
    const repeated = sentencesOf(said[i]!).map((text) => ` ${norm(text)} `);
    const isConclusion = section.k === 'concl';
    const isDescription = !section.k && !isPreamble;
    const isMethod = section.t === TITLES.method;
    const sentences = settledSentences(section, template);
    // The conclusion of a built-in template may itself tell of findings; that of an own one was another patient's.
    const tellsOfFindings = isConclusion && !template?.user && sentences.every(({ text }) => !saysNormal(text));
    // What to do about a finding only the doctor can tell, and his own template tells it for him.
    const isForAny = isConclusion ? !tellsOfFindings : section.k === 'rec' && !template?.user;
    /** What speaks most against a ready sentence: it denies that, or no sentence of the conclusion tells of it. */
    const against = (notation: string) =>
      (isDescription || tellsOfFindings ? findings : [])
        .map((one) => ({ text: one.text, surely: denies(one, section.t, i, notation, denials) }))
        .reduce((most, one) => (one.surely > most.surely ? one : most), { text: '', surely: Number.NEGATIVE_INFINITY });
    const conclusion = tellsOfFindings ? against(sentences.map(({ notation }) => notation).join(' ')) : undefined;
    return sentences.map(({ text, ...sentence }) => {
      const { pieces, notation } = sentence;
      const decided = section.stays?.[notation];
      // What the doctor typed, chose or measured is never dropped unasked.
      const isWritten = stock !== undefined && !stock.has(notation);
      const isOwn = isWritten || pieces.some(isPicked);
      const hasMeasured = pieces.some((piece) => isMeasured(piece) && !said[i]!.includes(exactText([piece])));
      const again = repeated.find((one) => one.includes(` ${norm(text)} `) || (isMethod && namesSameStudy(one, text)));
      const told =
        isMethod && !isWritten && decided === undefined
          ? toldOfMethod(pieces, sentence.cuts, said[i]!, [raw, ...said.filter((_, at) => sections[at]!.k !== 'rec')])
          : [];
      const { text: finding, surely } = conclusion ?? against(notation);
      const anyFinding = found.find((one) => tellsOfNow(one) && !saysNormal(one.text))?.text ?? unplaced;
      const denial = isForAny ? anyFinding : surely > UNTRUE ? finding : undefined;
      // What the doctor says of a section takes the place of what the template says of it, but not of its other parts, if these are normal.
      const isOther =
        isDescription && saysNormal(text) && described[i]!.every((one) => tellsOfOther(one, section.t, text));
      const instead = !isPreamble ? ((isOther ? undefined : described[i]![0]) ?? denial) : undefined;
      const because = isOwn ? '' : (instead ?? again ?? '');
      const isDenied = decided === undefined ? because !== '' : !decided;
      const struck = isDenied && !(decided === undefined && hasMeasured);
      const lacksConclusion = struck && isConclusion && decided === undefined && !said[i]!.trim();
      return {
        ...sentence,
        cuts: apart([...sentence.cuts, ...told, ...(isDenied && !struck ? rangesOf(lettersOf(pieces), DENIAL) : [])]),
        asks: struck ? lacksConclusion : sentence.asks && !decided,
        struck,
        because,
        isOwn: isOwn || pieces.some(isMeasured),
        isDoubtful: decided === undefined && !isOwn && !because && surely > DOUBTFUL,
      };
    });
  });
}

type Leaving = Pick<TemplateSentence, 'pieces' | 'cuts'> & { struck?: boolean };

/** What a section's ready text says when it leaves the panel. */
export const readyTextLeaving = (sentences: readonly Leaving[]): string =>
  tidyText(sentences.map((sentence) => (sentence.struck ? '' : leavingText(sentence))).join(''));

/** The same while nothing is struck: only without the numbers that nobody measured and the choices that nobody made. */
export const filledText = (section: ReportSection, template: ReportTemplate | undefined): string =>
  readyTextLeaving(settledSentences(section, template));

export const hasGaps = (section: ReportSection, template: ReportTemplate | undefined): boolean =>
  settledSentences(section, template).some(({ asks }) => asks);
