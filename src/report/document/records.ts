/** A report as records, as files and the rest of the program know it: read from its document, and written into it. */
import type { Node } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { commonEnds } from '../../base/commonEnds.ts';
import type { KeptDraft } from '../../base/records/drafts.ts';
import type { Markup, ReportSection } from '../../base/records/report.ts';
import { exactText, isMeasured, isPassage, type Piece, piecesOf, textOf, tidyText } from '../editor/markup.ts';
import type { OpenReport } from '../editor/openReport.ts';
import { withKeptNumbers } from './keptNumbers.ts';
import { markupOf, type Part, piecesIn, RECORDS, readOnce, schema, textNode } from './schema.ts';

type DraftRecord = Omit<KeptDraft, 'secs' | 'markup'>;
type SectionRecord = Omit<ReportSection, 'said' | 'tpl'>;

/** Where a text knows more than its words. */
const knowsMore = (pieces: readonly Piece[]) => pieces.some((piece) => isMeasured(piece) || isPassage(piece));

export const partOf = (section: Node, part: Part): Node | undefined =>
  section.children.find(({ type }) => type.name === part);

export const sectionsOf = (doc: Node): readonly Node[] => doc.children.filter(({ type }) => type.name === 'section');
const dictationOf = (doc: Node): Node => doc.lastChild!;

const readSection = readOnce((section: Node): ReportSection => {
  const { t, ...record } = section.attrs.record as SectionRecord;
  return {
    ...record,
    t: partOf(section, 'title')!.textContent.replace(/\s+/g, ' ').trim() || t,
    said: markupOf(partOf(section, 'said')!),
    tpl: markupOf(partOf(section, 'ready')!),
  };
});

const lastDrafts = new WeakMap<DraftRecord, { texts: (Node | undefined)[]; draft: KeptDraft }>();

function readDraft(doc: Node): KeptDraft | null {
  const record = dictationOf(doc).attrs.draft as DraftRecord | undefined;
  if (!record) return null;
  const texts = sectionsOf(doc).map((section) => partOf(section, 'draft'));
  const last = lastDrafts.get(record);
  if (last && texts.length === last.texts.length && texts.every((text, i) => text === last.texts[i])) return last.draft;
  const inSections = <T>(read: (text: Node) => T | undefined): Record<number, T> =>
    Object.fromEntries(
      texts.flatMap((text, i) => {
        const value = text && read(text);
        return value === undefined ? [] : [[i, value]];
      }),
    );
  const markup = inSections((text) => (knowsMore(piecesIn(text)) ? markupOf(text) : undefined));
  const draft: KeptDraft = Object.freeze({
    ...record,
    secs: Object.freeze(inSections((text) => tidyText(exactText(piecesIn(text))))),
    ...(Object.keys(markup).length > 0 && { markup }),
  });
  lastDrafts.set(record, { texts, draft });
  return draft;
}

/** What a document says. Nobody writes into these records: `change` does that. */
export const recordsOf = readOnce((doc: Node): OpenReport => {
  const dictation = dictationOf(doc);
  const said = piecesIn(dictation);
  return {
    ...(Object.fromEntries(RECORDS.map((name) => [name, dictation.attrs[name]])) as Omit<
      OpenReport,
      'sections' | 'raw' | 'asm'
    >),
    sections: Object.freeze(sectionsOf(doc).map(readSection)) as ReportSection[],
    raw: exactText(said),
    ...(knowsMore(said) && { rawMarkup: markupOf(dictation) }),
    asm: readDraft(doc),
  };
});

/** The markup of a text that is stored as words as well, unless these were changed since by a program that knows no markup. */
const piecesOfText = (text: string, markup?: Markup): readonly Piece[] =>
  markup !== undefined && textOf(markup) === tidyText(text) ? piecesOf(markup) : [text];

export const draftPieces = ({ secs, markup }: KeptDraft, section: number): readonly Piece[] =>
  piecesOfText(secs[section] ?? '', markup?.[section]);

/** The texts of a section in their order. `wording` tells whether one is still the same. */
function textsOf({ sections, asm }: OpenReport, index: number) {
  const { t, said, tpl } = sections[index]!;
  const text = (part: Part, wording: string, pieces: () => readonly Piece[]) => ({ part, wording, pieces });
  const draft = asm?.secs[index];
  return [
    text('title', t, () => [t]),
    text('said', said, () => piecesOf(said)),
    ...(draft === undefined ? [] : [text('draft', `${asm!.markup?.[index]} ${draft}`, () => draftPieces(asm!, index))]),
    text('ready', tpl, () => piecesOf(tpl)),
  ];
}

