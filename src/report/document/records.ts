/** A report as records, as files and the rest of the program know it: read from its document, and written into it. */
import { diffIndices } from 'node-diff3';
import { Fragment, type Node, type ResolvedPos } from 'prosemirror-model';
import { Selection, type Transaction } from 'prosemirror-state';
import { commonEnds } from '../../base/commonEnds.ts';
import { exactText, isMeasured, type Piece, piecesOf, tidyText } from '../editor/markup.ts';
import type { OpenReport, OpenSection } from '../editor/openReport.ts';
import { withKeptNumbers } from './keptNumbers.ts';
import { contentOf, markupOf, type Part, piecesIn, RECORDS, readOnce, schema, textNode } from './schema.ts';

type SectionRecord = Omit<OpenSection, 't' | 'before' | 'said' | 'tpl'>;

const dictationOf = (doc: Node): Node => doc.firstChild!;

/** The texts of these kinds in their order, with the places before them. */
export function textsIn(doc: Node, ...kinds: (Part | 'dictation')[]): { text: Node; at: number }[] {
  const texts: { text: Node; at: number }[] = [];
  doc.descendants((text, at) => {
    if (kinds.some((kind) => text.type.name === kind)) texts.push({ text, at });
    return !text.isTextblock;
  });
  return texts;
}

/** The index of the section around a place; -1 in the free dictation. */
export const sectionAt = ($place: ResolvedPos): number => $place.index(0) - 1;

/** A stretch of the text, from its first to its last character. */
export interface Place {
  from: number;
  to: number;
}

export function placeIn(doc: Node, section: number, part: Part): Place | undefined {
  const found = textsIn(doc, part)[section];
  return found && { from: found.at + 1, to: found.at + 1 + found.text.content.size };
}

const readSection = readOnce((section: Node): OpenSection => {
  const [title, before, said, ready] = section.children as [Node, Node, Node, Node];
  return {
    ...(section.attrs.record as SectionRecord),
    t: tidyText(title.textContent),
    ...(before.attrs.record && { before: { said: markupOf(before), ...before.attrs.record } }),
    said: markupOf(said),
    tpl: markupOf(ready),
  };
});

/** What a document says. Nobody writes into these records: `change` does that. */
export const recordsOf = readOnce((doc: Node): OpenReport => {
  const dictation = dictationOf(doc);
  const said = piecesIn(dictation);
  return {
    ...(Object.fromEntries(RECORDS.map((name) => [name, dictation.attrs[name]])) as Omit<
      OpenReport,
      'sections' | 'raw'
    >),
    sections: Object.freeze(doc.children.slice(1).map(readSection)) as OpenSection[],
    raw: exactText(said),
    ...(said.some(isMeasured) && { rawMarkup: markupOf(dictation) }),
  };
});

/** The markup counts unless the words were changed since. */
const piecesOfWords = (words: string, markup = ''): readonly Piece[] =>
  exactText(piecesOf(markup)) === words ? piecesOf(markup) : [words];

/** `dictated` is in no file. */
export const documentOf = ({ sections, raw, rawMarkup, ...records }: OpenReport, dictated?: unknown): Node =>
  schema.node('doc', null, [
    textNode('dictation', piecesOfWords(raw, rawMarkup), { ...records, dictated }),
    ...sections.map(({ t, before, said, tpl, ...record }) => {
      const { said: was = '', ...marks } = before ?? {};
      return schema.nodes.section!.create({ record }, [
        textNode('title', [t]),
        textNode('before', piecesOf(was), { record: before && marks }),
        textNode('said', piecesOf(said)),
        textNode('ready', piecesOf(tpl)),
      ]);
    }),
  ]);

export const setRecord = (tr: Transaction, name: string, value: unknown): Transaction =>
  tr.setNodeAttribute(0, name, value);

const isSame = (one: unknown, other: unknown) => one === other || JSON.stringify(one) === JSON.stringify(other);

