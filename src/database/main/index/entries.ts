/** How a study's line in the index comes from the headers of its files. */
import type { FolderSource, SeriesSummary, StudyIndexEntry } from '../../../base/records/studies.ts';
import type { FileHeader } from '../../../base/records/studyFiles.ts';

/** Where the files lie: in a folder of the program's own, or wherever the doctor opened them. */
export type Place = { folder: string; source: FolderSource } | { folder: null; source: 'recent' };

/**
 * The lines of the studies that the files belong to, each with these files alone. `find` gives the present line of a
 * study, which keeps its patient and study fields.
 */
export function entriesOf(
  headers: FileHeader[],
  place: Place,
  find: (studyUid: string) => StudyIndexEntry | undefined,
): StudyIndexEntry[] {
  const studies = new Map<string, FileHeader[]>();
  for (const header of headers) {
    const study = studies.get(header.studyUid);
    if (study) study.push(header);
    else studies.set(header.studyUid, [header]);
  }
  return [...studies].map(([studyUid, images]) => {
    const [first] = images as [FileHeader];
    const known = find(studyUid);
    const sameKind = known && (known.folder === null) === (place.folder === null);
    const entry = withIssuer(sameKind ? known : newEntry(first, known), images);
    const empty = { ...entry, ...place, files: place.folder === null ? [] : null, series: {}, count: 0, bytes: 0 };
    return withImages(empty, images);
  });
}

/** The line with more files. */
export function withImages(entry: StudyIndexEntry, images: FileHeader[]): StudyIndexEntry {
  const series = new Map<string, SeriesSummary>(Object.entries(entry.series));
  for (const { seriesUid, seriesNumber, seriesDesc, modality } of images) {
    const { count, ...known } = series.get(seriesUid) ?? {
      number: seriesNumber,
      desc: seriesDesc,
      modality,
      count: 0,
    };
    series.set(seriesUid, { ...known, count: count + 1 });
  }
  return {
    ...entry,
    series: Object.fromEntries(series),
    count: entry.count + images.length,
    bytes: images.reduce((sum, { bytes }) => sum + bytes, entry.bytes),
    files: entry.files && [...entry.files, ...images.map(({ file }) => file)],
  };
}

/** A study that was opened from disk before it was copied has been known since then. */
function newEntry(header: FileHeader, before: StudyIndexEntry | undefined): StudyIndexEntry {
  const recent = before?.source === 'recent' ? before : undefined;
  const { studyUid, patientName, patientId, issuer, birth, sex, date, time, desc, accession } = header;
  return {
    studyUid,
    patientName,
    patientId,
    issuer,
    birth,
    sex,
    date,
    time,
    desc,
    accession,
    source: 'recent',
    added: recent?.added ?? Date.now(),
    opened: recent?.opened ?? 0,
    series: {},
    count: 0,
    bytes: 0,
    folder: null,
    files: null,
    ...(before?.summary && { summary: before.summary }),
  };
}

/** Not every file tells who gave out the patient's ID. */
function withIssuer(entry: StudyIndexEntry, images: FileHeader[]): StudyIndexEntry {
  const find = (field: 'issuer' | 'authority') =>
    entry[field] || images.find((image) => image[field] && image.patientId === entry.patientId)?.[field];
  const authority = find('authority');
  return { ...entry, issuer: find('issuer') ?? '', ...(authority && { authority }) };
}
