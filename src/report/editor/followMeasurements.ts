/**
 * A number in the report follows its measurement on the images, in whatever window that is changed. One whose measurement
 * was removed stays, but no longer counts as measured.
 */
import type { Measurement } from '../../base/records/measurements.ts';
import type { MeasuredMark, MeasureRef } from '../../base/records/report.ts';
import { app } from '../../viewer/display/app.ts';
import { viewerEvents } from '../../viewer/display/events.ts';
import { hasReadNotes } from '../../viewer/notes/studyNotes.ts';
import { followSizes } from '../assistant/column/phrases.ts';
import { asOneStep, change, send } from '../document/changes.ts';
import { type Field, fieldsIn, setField } from '../document/fields.ts';
import { standing } from '../document/keptNumbers.ts';
import { contentOf } from '../document/schema.ts';
import { tell } from '../elements/elements.ts';
import { isSlot } from './markup.ts';
import { drawWaiting } from './measurements.ts';
import { valuesOf } from './measureOf.ts';
import { reportEvents } from './reportEvents.ts';
import { type Slot, slotText } from './slot.ts';
import { panel, type StudyReport } from './state.ts';

/** Values in millimetres or degrees, and the measurement that they follow. */
export interface Measured {
  vals: number[];
  ref?: MeasureRef;
}

/** Where each measurement has lain in this window. Older reports know it by its points, and it is moved in place. */
const places = new WeakMap<Measurement, Set<string>>();

const measurements = () => [...app.measures.values()].flat();

function remember(): void {
  for (const mark of measurements())
    places.set(mark, (places.get(mark) ?? new Set<string>()).add(JSON.stringify(mark.pts)));
}

function markOf({ id, pts }: MeasuredMark): Measurement | undefined {
  const all = measurements();
  if (id) return all.find((mark) => 'id' in mark && mark.id === id);
  const place = JSON.stringify(pts);
  return all.find(({ pts }) => JSON.stringify(pts) === place) ?? all.find((mark) => places.get(mark)?.has(place));
}

/** The same object when nothing has changed. Without `ref` the measurement is gone. */
function followed<V extends Measured>(value: V): V {
  const marks = value.ref?.marks;
  if (!value.ref || !marks) return value;
  const found = marks.map(markOf);
  if (found.every((mark, i) => mark && JSON.stringify(mark.pts) === JSON.stringify(marks[i]!.pts))) return value;

  let at = 0;
  const vals: number[] = [];
  for (const [i, { pts, count, spacing }] of marks.entries()) {
    const mark = found[i];
    const isMoved = mark && JSON.stringify(mark.pts) !== JSON.stringify(pts);
    const [colSpacing = 0, rowSpacing = 0] = spacing ?? [];
    const now = isMoved
      ? spacing && valuesOf({ colSpacing, rowSpacing }, mark)
      : mark && value.vals.slice(at, at + count);
    if (now?.length !== count) return { ...value, ref: undefined };
    vals.push(...now);
    at += count;
  }
  return { ...value, vals, ref: { ...value.ref, marks: marks.map((one, i) => ({ ...one, pts: found[i]!.pts })) } };
}

/** A draft goes on from the dictation as it reads by now. */
function renumberDraft(held: StudyReport, { at }: Field<Slot>, was: string, now: string): void {
  const { doc } = held.state;
  const line = doc.textBetween(doc.resolve(at).start(), at).split('\n').at(-1)!;
  const renumbered = (text: string) => text.replace(line + was, () => line + now);
  change(
    held,
    ({ asm }) =>
      asm &&
      Object.assign(asm, {
        said: renumbered(asm.said),
        rawBase: asm.rawBase && renumbered(asm.rawBase),
        speechParts: asm.speechParts.map(renumbered),
      }),
    'program',
  );
}

/** The history finds a text by its words, and the assistant concludes from it. */
function renumberLog(held: StudyReport, section: number, was: string, now: string): void {
  const renumbered = (text: string) => text.replace(standing(was), now);
  change(
    held,
    (report) => {
      report.log = report.log.map((entry) => {
        if (entry.sec !== section || !standing(was).test(entry.ins)) return entry;
        const concl = entry.concl && { ...entry.concl, text: renumbered(entry.concl.text) };
        return { ...entry, ins: renumbered(entry.ins), ...(concl && { concl }) };
      });
    },
    'program',
  );
}

/** In the template's text a lost measurement leaves its number, in the doctor's own it leaves his words. */
function followSlot(held: StudyReport, field: Field<Slot>, now: Slot): void {
  const { at, isReady, section, value } = field;
  if (section < 0) renumberDraft(held, field, slotText(value), slotText(now));
  else renumberLog(held, section, slotText(value), slotText(now));
  if (now.ref || isReady) setField(held, at, now, 'program');
  else send(held, held.state.tr.replaceWith(at, at + 1, contentOf([slotText(now)])), 'program');
}

function follow(): void {
  const { shown } = panel;
  if (!shown || !hasReadNotes(shown.uid)) return;
  let moved = '';
  let lost = '';
  asOneStep(() => {
    for (const field of fieldsIn(shown, isSlot).toReversed()) {
      const now = followed(field.value);
      if (now === field.value) continue;
      followSlot(shown, field, now);
      if (!now.ref) lost = slotText(now);
      else if (slotText(now) !== slotText(field.value)) moved = slotText(now);
    }
    if (shown.waiting) {
      const now = followed(shown.waiting);
      shown.waiting = now.ref ? now : null;
      drawWaiting();
    }
    moved = followSizes(followed) || moved;
  });
  remember();
  if (moved) tell(`Число в описании изменено вслед за измерением: ${moved}`);
  else if (lost) tell(`Измерения больше нет, число в описании осталось: ${lost}`);
}

export function startFollowing(): void {
  for (const event of ['measurementsEdited', 'measurementsRead'] as const) viewerEvents.on(event, follow);
  // An earlier state of the report may hold a number from before the line was moved.
  for (const event of ['replaced', 'shown'] as const) reportEvents.on(event, follow);
}
