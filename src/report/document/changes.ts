/**
 * The only way to change a report. What the doctor does is one step of undo, with all that follows from it by itself; what the
 * program corrects later is none, and the doctor's steps go round it.
 */
import { closeHistory, history, redo, undo } from 'prosemirror-history';
import { EditorState, TextSelection, type Transaction } from 'prosemirror-state';
import { Transform } from 'prosemirror-transform';
import { createEmitter } from '../../base/events.ts';
import { noVoice, type OpenReport } from '../editor/openReport.ts';
import { markStoredResults } from '../editor/results.ts';
import type { StudyReport } from '../editor/state.ts';
import { documentOf, type Place, recordsOf, writeRecords } from './records.ts';
import { schema } from './schema.ts';

export const documentEvents = createEmitter<{
  /** At once, for the view of it. */
  applied: [held: StudyReport, tr: Transaction];
  /** The doctor has typed in a section, or moved the caret there. */
  moved: [section: number];
  /** The doctor has changed the text of a section, by keys or by voice. */
  written: [held: StudyReport, section: number];
  /** He has dragged something into a text; `moved` is where it came from, if it is to leave that place. */
  dropped: [data: DataTransfer, at: Place, moved?: Place];
  /** He has accepted a conclusion of all that the description says. */
  concluded: [held: StudyReport];
  /** Once a step is through. What listeners change belongs to the same step. */
  edited: [held: StudyReport, by: By];
}>();

/**
 * The doctor can take a change back; the program's correction stays where he does. A change for the screen is none of the
 * report: by itself it is no reason to save.
 */
export type By = (typeof MEANING)[number];
/** The later ones mean more. */
const MEANING = ['screen', 'program', 'doctor'] as const;

const MOST_STEPS = 60;
/** A pause after which typing begins a new step. */
const PAUSE_MS = 1500;
const plugins = [history({ depth: MOST_STEPS, newGroupDelay: PAUSE_MS })];

export const openDocument = (key: string, uid: string, report: OpenReport, updated = 0): StudyReport => ({
  key,
  uid,
  state: EditorState.create({ schema, doc: markStoredResults(new Transform(documentOf(report))).doc, plugins }),
  get report() {
    return recordsOf(this.state.doc);
  },
  stored: report,
  updated,
  unsaved: false,
  waiting: null,
  voice: noVoice(),
  wordFrames: new Set(),
});

/** The step that is being made: its last change by the doctor, the reports that it has changed, and by whom that is told now. */
let step: { last?: Transaction; edited: Map<StudyReport, By>; by?: By } | null = null;
/** Letters go on with the step of letters before them, and with no other. */
let isTyping = false;
/** The doctor's last change was typed. */
export const isTypedLast = (): boolean => isTyping;

/** While `step` is set. */
function apply(held: StudyReport, tr: Transaction, by: By = 'doctor'): void {
  held.state = held.state.apply(tr);
  const before = step!.edited.get(held);
  if (tr.docChanged && (!before || MEANING.indexOf(by) > MEANING.indexOf(before))) step!.edited.set(held, by);
  documentEvents.emit('applied', held, tr);
}

/** Several changes that the doctor takes back at once. */
export function asOneStep<R>(work: () => R): R {
  if (step) return work();
  const edited = new Map<StudyReport, By>();
  const wasTyping = isTyping;
  step = { edited };
  isTyping = false;
  try {
    const result = work();
    isTyping = wasTyping && !edited.size;
    for (const [held, by] of edited) {
      // It comes again when a listener has changed it.
      edited.delete(held);
      step.by = by;
      documentEvents.emit('edited', held, by);
    }
    return result;
  } finally {
    step = null;
  }
}

/** What follows from a change is by the same. */
export function send(held: StudyReport, tr: Transaction, given?: By): void {
  if (!tr.docChanged) return;
  asOneStep(() => {
    const by = given ?? step!.by ?? 'doctor';
    if (by !== 'doctor') tr.setMeta('addToHistory', false);
    else if (step!.last) tr.setMeta('appendedTransaction', step!.last);
    else closeHistory(tr);
    if (by === 'doctor') step!.last = tr;
    apply(held, tr, by);
  });
}

/** What the doctor types, deletes and selects. `section` is that with the caret, where this is the text itself. */
export function type(held: StudyReport, tr: Transaction, section?: number): void {
  // What is selected and cut, or written over, comes back by itself, however soon that was done.
  const goesOn = isTyping && held.state.selection.empty;
  asOneStep(() => {
    if (!goesOn && tr.docChanged) closeHistory(tr);
    if (tr.docChanged) step!.last = tr;
    apply(held, tr);
    if (section === undefined) return;
    documentEvents.emit('moved', section);
    if (tr.docChanged) documentEvents.emit('written', held, section);
  });
  isTyping = tr.docChanged || goesOn;
}

/** Lists and records may be changed; what they hold is shared with the steps before. */
const copied = <T extends object>(record: T): T =>
  Object.fromEntries(
    Object.entries(record).map(([name, value]) => [name, Array.isArray(value) ? [...value] : value]),
  ) as T;

function editable(report: OpenReport): OpenReport {
  const { sections, asm } = report;
  return { ...copied(report), sections: sections.map((section) => ({ ...section })), asm: asm && copied(asm) };
}

/**
 * Changes a report by its records: `edit` writes into a copy of them. What is being typed into a section's title
 * is one step as in the text itself.
 */
export function change(held: StudyReport, edit: (report: OpenReport) => unknown, by?: By | 'typing'): void {
  const report = editable(recordsOf(held.state.doc));
  edit(report);
  const { tr } = held.state;
  writeRecords(tr, report);
  if (by === 'typing') type(held, tr);
  else send(held, tr, by);
}

/** Another window's text is no step of this one, and the steps before would bring back what stood there before it. */
export function takeOver(held: StudyReport, report: OpenReport): void {
  asOneStep(() => {
    const { tr } = held.state;
    const { anchor, head } = tr.selection;
    writeRecords(tr, report);
    // What the other has written right behind the caret stays behind it, and the word that is being typed whole.
    const [$anchor, $head] = [anchor, head].map((at) => tr.doc.resolve(tr.mapping.map(at, -1)));
    tr.setSelection(TextSelection.between($anchor!, $head!));
    apply(held, tr, 'screen');
    const { doc, selection } = held.state;
    held.state = EditorState.create({ doc, selection, plugins });
    documentEvents.emit('applied', held, held.state.tr);
  });
}

/** False when there is no such step. */
export function goThroughSteps(held: StudyReport, back: boolean): boolean {
  let done = false;
  asOneStep(() => {
    done = (back ? undo : redo)(held.state, (tr) => {
      step!.last = tr;
      apply(held, tr);
    });
  });
  return done;
}
