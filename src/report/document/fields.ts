/** The numbers and choices that stand between the words of a report. */
import type { Node } from 'prosemirror-model';
import { type Choice, isChoice, isSlot, type Piece } from '../editor/markup.ts';
import type { Slot } from '../editor/slot.ts';
import type { StudyReport } from '../editor/state.ts';
import { type By, send } from './changes.ts';
import { schema } from './schema.ts';

export interface Field<V> {
  /** It keeps its place when its value changes. */
  at: number;
  value: V;
  /** Index of the section. */
  section: number;
  /** In the template's text. */
  isReady: boolean;
  /** The text behind it, up to the next field. */
  behind: string;
}

function fieldsIn<V extends Piece>(doc: Node, isWanted: (piece: Piece) => piece is V): Field<V>[] {
  const fields: Field<V>[] = [];
  doc.descendants((node, at, parent, index) => {
    const value = (node.attrs.piece ?? '') as Piece;
    if (!isWanted(value)) return;
    fields.push({
      at,
      value,
      section: doc.resolve(at).index(0),
      isReady: parent!.type === schema.nodes.ready,
      behind: parent!.maybeChild(index + 1)?.textContent ?? '',
    });
  });
  return fields;
}

export const slotsIn = ({ state }: StudyReport): Field<Slot>[] => fieldsIn(state.doc, isSlot);
export const choicesIn = ({ state }: StudyReport): Field<Choice>[] => fieldsIn(state.doc, isChoice);

export const slotAt = ({ state }: StudyReport, at: number): Slot | undefined => state.doc.nodeAt(at)?.attrs.piece;
export const choiceAt = ({ state }: StudyReport, at: number): Choice | undefined => state.doc.nodeAt(at)?.attrs.piece;

const setField = (held: StudyReport, at: number, piece: Piece, by?: By): void =>
  send(held, held.state.tr.setNodeMarkup(at, null, { piece }), by);
export const setSlot: (held: StudyReport, at: number, slot: Slot, by?: By) => void = setField;
export const setChoice: (held: StudyReport, at: number, choice: Choice, by?: By) => void = setField;
