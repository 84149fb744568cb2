/** The open studies, their patients and series, made anew from the window's images whenever these change. */
import { groupImages } from '../dicom/grouping/groupImages.ts';
import { app } from '../display/app.ts';
import type { Viewport } from '../display/viewport.ts';
import { nativeStack } from '../display/window/nativeStack.ts';
import { use } from '../kit/registry.ts';
import type { ImageRecord } from '../records/images.ts';
import type { PatientRecord, SeriesRecord, StudyRecord } from '../records/series.ts';

/** In the order in which studies take them. */
export const STUDY_COLOURS = ['#d1a36b', '#83bad8', '#88bd9d', '#b5a0d0', '#d694ab', '#c4bd7d'];

export const allSeries = (): SeriesRecord[] => app.studies.flatMap(({ series }) => series);

/**
 * Matches by object identity, not by uid, so a series record that a regroup has replaced belongs
 * to no study any more.
 */
export function studyOf(series: SeriesRecord | null | undefined): StudyRecord | undefined {
  return series ? app.studies.find((study) => study.series.includes(series)) : undefined;
}

/** The patient being read, or the first. */
export function currentPatient(): PatientRecord | undefined {
  const study = studyOf(app.active?.series);
  // With no series in the active viewport `study` is undefined, nothing matches, and the first
  // patient is taken; with no patients the result is undefined.
  return app.patients.find(({ studies }) => study && studies.includes(study)) ?? app.patients[0];
}

export const patientSeries = (): SeriesRecord[] => currentPatient()?.studies.flatMap(({ series }) => series) ?? [];

function countImages(): Map<string, number> {
  const counts = new Map<string, number>();
  for (const { studyUid } of app.images) counts.set(studyUid, (counts.get(studyUid) ?? 0) + 1);
  return counts;
}

/**
 * Rebuilds the set. `appendedStudy` names an open study that got more images: only its windows move.
 * A study whose images stayed keeps its record, on which computed maps and their settings live.
 */
export function regroup(appendedStudy?: string): void {
  // Must be read before `app.studies` is replaced below: it is the link from a uid to the old
  // record, its colour and its image count.
  const before = new Map(app.studies.map((study) => [study.uid, study]));
  const counts = countImages();
  // A study that has lost its last image is left out, so its colour is free for a new one.
  const taken = new Set([...before.values()].filter(({ uid }) => counts.has(uid)).map(({ colour }) => colour));
  app.studies = groupImages(app.images).map((fresh, place) => {
    const old = before.get(fresh.uid);
    const count = counts.get(fresh.uid) ?? 0;
    // The count stored by the previous regroup decides: at 120 then and 120 now the old record
    // stays, at 150 now the fresh one replaces it.
    const study = old?.imageCount === count ? old : fresh;
    if (study === fresh && old && fresh.uid === appendedStudy) keepUnchangedSeries(fresh, old);
    study.imageCount = count;
    // An open study keeps its colour, and a new one gets the first that is free. Once all six are
    // taken the place decides: a seventh study has place 6, and 6 % 6 gives the first colour
    // again.
    study.colour =
      old?.colour ?? STUDY_COLOURS.find((colour) => !taken.has(colour)) ?? STUDY_COLOURS[place % STUDY_COLOURS.length]!;
    // Marked within the same pass, so that two studies opened together get different colours while
    // free ones remain.
    taken.add(study.colour);
    return study;
  });
  // Reads `app.studies`, so it has to come after the assignment above.
  app.patients = gatherPatients();
  const appended = appendedStudy === undefined ? undefined : before.get(appendedStudy);
  for (const viewport of app.viewports) {
    if (!viewport.series) continue;
    if (appended) followAppended(viewport, appended);
    else
      follow(
        viewport,
        allSeries().findLast(({ uid }) => uid === viewport.series!.uid),
      );
  }
  // Comes last, when studies, patients and windows are already on the new records.
  use('compareRegrouped')?.();
}

declare module '../kit/registry.ts' {
  interface PageModules {
    /** A running comparison takes over the new study records, or ends. */
    compareRegrouped(): void;
  }
}

/**
 * The length is compared first because `every` walks only `a` and would miss images added at the
 * end of `b`.
 */
function sameImages(a: SeriesRecord, b: SeriesRecord): boolean {
  return a.images.length === b.images.length && a.images.every((image, i) => image === b.images[i]);
}

/**
 * A series that got no images keeps its old object, so `follow` finds it identical and leaves its
 * window alone.
 */
function keepUnchangedSeries(fresh: StudyRecord, old: StudyRecord): void {
  fresh.series = fresh.series.map(
    (series) => old.series.find((kept) => kept.uid === series.uid && sameImages(kept, series)) ?? series,
  );
}

function gatherPatients(): PatientRecord[] {
  const patients = new Map<string, PatientRecord>();
  for (const study of app.studies) {
    // Name and id count together: the same id under two names makes two patients. The map keeps
    // the order in which each patient's first study comes.
    const key = `${study.patientId}|${study.patientName}`;
    const patient = patients.get(key) ?? { key, studies: [] };
    patient.studies.push(study);
    patients.set(key, patient);
  }
  return [...patients.values()];
}

function followAppended(viewport: Viewport, old: StudyRecord): void {
  const { series } = viewport;
  // A window that shows another study is left as it is.
  if (!old.series.includes(series!)) return;
  const shown = viewport.orientation === 'native' ? viewport.image : null;
  const candidates = app.studies.find(({ uid }) => uid === old.uid)?.series ?? [];
  const holds = ({ images }: SeriesRecord) => !shown || images.includes(shown);
  // More images may change how the study is split into series. First choice is the same uid still
  // holding the image on screen, then whichever series holds that image now, then the same uid
  // without it.
  const found =
    candidates.find((one) => one.uid === series!.uid && holds(one)) ??
    (shown && candidates.find(holds)) ??
    candidates.find(({ uid }) => uid === series!.uid);
  if (found !== series) follow(viewport, found, shown);
}

/** The window keeps its view, plane and slab on the new record of its series. */
function follow(
  viewport: Viewport,
  series: SeriesRecord | undefined,
  shown: ImageRecord | null = viewport.image,
): void {
  if (series === viewport.series) return;
  if (!series) {
    viewport.clear();
    return;
  }
  // `shown` was settled on entry, while the viewport was still on its old series.
  viewport.series = series;
  if (viewport.orientation === 'native' && viewport.slab.mode === 'none') {
    viewport.stack = nativeStack(series);
    // Keeps the same image on screen when others are sorted in before it: with three new ones
    // ahead, index 10 becomes 13. If the image is gone, the old index is cut to the last one.
    const place = shown ? series.images.indexOf(shown) : -1;
    viewport.index = place >= 0 ? place : Math.min(viewport.index, series.images.length - 1);
  } else void viewport.updateStack(true).then(() => viewport.draw());
}
