/** Measurements into the number slots of the active section, or onto the button where they wait. */
import type { ReportMeasure } from '../../base/records/report.ts';
import { quoted } from '../../i18n/language.ts';
import { endFinding, takeSize } from '../assistant/column/phrases.ts';
import { asOneStep, isTypedLast, send } from '../document/changes.ts';
import { type Field, fieldsIn, setField } from '../document/fields.ts';
import { contentOf } from '../document/schema.ts';
import { writeOn } from '../document/view.ts';
import { gapFor } from '../drafting/calculated.ts';
import { isOpen, tell, ui } from '../elements/elements.ts';
import { sizeIntoSections } from './dictatedSections.ts';
import { addToPhrase } from './freeDictation.ts';
import { caretForNumber, insertText } from './insertText.ts';
import { isSlot } from './markup.ts';
import { reveal, sectionBlock } from './sections.ts';
import { isLikely, measuredSlot, measureText, type Slot, slotText, takes, withMeasure, withoutLast } from './slot.ts';
import { activeSection, isDrafted, isFree, isSimple, panel } from './state.ts';
import { isStruck } from './struckText.ts';

export function drawWaiting(): void {
  const waiting = panel.shown?.waiting;
  ui.waiting.hidden = !waiting;
  if (waiting) ui.waiting.textContent = `Вставить ${measureText(waiting)}`;
}

/** The one that the doctor clicked, else the first free one whose example is of the same order. */
function slotFor(measure: ReportMeasure): Field<Slot> | undefined {
  if (!ui.sections.checkVisibility() || isDrafted() || activeSection()?.off) return undefined;
  const slots = fieldsIn(panel.shown!, isSlot).filter(
    ({ section, value }) => section === panel.active && takes(value, measure),
  );
  // In the simple window the doctor dictates what was measured, and the number belongs to those words.
  const clicked = slots.find(({ value }) => value.target);
  if (clicked || isSimple()) return clicked;
  // What was said in place of the ready text is what was measured.
  return slots.find(({ value, isReady, at }) => isReady && isLikely(value, measure) && !isStruck(panel.active, at));
}

/** It went into a free number of the ready text by itself. */
let filled: ReportMeasure | undefined;

/** «Вставь размер» behind a finding says that the last measurement belongs there, and not to the ready text. */
function takeFromReady(): void {
  const shown = panel.shown!;
  const id = filled?.ref.marks?.[0]?.id;
  const field = fieldsIn(shown, isSlot).find(
    ({ isReady, value }) => isReady && id && value.ref?.marks?.at(-1)?.id === id,
  );
  if (!filled || !field) return;
  setField(shown, field.at, withoutLast(field.value));
  shown.waiting = filled;
}

/** Where the first such size is missing in the dictated words. */
function fillGap(measure: ReportMeasure): boolean {
  const { tr, doc } = panel.shown!.state;
  const gap = gapFor(measure.angle ? '°' : ' мм');
  let from: number | undefined;
  doc.descendants((node, at) => {
    const index = node.text?.indexOf(gap) ?? -1;
    if (index >= 0) from ??= at + index;
  });
  if (from === undefined) return false;
  send(panel.shown!, tr.replaceWith(from, from + gap.length, contentOf([measuredSlot(measure)])));
  return true;
}

export function receiveMeasurement(measure: ReportMeasure): boolean {
  const { shown } = panel;
  const section = activeSection();
  if (!isOpen() || !shown || !section || shown.key !== measure.study) return false;
  if (fillGap(measure) || (!isDrafted() && takeSize(measure))) return true;

  const field = slotFor(measure);
  if (!field) {
    shown.waiting = measure;
    drawWaiting();
    return true;
  }
  const slot = withMeasure(field.value, measure);
  if (!field.value.target) filled = measure;
  // The rest of a size that the doctor pointed at belongs there too, not into an earlier free slot.
  setField(shown, field.at, { ...slot, target: field.value.target && takes(slot, measure) });
  tell(`Измерение ${slotText(slot)} вставлено в описание: ${quoted(section.t)}`);
  return true;
}

/** False where nothing was measured. */
export const insertLast = (): boolean => asOneStep(insertWaiting);

/** Who was typing goes on behind the number. The button goes with it, and the letters would press the keys of the images. */
export function insertByButton(): void {
  const isWriting = isTypedLast() && caretForNumber() !== undefined;
  insertLast();
  if (isWriting) writeOn();
}

function insertWaiting(): boolean {
  const { shown } = panel;
  if (shown && !shown.waiting && !isDrafted()) takeFromReady();
  if (!shown?.waiting) return false;
  const { report, waiting } = shown;
  if (!isDrafted() && takeSize(waiting)) {
    shown.waiting = null;
    drawWaiting();
    return true;
  }
  const caret = caretForNumber();
  const joinsPhrase = isFree() && !caret;
  // What was said before a draft stands in the draft by now.
  if (joinsPhrase && report.raw.trim() === (report.asm?.rawBase ?? '')) {
    tell(report.asm ? 'Поставьте курсор в текст, к которому относится измерение' : 'Сначала назовите то, что измерено');
    return true;
  }
  if (!isDrafted()) endFinding();
  shown.waiting = null;
  drawWaiting();
  const slot = measuredSlot(waiting);
  if (joinsPhrase) addToPhrase(slot);
  else if (isDrafted() || caret === 'text' || !sizeIntoSections(slot))
    insertText(slot, { atCaret: caret !== undefined });
  reveal(sectionBlock());
  return true;
}
