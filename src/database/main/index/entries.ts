/** How a study's line in the index comes from the headers of its files. */
import { createHash } from 'node:crypto';
import type { FolderSource, SeriesSummary, StudyIndexEntry } from '../../../base/records/studies.ts';
import type { FileHeader } from '../../../base/records/studyFiles.ts';

/** What a folder of the program's own holds of a study. */
export interface Copy {
  folder: string;
  source: FolderSource;
  images: FileHeader[];
}

/** A file of a study that was opened where it lies; without a header when it can't be read now. */
export interface OutsideFile {
  file: string;
  /** Its image's mark; empty when nobody knows it. */
  image: string;
  header?: FileHeader;
}

export const foldersOf = ({ folder, otherFolders = [] }: StudyIndexEntry): string[] =>
  folder === null ? [] : [folder, ...otherFolders];

/** Copying into the study's folder broke off, and not all has come since. */
export const lacksCopied = ({ partialFiles, awaited }: StudyIndexEntry): boolean =>
  partialFiles === true || awaited !== undefined;

const MARK_LENGTH = 11;

/** Lists of thousands of whole UIDs would double the size of the index. */
export const markOf = ({ seriesUid, sopUid }: Pick<FileHeader, 'seriesUid' | 'sopUid'>): string =>
  sopUid && createHash('sha1').update(`${seriesUid}/${sopUid}`).digest('base64url').slice(0, MARK_LENGTH);

/**
 * One file for each image of each study, in their order. Of several copies the longest stays: whatever broke off on its
 * way is shorter.
 */
export function oneOfEach(headers: FileHeader[]): FileHeader[] {
  const found = new Map<string, FileHeader>();
  for (const header of headers) {
    const { studyUid, seriesUid, sopUid, file } = header;
    const image = sopUid ? [studyUid, seriesUid, sopUid].join('|') : file;
    const known = found.get(image);
    if (!known || header.bytes > known.bytes) found.set(image, header);
  }
  return [...found.values()];
}

/**
 * The line of a study from all places where its images lie. `before` is its present line, which keeps its patient and
 * study fields. The fullest folder stands for the study; of equal ones the first. `expected` are marks of images that it
 * should have.
 */
export function entryOf(
  copies: Copy[],
  outside: OutsideFile[],
  before: StudyIndexEntry | undefined,
  expected: string[] = [],
): StudyIndexEntry | undefined {
  const [main, ...others] = copies.toSorted((a, b) => b.images.length - a.images.length);
  const inside = oneOfEach(copies.flatMap(({ images }) => images));
  const marks = new Set(outside.length ? inside.map(markOf) : []);
  const elsewhere = outside.filter(({ image }) => !image || !marks.has(image));
  const read = elsewhere.flatMap(({ header }) => header ?? []);
  const images = [...inside, ...read];
  const [first] = images;
  if (!first) return undefined;
  const isSameKind = before && (before.folder === null) === !main;
  const {
    otherFolders: _others,
    fileImages: _images,
    absent: _absent,
    awaited: _awaited,
    refused: _refused,
    ...known
  } = isSameKind ? before : newEntry(first, before);
  const isWhole = read.length === elsewhere.length;
  const count = inside.length + elsewhere.length;
  // What comes to a study that lacks images is taken for some of them.
  const awaited = missingOf(new Set([...(before?.awaited ?? []), ...expected]), images, elsewhere);
  const refused = Math.max(0, (before?.refused ?? 0) - Math.max(0, count - (before?.count ?? 0)));
  return {
    ...withIssuer(known, images),
    source: main?.source ?? 'recent',
    series: summaryOf(images, isWhole ? {} : before?.series),
    count,
    bytes: images.reduce((sum, { bytes }) => sum + bytes, 0),
    folder: main?.folder ?? null,
    ...(others.length && { otherFolders: others.map(({ folder }) => folder) }),
    files: main && !elsewhere.length ? null : elsewhere.map(({ file }) => file),
    ...(elsewhere.length && { fileImages: elsewhere.map(({ image }) => image) }),
    ...(!main && { partialFiles: !isWhole }),
    ...(awaited.length && { awaited }),
    ...(refused && { refused }),
  };
}

function missingOf(expected: Set<string>, images: FileHeader[], outside: OutsideFile[]): string[] {
  if (!expected.size) return [];
  for (const image of images) expected.delete(markOf(image));
  for (const { image } of outside) expected.delete(image);
  return [...expected];
}

/** Series of which no file can be read now stay as they were known. */
function summaryOf(images: FileHeader[], before: Record<string, SeriesSummary> = {}): Record<string, SeriesSummary> {
  const series = new Map<string, SeriesSummary>();
  for (const { seriesUid, seriesNumber, seriesDesc, modality, isPicture } of images) {
    const known = series.get(seriesUid) ?? { number: seriesNumber, desc: seriesDesc, modality, count: 0 };
    known.count += Number(isPicture);
    series.set(seriesUid, known);
  }
  return { ...before, ...Object.fromEntries(series) };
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
