/**
 * What a report is made of. A section has its title, what the doctor said or typed, and the template's ready text. Under review
 * a draft stands in place of the doctor's words, and these behind it. In each text stand words, measured numbers, choices, and
 * the passages of analysis programs.
 */
import { Fragment, type Mark, type Node, Schema } from 'prosemirror-model';
import type { Markup } from '../../base/records/report.ts';
import { addText, exactText, htmlOf, htmlOfRead, isPassage, type Passage, type Piece } from '../editor/markup.ts';

/** The texts of a section. */
export type Part = 'title' | 'before' | 'said' | 'ready';

/** Beside its texts a report has records that come back with undo, too. */
export const RECORDS = ['tpl', 'live', 'log', 'results', 'asm', 'voiceConflicts', 'openOrders', 'handedOut'] as const;

function elementOf(html: Markup): HTMLElement {
  const inert = document.createElement('template');
  inert.innerHTML = html;
  return document.importNode(inert.content.firstElementChild as HTMLElement, true);
}

const absent = { default: undefined };
const block = { isolating: true, selectable: false, toDOM: () => ['div', 0] as const };

export const schema = new Schema({
  nodes: {
    doc: { content: 'dictation section*' },
    section: { ...block, content: 'title before said ready', attrs: { record: { default: {} } } },
    title: { ...block, content: 'text*', marks: '' },
    /** Its record says whose the conclusion was; without a draft there is none. */
    before: { ...block, content: 'inline*', attrs: { record: absent } },
    said: { ...block, content: 'inline*' },
    ready: { ...block, content: 'inline*' },
    /** The free dictation, and the records. */
    dictation: {
      ...block,
      content: 'inline*',
      // `dictated` is for `dictatedSections.ts`.
      attrs: Object.fromEntries([...RECORDS, 'dictated'].map((name) => [name, absent])),
    },
    text: { group: 'inline' },
    line: { inline: true, group: 'inline', selectable: false, leafText: () => '\n', toDOM: () => ['br'] },
    /** A number or a choice. */
    field: {
      inline: true,
      group: 'inline',
      atom: true,
      selectable: false,
      draggable: false,
      attrs: { piece: {} },
      leafText: ({ attrs }) => exactText([attrs.piece as Piece]),
      toDOM: ({ attrs }) => elementOf(htmlOf([attrs.piece as Piece])),
    },
  },
  marks: {
    /** What the doctor writes behind a passage is no part of it. */
    passage: {
      attrs: { source: {}, given: {} },
      inclusive: false,
      toDOM: ({ attrs }) => [
        'span',
        { class: 'rep-result', 'data-source': attrs.source as string, 'data-given': attrs.given as string },
        0,
      ],
    },
  },
});

const { line, field } = schema.nodes;

function textNodes(text: string, marks: readonly Mark[] = []): Node[] {
  const lines = text.split(/\r?\n/);
  return lines.flatMap((run, i) => [
    ...(i ? [line!.create(null, null, marks)] : []),
    ...(run ? [schema.text(run, marks)] : []),
  ]);
}

function nodesOf(piece: Piece): Node[] {
  if (typeof piece === 'string') return textNodes(piece);
  if (!isPassage(piece)) return [field!.create({ piece })];
  const { source, given, text } = piece;
  return textNodes(text, [schema.mark('passage', { source, given })]);
}

export const contentOf = (pieces: readonly Piece[]): Fragment => Fragment.from(pieces.flatMap(nodesOf));

/** How many places a piece takes in the document. */
const sizeOf = (piece: Piece): number =>
  typeof piece === 'string' ? piece.length : isPassage(piece) ? piece.text.length : 1;

/** With one letter for each place. */
export const lettersIn = (node: Node, from = 0, to = node.content.size): string =>
  node.textBetween(from, to, undefined, ({ type }) => (type === line ? '\n' : '\ufffc'));

/** Where a character of the pieces' text stands in the document; within a field that is before it, or behind it for an end. */
export function placeInText(pieces: readonly Piece[], character: number, isEnd = false): number {
  let [place, left] = [0, character];
  for (const piece of pieces) {
    const { length } = exactText([piece]);
    if (left < length) return place + (sizeOf(piece) === length ? left : Number(isEnd && left > 0));
    left -= length;
    place += sizeOf(piece);
  }
  return place;
}

function addNode(pieces: Piece[], node: Node): void {
  const text = node.type === line ? '\n' : node.text!;
  const passage = node.marks[0]?.attrs as Omit<Passage, 'text'> | undefined;
  const piece = (node.attrs.piece as Piece | undefined) ?? (passage ? { ...passage, text } : text);
  const last = pieces.at(-1) ?? '';
  if (typeof piece === 'string') addText(pieces, piece);
  else if (isPassage(last) && isPassage(piece) && last.source === piece.source && last.given === piece.given)
    pieces.splice(-1, 1, { ...last, text: last.text + text });
  else pieces.push(piece);
}

/** Nodes never change, and neither does what is read of them: whoever compares two of them sees at once what is still the same. */
export function readOnce<N extends object, R>(read: (node: N) => R): (node: N) => R {
  const known = new WeakMap<N, R>();
  return (node) => {
    const result = known.get(node) ?? Object.freeze(read(node));
    known.set(node, result);
    return result;
  };
}

/** Of a text, or of a stretch of one. */
export const piecesIn = readOnce((text: Node | Fragment): readonly Piece[] => {
  const pieces: Piece[] = [];
  text.forEach((node) => {
    addNode(pieces, node);
  });
  return pieces;
});

export const markupOf = readOnce((text: Node): Markup => htmlOfRead(piecesIn(text)));

export const textNode = (type: Part | 'dictation', pieces: readonly Piece[], records?: object): Node =>
  schema.nodes[type]!.create({ ...records }, contentOf(pieces));
