/**
 * What the first window of a pair gives the second one to show. When the doctor turns to another study, both do: the
 * second screen never shows the last patient beside the new one.
 */
import { latestOnly } from '../../../base/latestOnly.ts';
import type { MonitorRequest } from '../../../base/records/monitors.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { keyOfStudy } from '../../../dicom/recognising/samePatient.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { patientSeries, studiesInView, studyOf } from '../../display/openStudies.ts';
import { studyBeingRead } from '../../studies/session/readingOrder.ts';
import { linkedKinds } from '../links/linkState.ts';
import { monitorLink } from './monitorLink.ts';

/** The keys of the study that was being read here and of the one that the second window got then; empty for none. */
let given = { beside: '', study: '' };
/** This window waits for another study. */
let waiting = false;
const reads = latestOnly();
/** The viewports are being given to another study as a whole. */
let turning = false;

/** What the doctor most likely wants beside the active series. Another patient's may stand in the other viewports. */
export function otherSeries(): SeriesRecord | undefined {
  const own = app.active?.series;
  const study = studyOf(own);
  const patient = patientSeries();
  return (
    app.compare?.pair.find(({ series }) => series && studyOf(series) !== study)?.series ??
    app.viewports.find(({ series }) => series && series !== own && patient.includes(series))?.series ??
    study?.series.find((series) => series !== own && !series.localizer) ??
    own ??
    undefined
  );
}

/** For a second window that is about to show it. */
export function requestForSecond(): MonitorRequest | undefined {
  const reading = studyBeingRead();
  const series = otherSeries();
  const study = studyOf(series);
  given = { beside: reading ? keyOfStudy(reading) : '', study: study ? keyOfStudy(study) : '' };
  if (!series || !study) return undefined;
  const paths = study.series.flatMap(({ images }) => images.flatMap(({ filePath }) => filePath || []));
  const { hideName } = app;
  return { files: [...new Set(paths)], study: study.uid, series: series.uid, links: linkedKinds(), hideName };
}

const openStudy = (key: string) => app.studies.find((study) => keyOfStudy(study) === key);

/** A series of the patient's other study may come here while the second screen keeps what it is compared with. */
function isStillBeside(): boolean {
  const reading = studyBeingRead();
  // A viewport that was emptied turns to nobody.
  if (!reading) return app.studies.length > 0 || !given.study;
  const before = openStudy(given.beside);
  const there = openStudy(given.study);
  if (!before || !there) return false;
  const own = app.patients.find(({ studies }) => studies.includes(reading))?.studies ?? [];
  // Another patient's is there only while it is compared here.
  if (!own.includes(there) && !studiesInView().includes(there)) return false;
  return turning ? before === reading : own.includes(before);
}

function follow(): void {
  // A study that is still being read from its files would come there in part.
  if (waiting || app.opening || !monitorLink.paired || monitorLink.secondary) return;
  if (!isStillBeside()) monitorLink.turn(requestForSecond());
}

/** Neither window shows anybody until the study that was asked for has been read. */
export async function emptyUntil(read: Promise<unknown>): Promise<void> {
  const isLast = reads.begin();
  waiting = true;
  given = { beside: '', study: '' };
  monitorLink.turn(undefined);
  await read.finally(() => {
    if (!isLast()) return;
    waiting = false;
    follow();
  });
}

export function followStudy(): void {
  viewerEvents.on('beforeTurningAway', () => {
    turning = true;
    // That happens at once, or not at all.
    setTimeout(() => {
      turning = false;
    });
  });
  viewerEvents.on('shownChanged', follow);
}
