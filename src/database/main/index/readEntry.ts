/** Entries of the index as they stand on disk: from any earlier version, or changed by whatever else wrote there. */
import type { SeriesSummary, StudyIndexEntry, StudySource } from '../../../base/records/studies.ts';

type Stored = Record<string, unknown>;

/**
 * Arrays and null are also of type 'object', so both are ruled out by name.
 */
const isRecord = (value: unknown): value is Stored =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
const isText = (value: unknown): value is string => typeof value === 'string';
const text = (value: unknown): string => (isText(value) ? value : '');
/**
 * Nothing is converted: the text '12' becomes 0, as do NaN and a missing field.
 */
const number = (value: unknown): number => (Number.isFinite(value) ? (value as number) : 0);

/**
 * A stored source outside this list is replaced by 'import' when the entry has a folder, otherwise
 * by 'recent'.
 */
const SOURCES: readonly unknown[] = ['import', 'received', 'pacs', 'recent'] satisfies StudySource[];

/** One field of another kind than expected would keep the whole list from being shown, so it counts as missing. */
export function readEntry(stored: unknown): StudyIndexEntry | null {
  // Only a missing UID costs the whole entry, since the index finds studies by it. The caller
  // drops the null.
  if (!isRecord(stored) || typeof stored.studyUid !== 'string') return null;
  // Taken out of `rest` so that a malformed one can't slip through with it. Each is put back below
  // only if its kind is right. Fields not named in this function pass on unchecked.
  const { transfer, summary, authority, otherFolders, fileImages, awaited, ...rest } = stored;
  // Empty text becomes null too, because other code compares with null to tell a study without a
  // folder.
  const folder = text(stored.folder) || null;
  const files = Array.isArray(stored.files) ? stored.files.filter(isText) : null;
  // Marks belong to files by position. If one of three stored files is no text, two remain against
  // three marks, so all marks are dropped rather than shifted to the wrong files.
  const isPaired = Array.isArray(fileImages) && fileImages.length === files?.length && fileImages.every(isText);
  return {
    ...rest,
    studyUid: stored.studyUid,
    patientName: text(stored.patientName),
    patientId: text(stored.patientId),
    issuer: text(stored.issuer),
    birth: text(stored.birth),
    sex: text(stored.sex),
    date: text(stored.date),
    time: text(stored.time),
    desc: text(stored.desc),
    accession: text(stored.accession),
    source: SOURCES.includes(stored.source) ? (stored.source as StudySource) : folder ? 'import' : 'recent',
    added: number(stored.added),
    opened: number(stored.opened),
    series: isRecord(stored.series) ? readSeries(stored.series) : {},
    count: number(stored.count),
    bytes: number(stored.bytes),
    folder,
    ...(folder && Array.isArray(otherFolders) && { otherFolders: otherFolders.filter(isText) }),
    files,
    ...(isPaired && { fileImages }),
    ...(Array.isArray(awaited) && { awaited: awaited.filter(isText) }),
    ...(typeof authority === 'string' && { authority }),
    ...(isRecord(transfer) && {
      transfer: {
        expected: number(transfer.expected),
        got: number(transfer.got),
        from: text(transfer.from),
        nodeId: text(transfer.nodeId),
        at: number(transfer.at),
      },
    }),
    ...(isRecord(summary) && {
      summary: { note: text(summary.note), keys: number(summary.keys), measures: number(summary.measures) },
    }),
  };
}

/**
 * A series that is no record is left out alone, and the others keep their UIDs as keys.
 */
function readSeries(stored: Stored): Record<string, SeriesSummary> {
  const series = Object.entries(stored).flatMap(([uid, one]): [string, SeriesSummary][] =>
    isRecord(one)
      ? [
          [
            uid,
            {
              number: number(one.number),
              desc: text(one.desc),
              modality: text(one.modality),
              count: number(one.count),
            },
          ],
        ]
      : [],
  );
  return Object.fromEntries(series);
}
