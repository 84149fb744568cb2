/**
 * The template's sentences that can't stand beside what the doctor said. They stay on the screen, struck out, and stay
 * out of every text that leaves the panel. Nothing of this is stored but the doctor's own decisions: it follows the text.
 */
import { memoizeByText } from '../../base/memoizeByText.ts';
import type { SectionTexts } from '../../base/records/drafts.ts';
import type { ReportSection, ReportTemplate } from '../../base/records/report.ts';
import { type ClausePart, withoutDenied, withoutSaid } from '../language/denials/clauses.ts';
import {
  type Contradiction,
  contradiction,
  contradictsItself,
  overrules,
  type Statement,
  speaksOfSame,
} from '../language/denials/contradiction.ts';
import { saysAlready } from '../language/denials/repetition.ts';
import { sentencesOf } from '../language/forms.ts';
import {
  exactText,
  htmlOf,
  isChoice,
  isMeasured,
  isPicked,
  type Piece,
  piecesOf,
  piecesOfTemplate,
  textOf,
  tidyText,
} from './markup.ts';
import { type OpenReport, PREAMBLE } from './openReport.ts';
import { norm } from './phrases.ts';
import type { ConfirmedContent } from './sectionText.ts';
import { type Settled, settle, tidied } from './unfilled.ts';

export interface TemplateSentence extends Settled {
  /** With the white space after it. */
  pieces: Piece[];
  /** As a template is written. The doctor's decision about the sentence is stored under it. */
  notation: string;
  /** A doubtful one goes out, but the doctor is asked before. Of a cut one only some clauses go out. */
  state: '' | 'struck' | 'doubtful' | 'cut';
  /** What was said against it, or in its place. */
  because: string;
  /** It is struck because the doctor said the same. */
  repeats?: boolean;
}

const notationOf = (pieces: readonly Piece[]) => tidyText(exactText(pieces, 'notation'));
const ENDED = /[.!?]\s+$|\n\s*$/;
const SENTENCE_START = /(?<=[.!?]\s+|\n\s*)(?=\S)(?![а-яё])/;

function cutIntoSentences(pieces: readonly Piece[]): Piece[][] {
  const sentences: Piece[][] = [];
  for (const piece of pieces.flatMap((one): Piece[] => (typeof one === 'string' ? one.split(SENTENCE_START) : [one]))) {
    const last = sentences.at(-1);
    if (last && !ENDED.test(exactText(last.slice(-1)))) last.push(piece);
    else sentences.push([piece]);
  }
  return sentences;
}

/** A choice that is still open may come out either way. */
const readings = (pieces: readonly Piece[]): string[] =>
  [0, -1].map((option) =>
    tidyText(
      exactText(pieces.map((piece) => (isChoice(piece) && piece.chosen < 0 ? piece.options.at(option)! : piece))),
    ),
  );

interface Written extends Pick<TemplateSentence, 'pieces' | 'notation'> {
  /** The doctor typed or chose something in it. */
  own: boolean;
}

const stockOf = memoizeByText((text) => new Set(cutIntoSentences(piecesOfTemplate(text)).map(notationOf)));
const sentencesIn = memoizeByText((markup) =>
  cutIntoSentences(piecesOf(markup)).map((pieces) => ({ pieces, notation: notationOf(pieces) })),
);

function writtenIn(section: ReportSection, template: ReportTemplate | undefined): Written[] {
  const source = template?.sections.find(({ t }) => t === section.t);
  return sentencesIn(section.tpl).map((one) => {
    const isStock = !source || stockOf(source.x).has(one.notation);
    return { ...one, own: !isStock || one.pieces.some(isPicked) };
  });
}

/** A section whose title was edited may have any of its template's sentences. */
const stockText = ({ t }: ReportSection, { sections }: Pick<ReportTemplate, 'sections'> = { sections: [] }) =>
  sections.find((section) => section.t === t)?.x ?? sections.map(({ x }) => x).join('\n');

/** «Срединные структуры не смещены» makes the template's «Не смещены» a repetition. */
function saysAgain(said: string, sentence: string): boolean {
  const [spoken, stock] = [norm(said), norm(sentence)];
  const hasOneMore = stock.split(' ').length - spoken.split(' ').length <= 1;
  return ` ${spoken} `.includes(` ${stock} `) || (hasOneMore && ` ${stock} `.includes(` ${spoken} `));
}

