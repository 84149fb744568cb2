/** Finds out where an arriving image belongs, from as little of it as will do. */
import type { DataSet } from 'dicom-parser';
import { dicomText, patientNameOf } from '../../../dicom/file/dicomText.ts';
import { text } from '../../../dicom/file/fields.ts';
import { isUid } from '../../../dicom/file/uids.ts';
import type { Message } from '../dimse/association.ts';
import { fileHead, readElements } from '../dimse/dataSets.ts';

const SERIES_UID = 'x0020000e';
/** Private elements in front of the UIDs may be large, but never this large. */
const LONGEST_HEAD = 32 * 2 ** 20;

export interface ImageHead {
  studyUid: string;
  seriesUid: string;
  sopUid: string;
  /** The name in one alphabet, to show it. */
  patient: string;
  patientName: string;
  patientId: string;
  birth: string;
  desc: string;
  date: string;
  /** The beginning of the file: its own head and what was read of the data set. */
  bytes: Buffer[];
}

/** Of a name in several alphabets, or of several names, the first. */
export const firstName = (name: string): string => name.split('\\')[0]!.split('=').find(Boolean) ?? '';

async function readUpToSeries({ data }: Message, parts: Buffer[]): Promise<DataSet> {
  let length = 0;
  // Each try reads from the start, so the tries are ever further apart.
  let nextTry = 1;
  for (let part = await data.next(); part; part = await data.next()) {
    parts.push(part);
    length += part.length;
    if (length < nextTry) continue;
    const set = await readElements(parts).catch(() => null);
    if (set && SERIES_UID in set.elements) return set;
    if (length > LONGEST_HEAD) break;
    nextTry = 2 * length;
  }
  return readElements(parts);
}

/** Null when one of the three UIDs is missing or could not name a file. */
export async function readImageHead(request: Message): Promise<ImageHead | null> {
  const parts: Buffer[] = [];
  const set = await readUpToSeries(request, parts);
  const uid = (tag: string) => text(set, tag) ?? '';
  const [studyUid, seriesUid, sopUid] = [uid('x0020000d'), uid(SERIES_UID), uid('x00080018')];
  if (![studyUid, seriesUid, sopUid].every(isUid)) return null;
  const { abstractSyntax, transferSyntax } = request.context;
  const sopClass = [uid('x00080016'), abstractSyntax].find(isUid) ?? '';
  return {
    studyUid,
    seriesUid,
    sopUid,
    patient: firstName(dicomText(set, 'x00100010')),
    patientName: patientNameOf(set),
    patientId: dicomText(set, 'x00100020'),
    birth: text(set, 'x00100030'),
    desc: dicomText(set, 'x00081030'),
    date: text(set, 'x00080020'),
    bytes: [fileHead({ sopClass, sopInstance: sopUid, transferSyntax }), ...parts],
  };
}
