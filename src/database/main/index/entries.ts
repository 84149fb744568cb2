/** How a study's line in the index comes from the headers of its files. */
import { createHash } from 'node:crypto';
import { basename, dirname } from 'node:path';
import type { FolderSource, PacsTransfer, SeriesSummary, StudyIndexEntry } from '../../../base/records/studies.ts';
import type { FileHeader, FolderNews } from '../../../base/records/studyFiles.ts';
import { isSavedMaps } from '../files/places.ts';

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

const isBetter = (one: FileHeader, other: FileHeader) =>
  one.isCut === other.isCut ? one.written > other.written : other.isCut;

/**
 * One file for each image of each study, in their order. Of several copies the last one stays, which may have been
 * corrected, unless it broke off on its way.
 */
export function oneOfEach(headers: FileHeader[]): FileHeader[] {
  const found = new Map<string, FileHeader>();
  for (const header of headers) {
    const { studyUid, seriesUid, sopUid, file } = header;
    const image = sopUid ? [studyUid, seriesUid, sopUid].join('|') : file;
    const known = found.get(image);
    if (!known || isBetter(header, known)) found.set(image, header);
  }
  return [...found.values()];
}

/**
 * The line of a study from all places where its images lie. `before` is its present line. The fullest folder stands for
 * the study; of equal ones the first.
 */
export function entryOf(
  copies: Copy[],
  outside: OutsideFile[],
  before: StudyIndexEntry | undefined,
  { awaited: expected = [], renewed = [] }: FolderNews = {},
  transfer = before?.transfer,
): StudyIndexEntry | undefined {
  const [main, ...others] = copies.toSorted((a, b) => b.images.length - a.images.length);
  const all = copies.flatMap(({ images }) => images);
  const inside = oneOfEach(all);
  const marks = new Set(outside.length ? inside.map(markOf) : []);
  const elsewhere = outside.filter(({ image }) => !image || !marks.has(image));
  const read = elsewhere.flatMap(({ header }) => header ?? []);
  const images = [...inside, ...read];
  if (!images.length) return undefined;
  const isSameKind = before && (before.folder === null) === !main;
  const study = told(images, isSameKind ? before : undefined, correctionIn(inside, all, new Set(renewed)));
  const {
    otherFolders: _others,
    fileImages: _images,
    absent: _absent,
    awaited: _awaited,
    refused: _refused,
    authority: _authority,
    ...known
  } = isSameKind ? before : newEntry(images[0]!.studyUid, study, before);
  const isWhole = read.length === elsewhere.length;
  const count = inside.length + elsewhere.length;
  // What comes to a study that lacks images is taken for some of them.
  const awaited = missingOf(new Set([...(before?.awaited ?? []), ...expected]), images, elsewhere);
  const refused = Math.max(0, (before?.refused ?? 0) - Math.max(0, count - (before?.count ?? 0)));
  return {
    ...known,
    ...study,
    ...issuerOf(images, study.patientId, before),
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
    ...(main && transfer && { transfer: caughtUp(transfer, inside) }),
  };
}

/** What came another way makes up for images that the PACS left out; saved maps don't. */
function caughtUp(transfer: PacsTransfer, images: FileHeader[]): PacsTransfer {
  if (transfer.got >= transfer.expected) return transfer;
  const came = images.filter(({ file }) => !isSavedMaps(basename(dirname(file)))).length;
  return { ...transfer, got: Math.min(came, transfer.expected) };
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

/** What the files tell of the patient and the study. */
const TOLD = ['patientName', 'patientId', 'birth', 'sex', 'date', 'time', 'desc', 'accession'] as const;
type Told = Pick<FileHeader, (typeof TOLD)[number]>;

export const isToldAlike = (one: Told, other: Told): boolean => TOLD.every((field) => one[field] === other[field]);

/**
 * An image that has come with other data than before: under its name, or into another folder than the copy that it
 * corrects.
 */
function correctionIn(images: FileHeader[], all: FileHeader[], renewed: ReadonlySet<string>): FileHeader | undefined {
  const direct = images.find(({ file }) => renewed.has(file));
  if (direct || all.length === images.length) return direct;
  const present = new Map(images.map((image) => [markOf(image), image]));
  return all.flatMap((copy) => {
    const image = present.get(markOf(copy));
    return image && !isToldAlike(copy, image) ? image : [];
  })[0];
}

/**
 * Images of one study may tell different things, and the study keeps what it was first known by as long as one of them
 * says so, until it is corrected.
 */
function told(images: FileHeader[], before: Told | undefined, correction: FileHeader | undefined): Told {
  const first = correction ?? images[0]!;
  const tell = (field: keyof Told) =>
    before && !correction && images.some((image) => image[field] === before[field]) ? before[field] : first[field];
  return Object.fromEntries(TOLD.map((field) => [field, tell(field)])) as unknown as Told;
}

/** Not every file tells who gave out the patient's ID. */
function issuerOf(images: FileHeader[], patientId: string, before: StudyIndexEntry | undefined) {
  const known = before?.patientId === patientId ? before : undefined;
  const find = (field: 'issuer' | 'authority') =>
    known?.[field] || images.find((image) => image[field] && image.patientId === patientId)?.[field];
  const authority = find('authority');
  return { issuer: find('issuer') ?? '', ...(authority && { authority }) };
}

/** A study that was opened from disk before it was copied has been known since then. */
function newEntry(studyUid: string, study: Told, before: StudyIndexEntry | undefined): StudyIndexEntry {
  const recent = before?.source === 'recent' ? before : undefined;
  return {
    studyUid,
    ...study,
    issuer: '',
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
