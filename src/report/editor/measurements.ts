/** Measurements into the number slots of the active section, or onto the button where they wait. */
import type { ReportMeasure } from '../../base/records/report.ts';
import { keyOfStudy } from '../../dicom/recognising/samePatient.ts';
import { app } from '../../viewer/display/app.ts';
import { isOpen, tell, ui } from '../elements/elements.ts';
import { extensions } from './extensions.ts';
import { insertText } from './insertText.ts';
import { readSlot, slotHtml } from './markup.ts';
import { changed } from './saving.ts';
import { reveal, sectionView } from './sections.ts';
import { measureText, slotText, takes } from './slot.ts';
import { activeSection, draftEditor, panel } from './state.ts';
import { snapshot } from './undo.ts';

export function drawWaiting(): void {
  const waiting = panel.shown?.waiting;
  ui.waiting.hidden = !waiting;
  if (waiting) ui.waiting.textContent = `Вставить ${waiting}`;
}

/** The one that the doctor clicked, else the first free one. */
function slotFor(measure: ReportMeasure): Element | undefined {
  const view = sectionView();
  if (!view || draftEditor() || activeSection()?.off) return undefined;
  const slots = [...view.block.querySelectorAll('.rslot.target'), ...view.tpl.querySelectorAll('.rslot')];
  return slots.find((element) => takes(readSlot(element), measure));
}

/** Studies without a UID are told apart by the series that was measured. */
function isOfShownStudy({ uid, ref }: ReportMeasure): boolean {
  const { shown } = panel;
  if (shown?.uid !== uid) return false;
  const study = app.studies.find((one) => keyOfStudy(one) === shown.key);
  return shown.key === uid || Boolean(study?.series.some((series) => series.uid === ref.seriesUid));
}

export function receiveMeasurement(measure: ReportMeasure): boolean {
  const section = activeSection();
  if (!isOpen() || !panel.shown || !section || !isOfShownStudy(measure)) return false;
  if (!draftEditor() && extensions.assistant?.takeSize(measure)) return true;

  const element = slotFor(measure);
  if (!element) {
    panel.shown.waiting = measureText(measure);
    drawWaiting();
    return true;
  }
  snapshot();
  const { tpl, vals } = readSlot(element);
  const slot = { tpl, vals: [...vals, ...measure.vals], ref: measure.ref };
  // The rest of a size that the doctor pointed at belongs there too, not into an earlier free slot.
  const target = element.classList.contains('target') && takes(slot, measure);
  element.outerHTML = slotHtml({ ...slot, target });
  changed();
  tell(`Измерение ${slotText(slot)} вставлено в описание: ${section.t}`);
  return true;
}

export function insertLast(): void {
  const { shown } = panel;
  if (!shown?.waiting) {
    tell('Сначала сделайте измерение');
    return;
  }
  snapshot();
  insertText(shown.waiting);
  reveal(sectionView()?.block);
  shown.waiting = '';
  drawWaiting();
  changed();
}