const isJudged = ({ t, k }: ReportSection) => k !== 'rec' && !PREAMBLE.includes(t);

function cutTo(text: string, parts: ClausePart[]): Pick<TemplateSentence, 'leaving' | 'shown'> {
  const end = parts.at(-1)!.stands ? '' : /[.!]?\s*$/.exec(text)![0];
  const standing = parts.flatMap((part) => (part.stands ? [part.text] : [])).join('');
  return {
    leaving: tidied([standing + end]),
    shown: parts.map((part) => ({ pieces: [part.text], leaves: part.stands })),
  };
}

/** `left` is a draft's text that stays behind: it was said all the same. */
export interface JudgedReport extends Pick<OpenReport, 'sections' | 'asm' | 'raw'> {
  left?: SectionTexts;
}

/** For each section the sentences of its template part; none where that is switched off or replaced by a draft. */
export function judgeTemplate(
  { sections, asm, raw, left = {} }: JudgedReport,
  template: ReportTemplate | undefined,
  confirmed?: ConfirmedContent,
): TemplateSentence[][] {
  const written = sections.map((section, i) =>
    section.off || asm?.secs[i] !== undefined ? [] : writtenIn(section, template),
  );
  const said = sections.flatMap((section, i): (Statement & { of?: Written; staysBehind?: true })[] => {
    if (!isJudged(section)) return [];
    const { t, k } = section;
    const texts = [
      asm?.secs[i] ?? textOf(section.said),
      i === confirmed?.section ? confirmed.text : '',
      k && confirmed?.[k],
    ];
    const typed = written[i]!.filter(({ own }) => own).map((of) => ({ t, k, text: textOfPieces(of.pieces), of }));
    const behind = sentencesOf(left[i] ?? '').map((text) => ({ t, k, text, staysBehind: true as const }));
    return [...texts.flatMap((text) => sentencesOf(text ?? '')).map((text) => ({ t, k, text })), ...typed, ...behind];
  });

  // What the conclusion repeats was judged where it stands, with the level and the side of its section.
  const described = said.filter(({ k }) => !k).map(({ text }) => norm(text));
  const isRepeated = ({ k, text }: Statement) =>
    k === 'concl' && described.some((one) => one.includes(norm(text)) || norm(text).endsWith(one));
  said.splice(0, said.length, ...said.filter((one) => one.of || !isRepeated(one)));

  // Also what found no section was said.
  const unplaced = asm ? asm.unclear : [raw];
  said.push(...unplaced.flatMap(sentencesOf).map((text) => ({ t: '', text })));

  function judge(
    section: ReportSection,
    one: Written,
    { asks, leaving }: Settled,
  ): Pick<TemplateSentence, 'state' | 'because' | 'repeats'> {
    const decided = section.stays?.[one.notation];
    if (decided !== undefined || !isJudged(section)) return { state: decided === false ? 'struck' : '', because: '' };
    const texts = readings(one.pieces);
    let doubt = '';
    for (const remark of said) {
      if (remark.of === one) continue;
      const verdicts = texts.map((text): Contradiction => contradiction(remark, { t: section.t, k: section.k, text }));
      if (verdicts.includes('')) continue;
      // What the doctor typed, chose or measured is never dropped unasked.
      if (!one.own && !one.pieces.some(isMeasured) && !verdicts.includes('unsure'))
        return { state: 'struck', because: remark.text };
      doubt ||= remark.text;
    }
    // A measured «190 мм» beside «не увеличена»
    if (one.own || one.pieces.some(isMeasured))
      doubt ||= texts.find((text) => contradictsItself({ t: section.t, k: section.k, text })) ?? '';
    const left = readings(leaving);
    // «Определяется ⟨транссфинктерный⟩ свищевой ход» waited for what the doctor has said meanwhile.
    const waits = asks || one.pieces.some((piece) => isChoice(piece) && piece.auto === true);
    const same = said.find(
      ({ t, text, of, staysBehind }) =>
        t === section.t &&
        !of &&
        !staysBehind &&
        (waits ? texts : left).some((sentence) => (waits ? speaksOfSame : saysAgain)(text, sentence)),
    );
    if (same && !doubt && !one.own && !one.pieces.some(isMeasured))
      return { state: 'struck', because: same.text, repeats: true };
    return { state: doubt && 'doubtful', because: doubt };
  }

  const remarkSaying = (title: string, clause: string) =>
    said.find((one) => one.t === title && !one.of && !one.staysBehind && saysAlready(one, clause));

  /** Beside a cyst «Не увеличена, структура однородная» keeps its first half. */
  function cutDenied({ t, k }: ReportSection, { pieces }: Written): Pick<TemplateSentence, 'leaving' | 'shown'> | null {
    const [text = '', ...others] = pieces;
    if (typeof text !== 'string' || others.length > 0 || k) return null;
    const isDenied = (clause: string) => said.some((remark) => contradiction(remark, { t, k, text: clause }) !== '');
    const parts = withoutDenied(text, isDenied)?.map((part) => ({
      ...part,
      stands: part.stands && !remarkSaying(t, part.text),
    }));
    return parts?.some(({ stands }) => stands) ? cutTo(text, parts) : null;
  }

  /** «Селезёнка не увеличена» leaves the second half of «Не увеличена, структура однородная». */
  function cutSaid({ t, k }: ReportSection, { pieces }: Written, { leaving }: Settled): Partial<TemplateSentence> {
    const [text = '', ...others] = leaving;
    if (k || typeof text !== 'string' || others.length > 0) return {};
    const parts = withoutSaid(text, (clause) => remarkSaying(t, clause) !== undefined);
    const because = parts?.map((part) => remarkSaying(t, part.text)).find(Boolean)?.text;
    if (!parts || !because) return {};
    if (parts.every(({ stands }) => !stands)) return { state: 'struck', because, repeats: true };
    return pieces.length === 1 ? { ...cutTo(text, parts), state: 'cut', because } : {};
  }

  return sections.map((section, i) =>
    written[i]!.map((one) => {
      const settled = settle(one.pieces, stockText(section, template));
      const isLetGo = section.stays?.[one.notation] === true;
      const judged = judge(section, one, settled);
      const cut = judged.state === 'struck' && judged.because && !judged.repeats ? cutDenied(section, one) : null;
      return {
        ...one,
        ...settled,
        asks: settled.asks && !isLetGo,
        ...judged,
        ...(cut && { ...cut, state: 'cut' as const }),
        ...(!judged.state && section.stays?.[one.notation] === undefined && !one.own && cutSaid(section, one, settled)),
      };
    }),
  );
}

