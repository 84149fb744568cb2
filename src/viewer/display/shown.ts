/**
 * Whose images the window shows. Every change is told by `shownChanged`, whatever brought it about, once for all that
 * changed together and before anything is drawn. Whatever belongs to one patient, study or series follows that event.
 */
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { keyOfStudy } from '../../dicom/recognising/samePatient.ts';
import { app } from './app.ts';
import { viewerEvents } from './events.ts';
import { shownStudy, studiesInView } from './openStudies.ts';

export interface Shown {
  /** The one that the doctor works on. */
  study: StudyRecord | undefined;
  series: SeriesRecord | null;
  /** All that stand in viewports. */
  studies: readonly StudyRecord[];
  /** UID of the one that the window was turned to last. */
  lastRead: string | undefined;
  inViewports: readonly (SeriesRecord | null)[];
  open: readonly StudyRecord[];
}

const look = (): Shown => ({
  study: shownStudy(),
  series: app.active?.series ?? null,
  studies: studiesInView(),
  lastRead: app.readingOrder.at(-1),
  inViewports: app.viewports.map(({ series }) => series),
  open: app.studies,
});

const equal = (a: readonly unknown[], b: readonly unknown[]) =>
  a.length === b.length && a.every((one, place) => one === b[place]);

let told: Shown = { study: undefined, series: null, studies: [], lastRead: undefined, inViewports: [], open: [] };
let pending = false;

function tell(): void {
  pending = false;
  const before = told;
  told = look();
  const same = told.study === before.study && told.series === before.series && told.lastRead === before.lastRead;
  if (same && equal(told.inViewports, before.inViewports) && equal(told.open, before.open)) return;
  viewerEvents.emit('shownChanged', told, before);
}

/** Called by the window's state itself when it changes, so that no road to another patient can forget it. */
export function checkShown(): void {
  if (pending) return;
  pending = true;
  queueMicrotask(tell);
}

/** Images and panels leave together, so that nobody writes of one patient in the report of another. */
export function setAwaiting(on: boolean): void {
  app.awaiting = on;
  document.querySelector('.viewer-main')!.classList.toggle('awaiting', on);
  checkShown();
}

const keyOf = (study: StudyRecord | undefined) => study && keyOfStudy(study);

/** A study that has grown was there before. */
export function cameIntoView(now: Shown, before: Shown): StudyRecord[] {
  const keys = before.studies.map(keyOfStudy);
  return now.studies.filter((study) => !keys.includes(keyOfStudy(study)));
}

/** Follows the change to another study, not that of its record when it grows. */
export function onOtherStudy(follow: () => void): void {
  viewerEvents.on('shownChanged', (now, before) => {
    if (keyOf(now.study) !== keyOf(before.study)) follow();
  });
}

/** For an offer that speaks of the study being read. */
export function whileShown(study: StudyRecord): () => boolean {
  const key = keyOfStudy(study);
  return () => keyOf(shownStudy()) === key;
}