/** Words that the program wrote have the measured numbers of the texts before. */
function withNumbers(node: Node, doc: Node): Node {
  const type = node.type.name;
  if (type === 'section') return node.copy(Fragment.from(node.children.map((part) => withNumbers(part, doc))));
  if (type === 'title' || type === 'ready') return node;
  // The free dictation is made of no other text.
  const texts = type === 'dictation' ? textsIn(doc, type) : textsIn(doc, 'before', 'said', 'ready', 'dictation');
  const before = texts.map(({ text }) => piecesIn(text));
  if (!before.some((pieces) => pieces.some(isMeasured))) return node;
  const own = piecesIn(node);
  // What stands there as measured is found already.
  const sources = before.map((pieces) =>
    pieces.map((piece) => (own.some((one) => isSame(one, piece)) ? exactText([piece]) : piece)),
  );
  const numbered = own.flatMap((piece) => (typeof piece === 'string' ? withKeptNumbers(piece, sources) : [piece]));
  return node.copy(contentOf(numbered));
}

/** The words of a text, what stands between them, and its other pieces, each with its place. */
function wordsOf(text: Node) {
  const words: { key: string; at: number }[] = [];
  text.forEach((node, offset) => {
    const key = JSON.stringify({ ...node.toJSON(), text: undefined });
    if (!node.isText) words.push({ key, at: offset });
    else
      for (const { 0: word, index } of node.text!.matchAll(/\s+|\S+/g))
        words.push({ key: key + word, at: offset + index });
  });
  return { keys: words.map(({ key }) => key), placeOf: (i: number) => words[i]?.at ?? text.content.size };
}

/** Replaces only the words that differ, so that the caret and all marks between them stay. */
export function writeText(tr: Transaction, at: number, was: Node, words: Node): void {
  // Blanks that are being typed at the ends of a title are none of it.
  const isRead = was.type.name === 'title' && tidyText(was.textContent) === words.textContent;
  if (isRead || was.content.eq(words.content)) return;
  const now = withNumbers(words, tr.before);
  const [old, next] = [wordsOf(was), wordsOf(now)];
  // From the end, so that the places before stay what they are.
  for (const { buffer1, buffer2 } of diffIndices(old.keys, next.keys).reverse()) {
    const [from, to] = [buffer1[0], buffer1[0] + buffer1[1]].map(old.placeOf) as [number, number];
    tr.replace(at + 1 + from, at + 1 + to, now.slice(next.placeOf(buffer2[0]), next.placeOf(buffer2[0] + buffer2[1])));
  }
}

/** Makes one node of another, at its place. */
function align(tr: Transaction, at: number, was: Node, now: Node): void {
  const $start = tr.doc.resolve(at + 1);
  if (was.isTextblock) writeText(tr, at, was, now);
  else if (was.childCount === now.childCount) {
    // From the end, so that the places before stay what they are.
    for (let i = was.childCount - 1; i >= 0; i--) align(tr, $start.posAtIndex(i), was.child(i), now.child(i));
  } else {
    const sections = was.children.slice(1);
    const kept = now.children.slice(1).map((section) => sections.find((one) => one.eq(section)) ?? section);
    const { head, end: tail } = commonEnds(sections, kept);
    const added = kept.slice(head, kept.length - tail).map((node) => withNumbers(node, tr.before));
    const [from, to] = [$start.posAtIndex(1 + head), $start.posAtIndex(was.childCount - tail)];
    const hasCaret = from < tr.selection.from && tr.selection.to < to;
    tr.replaceWith(from, to, added);
    // Else it would stand at the end of what came in their place.
    if (hasCaret) tr.setSelection(Selection.atStart(tr.doc));
    align(tr, 0, was.firstChild!, now.firstChild!);
  }
  for (const [name, value] of Object.entries(now.attrs))
    if (!isSame(value, was.attrs[name])) tr.setNodeAttribute(at, name, value);
}

/** Makes the document say what the records say. */
export const writeRecords = (tr: Transaction, now: OpenReport): void =>
  align(tr, -1, tr.doc, documentOf(now, dictationOf(tr.doc).attrs.dictated));
