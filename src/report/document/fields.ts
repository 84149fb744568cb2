/** The numbers and choices that stand between the words of a report. */
import type { Node } from 'prosemirror-model';
import { type Choice, exactText, type Piece } from '../editor/markup.ts';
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

function fieldsIn<V extends Slot | Choice>(doc: Node, name: 'slot' | 'choice'): Field<V>[] {
  const fields: Field<V>[] = [];
  doc.descendants((node, at, parent, index) => {
    if (node.type !== schema.nodes[name]) return;
    const next = parent!.maybeChild(index + 1);
    const { slot, choice } = next?.attrs ?? {};
    fields.push({
      at,
      value: node.attrs[name] as V,
      section: doc.resolve(at).index(0),
      isReady: parent!.type === schema.nodes.ready,
      behind: next?.text ?? exactText([slot, choice].filter(Boolean) as Piece[]),
    });
  });
  return fields;
}

export const slotsIn = ({ state }: StudyReport): Field<Slot>[] => fieldsIn(state.doc, 'slot');
export const choicesIn = ({ state }: StudyReport): Field<Choice>[] => fieldsIn(state.doc, 'choice');

export const slotAt = ({ state }: StudyReport, at: number): Slot | undefined => state.doc.nodeAt(at)?.attrs.slot;
export const choiceAt = ({ state }: StudyReport, at: number): Choice | undefined => state.doc.nodeAt(at)?.attrs.choice;

export const setSlot = (held: StudyReport, at: number, slot: Slot, by?: By): void =>
  send(held, held.state.tr.setNodeMarkup(at, null, { slot }), by);

export const setChoice = (held: StudyReport, at: number, choice: Choice, by?: By): void =>
  send(held, held.state.tr.setNodeMarkup(at, null, { choice }), by);