/** `before` is the document that it takes the place of. Texts with the same words stay as they are, with their typed blanks. */
export function documentOf(report: OpenReport, before?: Node): Node {
  const was = before && recordsOf(before);
  const old = before ? sectionsOf(before) : [];
  const written = (text: Node) => (before && text.type.name !== 'ready' ? withNumbers(text, before) : text);
  const sections = report.sections.map((section, i) => {
    const known = was?.sections[i] ? textsOf(was, i) : [];
    const parts = textsOf(report, i).map(({ part, wording, pieces }) =>
      known.some((one) => one.part === part && one.wording === wording)
        ? partOf(old[i]!, part)!
        : written(textNode(part, pieces())),
    );
    const { said, tpl, ...record } = section;
    return schema.nodes.section!.create({ record }, parts);
  });
  const isSaid = was?.raw === report.raw && was.rawMarkup === report.rawMarkup;
  const said = isSaid
    ? dictationOf(before!)
    : written(textNode('dictation', piecesOfText(report.raw, report.rawMarkup)));
  const { secs, markup, ...draft } = report.asm ?? {};
  const records = {
    ...before?.lastChild?.attrs,
    ...Object.fromEntries(RECORDS.map((name) => [name, report[name]])),
    draft: report.asm ? draft : undefined,
  };
  return schema.node('doc', null, [...sections, schema.nodes.dictation!.create(records, said.content)]);
}

export const setRecord = (tr: Transaction, name: string, value: unknown): Transaction =>
  tr.setNodeAttribute(tr.doc.resolve(0).posAtIndex(tr.doc.childCount - 1), name, value);

const isSame = (one: unknown, other: unknown) => one === other || JSON.stringify(one) === JSON.stringify(other);

/** Replaces only what differs, so that the caret and all marks around it stay. */
function writeContent(tr: Transaction, at: number, was: Node, now: Node): void {
  const start = was.content.findDiffStart(now.content);
  const end = was.content.findDiffEnd(now.content);
  if (start === null || !end) return;
  // In «аа» and «ааа» the same letters count from both sides.
  const overlap = Math.max(0, start - Math.min(end.a, end.b));
  tr.replace(at + 1 + start, at + 1 + end.a + overlap, now.slice(start, end.b + overlap));
}

/** Makes one node of another, at its place. */
function align(tr: Transaction, at: number, was: Node, now: Node): void {
  if (was === now) return;
  const $start = tr.doc.resolve(at + 1);
  const types = ({ children }: Node) => children.map(({ type }) => type.name).join();
  if (was.isTextblock) writeContent(tr, at, was, now);
  else if (types(was) === types(now)) {
    // From the end, so that the places before stay what they are.
    for (let i = was.childCount - 1; i >= 0; i--) align(tr, $start.posAtIndex(i), was.child(i), now.child(i));
  } else {
    const { children } = was;
    const kept = now.children.map((child) => children.find((one) => one.eq(child)) ?? child);
    const { head, end: tail } = commonEnds(children, kept);
    tr.replaceWith(
      $start.posAtIndex(head),
      $start.posAtIndex(children.length - tail),
      kept.slice(head, kept.length - tail),
    );
  }
  for (const [name, value] of Object.entries(now.attrs))
    if (!isSame(value, was.attrs[name])) tr.setNodeAttribute(at, name, value);
}

/** Words that the program wrote have the measured numbers of the texts before. */
function withNumbers(text: Node, doc: Node): Node {
  const before = doc.children.flatMap((node) => (node.type.name === 'section' ? node.children : [node])).map(piecesIn);
  if (!before.some((pieces) => pieces.some(isMeasured))) return text;
  const own = piecesIn(text);
  // What stands there as measured is found already.
  const sources = before.map((pieces) =>
    pieces.map((piece) => (own.some((one) => isSame(one, piece)) ? exactText([piece]) : piece)),
  );
  return textNode(
    text.type.name as Part,
    own.flatMap((piece) => (typeof piece === 'string' ? withKeptNumbers(piece, sources) : [piece])),
  );
}

/** Makes the document say what the records say. */
export const writeRecords = (tr: Transaction, now: OpenReport): void => align(tr, -1, tr.doc, documentOf(now, tr.doc));

/** Other words for a section's title, or else for the free dictation. Its numbers stay measured where they still stand. */
export function writeWords(tr: Transaction, words: string, section?: number): void {
  const $start = tr.doc.resolve(0);
  const at = section === undefined ? $start.posAtIndex(tr.doc.childCount - 1) : $start.posAtIndex(section) + 1;
  const text = tr.doc.nodeAt(at)!;
  writeContent(tr, at, text, textNode(text.type.name as Part, withKeptNumbers(words, [piecesIn(text)])));
}