const textOfPieces = (pieces: readonly Piece[]) => tidyText(exactText(pieces));

/** What the doctor said in a section and later denied there. */
export function laterDenied({ t, said, stays }: ReportSection): string[] {
  const texts = sentencesOf(textOf(said));
  return texts.filter(
    (text, i) =>
      !stays?.[text] &&
      (contradictsItself({ t, text }) ||
        texts.slice(i + 1).some((later) => overrules({ t, text: later }, { t, text }))),
  );
}

/** The sections as they leave the panel. */
export const withoutDenials = (sections: readonly ReportSection[], judged: TemplateSentence[][]): ReportSection[] =>
  sections.map((section, i) =>
    judged[i]!.length
      ? {
          ...section,
          tpl: htmlOf(judged[i]!.flatMap(({ state, leaving }) => (state === 'struck' ? [] : leaving))),
        }
      : section,
  );

/** A section's template part without the numbers that nobody measured and the choices that nobody made. */
export const withoutUnfilled = (section: ReportSection, template: ReportTemplate | undefined): ReportSection => ({
  ...section,
  tpl: htmlOf(sentencesIn(section.tpl).flatMap(({ pieces }) => settle(pieces, stockText(section, template)).leaving)),
});

/**
 * A draft's text takes the place of the section's template part, but of no measurement: its sentence stays beside the
 * text, unless that has the number already.
 */
export function besideText(section: ReportSection, text: string): Pick<ReportSection, 'off' | 'stays'> {
  const sentences = sentencesIn(section.tpl);
  const isKept = ({ pieces }: { pieces: Piece[] }) =>
    pieces.some((piece) => isMeasured(piece) && !text.includes(exactText([piece])));
  if (section.off || !sentences.some(isKept)) return { off: true };
  const others = sentences.filter((one) => !isKept(one)).map(({ notation }) => [notation, false]);
  return { off: false, stays: { ...section.stays, ...Object.fromEntries(others) } };
}
