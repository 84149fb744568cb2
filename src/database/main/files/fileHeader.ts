/** What the database needs to know of a file. Runs in the threads of `studyFiles.ts`. */

import { closeSync, openSync, readSync } from 'node:fs';
import { UNKNOWN_UID } from '../../../base/records/images.ts';
import type { FileHeader } from '../../../base/records/studyFiles.ts';
import { openDataSet } from '../../../dicom/file/dataSet.ts';
import { descriptionOf, dicomText, patientNameOf } from '../../../dicom/file/dicomText.ts';
import { elementOf, integer, items, text } from '../../../dicom/file/fields.ts';
import { pictureSize } from '../../../dicom/file/picture.ts';
import { filePieces } from '../../../dicom/main/filePieces.ts';

const SERIES_UID = 'x0020000e';
const INSTANCE_NUMBER = 'x00200013';
const COLUMNS = 'x00280011';

/** Nothing for a file that can't be read or doesn't belong to a study. */
export async function readFileHeader(file: string): Promise<FileHeader | undefined> {
  const opened = await openHeader(file, SERIES_UID).catch(() => undefined);
  if (!opened) return undefined;
  const { set, size, written } = opened;
  const studyUid = text(set, 'x0020000d');
  if (!studyUid || !(elementOf(set, SERIES_UID) || elementOf(set, 'x0008103e'))) return undefined;
  return {
    file,
    bytes: size,
    written,
    isCut: set.pixelsEnd === 'delimited' ? !hasDelimiter(file, size) : (set.pixelsEnd ?? 0) > size,
    studyUid,
    seriesUid: text(set, SERIES_UID) || UNKNOWN_UID,
    sopUid: text(set, 'x00080018'),
    patientName: patientNameOf(set),
    patientId: dicomText(set, 'x00100020'),
    issuer: dicomText(set, 'x00100021'),
    authority: items(set, 'x00100024')
      .slice(0, 1)
      .map((issuer) => text(issuer, 'x00400032'))
      .join(),
    birth: text(set, 'x00100030'),
    sex: text(set, 'x00100040'),
    date: text(set, 'x00080020'),
    time: text(set, 'x00080030'),
    desc: descriptionOf(set, 'x00081030'),
    accession: dicomText(set, 'x00080050'),
    modality: text(set, 'x00080060'),
    seriesNumber: integer(set, 'x00200011') ?? 0,
    seriesDesc: descriptionOf(set, 'x0008103e'),
    instanceNumber: integer(set, INSTANCE_NUMBER) ?? 0,
    isPicture: pictureSize(set) !== undefined,
  };
}

/** The end of compressed pixels. Some files are filled up behind it. */
const DELIMITER = Buffer.from('feffdde000000000', 'hex');
const LONGEST_FILLING = 8192;

function hasDelimiter(file: string, size: number): boolean {
  const end = Buffer.alloc(Math.min(size, LONGEST_FILLING));
  const descriptor = openSync(file, 'r');
  try {
    readSync(descriptor, end, 0, end.length, size - end.length);
  } finally {
    closeSync(descriptor);
  }
  return end.includes(DELIMITER);
}

/** Reads on as far as `needed` lies. Fails when the file is no DICOM file. */
async function openHeader(file: string, needed: string) {
  // The last of what is asked for here.
  let last = COLUMNS;
  for (const { bytes, rest, written } of filePieces(file)) {
    const set = await openDataSet(bytes, 'beginning');
    if (!rest || elementOf(set, last)) return { set, size: bytes.length + rest, written };
    last = needed;
  }
  return undefined;
}
