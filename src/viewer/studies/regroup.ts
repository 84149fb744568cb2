/** The open studies, their patients and series, made anew from the window's images whenever these change. */

import type { ImageRecord } from '../../base/records/images.ts';
import type { PatientRecord, SeriesRecord } from '../../base/records/series.ts';
import type { SliceStack } from '../../base/records/volumes.ts';
import { groupImages } from '../../dicom/grouping/groupImages.ts';
import { keyOfStudy, studyKey, surelySamePatient } from '../../dicom/recognising/samePatient.ts';
import { volumeGeometry } from '../../volumes/volumeGeometry.ts';
import { app } from '../display/app.ts';
import { viewerEvents } from '../display/events.ts';
import { studiesOf, studyOf } from '../display/openStudies.ts';
import { checkShown } from '../display/shown.ts';
import { nativeStack } from '../display/viewport/nativeStack.ts';
import { rebuildPlane } from '../display/viewport/rebuildPlane.ts';
import type { Viewport } from '../display/viewport.ts';
import type { Draft } from '../measurements/draft.ts';
import { holdMeasures, placeMeasures } from '../measurements/lists/heldImages.ts';
import { dropDraft } from '../mouse/tools/pointByPoint.ts';
import { mergeBlocks } from './blocks/mergeBlocks.ts';
import { compareRegrouped } from './compare/comparison.ts';
import { keepUnchangedSeries } from './keepSeries.ts';

/** In the order in which studies take them. */
export const STUDY_COLOURS = ['#d1a36b', '#83bad8', '#88bd9d', '#b5a0d0', '#d694ab', '#c4bd7d'];

function countImages(): Map<string, number> {
  const counts = new Map<string, number>();
  for (const image of app.images) {
    const key = studyKey(image);
    counts.set(key, (counts.get(key) ?? 0) + 1);
  }
  return counts;
}

/**
 * Rebuilds the set. A study whose images stayed keeps its record, on which computed maps and their settings live; one
 * that got more images keeps the records of the series that these don't belong to.
 */
export function regroup(): void {
  const before = new Map(app.studies.map((study) => [keyOfStudy(study), study]));
  const counts = countImages();
  const grown = [...before].filter(([key, { imageCount }]) => counts.has(key) && counts.get(key) !== imageCount);
  const held = grown.map(([key, study]) => [key, holdMeasures(study)] as const);
  const taken = new Set([...before].filter(([key]) => counts.has(key)).map(([, { colour }]) => colour));
  app.studies = groupImages(app.images).map((fresh, place) => {
    const key = keyOfStudy(fresh);
    const old = before.get(key);
    const count = counts.get(key) ?? 0;
    const study = old?.imageCount === count ? old : fresh;
    if (study === fresh) {
      mergeBlocks(fresh);
      if (old) keepUnchangedSeries(fresh, old);
    }
    study.imageCount = count;
    study.colour =
      old?.colour ?? STUDY_COLOURS.find((colour) => !taken.has(colour)) ?? STUDY_COLOURS[place % STUDY_COLOURS.length]!;
    taken.add(study.colour);
    return study;
  });
  for (const [key, lists] of held) placeMeasures(app.studies.find((study) => keyOfStudy(study) === key)!, lists);
  app.patients = gatherPatients();
  checkShown();
  for (const viewport of app.viewports) followSeries(viewport);
  compareRegrouped();
  viewerEvents.emit('hangChanged');
}

/** People whose files have no identity left may share a key, and stay apart. */
function gatherPatients(): PatientRecord[] {
  const patients: PatientRecord[] = [];
  for (const study of app.studies) {
    const known = patients.find(({ studies }) => studies.every((other) => surelySamePatient(other, study)));
    if (known) {
      known.studies.push(study);
      continue;
    }
    const key = `${study.patientId}|${study.patientName}`;
    const free = patients.every((patient) => patient.key !== key);
    patients.push({ key: free ? key : `${key}|${keyOfStudy(study)}`, studies: [study] });
  }
  return patients;
}

/**
 * What a viewport shows stands in a new record when its study grew: the one that holds the shown image, or else has the
 * series' UID. Copies of a study may share these UIDs, so only the viewport's own study is asked.
 */
function followSeries(viewport: Viewport): void {
  const { series } = viewport;
  if (!series || studyOf(series)) return;
  const shown = viewport.orientation === 'native' ? viewport.image : null;
  const candidates = studiesOf(series.images.slice(0, 1)).flatMap((study) => study.series);
  const named = candidates.filter(({ uid }) => uid === series.uid);
  const holds = ({ images }: SeriesRecord) => images.some((image) => image === shown);
  follow(viewport, named.find(holds) ?? candidates.find(holds) ?? named[0], shown);
}

/** The doctor goes on with an unfinished shape on the images that it was begun on. */
function movedDraft(draft: Draft, stack: SliceStack, sliceNow: (slice: number) => number): Draft | null {
  const moved: Draft = { ...draft, slice: sliceNow(draft.slice) };
  if (draft.sl) moved.sl = draft.sl.map(sliceNow);
  if (draft._stack) moved._stack = stack;
  return [moved.slice, ...(moved.sl ?? [])].includes(-1) ? null : moved;
}

/** The viewport keeps its view, plane and slab on the new record of its series. */
function follow(viewport: Viewport, series: SeriesRecord | undefined, shown: ImageRecord | null): void {
  const { draft, series: before } = viewport;
  dropDraft(viewport, true);
  if (!series) {
    viewport.clear();
    return;
  }
  if (viewport.orientation === 'native' && viewport.slab.mode === 'none') {
    viewport.series = series;
    viewport.stack = nativeStack(series);
    const place = shown ? series.images.indexOf(shown) : -1;
    viewport.index = place >= 0 ? place : Math.min(viewport.index, series.images.length - 1);
    viewport.draft =
      draft && movedDraft(draft, viewport.stack, (slice) => series.images.indexOf(before!.images[slice]!));
  } else if (volumeGeometry(series)) {
    viewport.series = series;
    void rebuildPlane(viewport);
  } // New images may have made the series uneven: then its plane can't be reconstructed any more.
  else viewport.setSeries(series);
}
