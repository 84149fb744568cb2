/** The numbers and choices that stand between the words of a report. */
import type { Piece } from '../editor/markup.ts';
import type { StudyReport } from '../editor/state.ts';
import { type By, send } from './changes.ts';
import { sectionAt } from './records.ts';
import { schema } from './schema.ts';

export interface Field<V> {
  /** It keeps its place when its value changes. */
  at: number;
  value: V;
  /** Index of the section; -1 in the free dictation. */
  section: number;
  /** In the template's text. */
  isReady: boolean;
  /** The text behind it, up to the next field. */
  behind: string;
}

export function fieldsIn<V extends Piece>(
  { state: { doc } }: StudyReport,
  isWanted: (piece: Piece) => piece is V,
): Field<V>[] {
  const fields: Field<V>[] = [];
  doc.descendants((node, at, parent, index) => {
    const value = (node.attrs.piece ?? '') as Piece;
    if (!isWanted(value)) return;
    fields.push({
      at,
      value,
      section: sectionAt(doc.resolve(at)),
      isReady: parent!.type === schema.nodes.ready,
      behind: parent!.maybeChild(index + 1)?.textContent ?? '',
    });
  });
  return fields;
}

export const fieldAt = <V extends Piece>({ state }: StudyReport, at: number): V => state.doc.nodeAt(at)!.attrs.piece;

export const setField = (held: StudyReport, at: number, piece: Piece, by?: By): void =>
  send(held, held.state.tr.setNodeMarkup(at, null, { piece }), by);
