/** C-FIND: the studies of a PACS, and the series of one of them. */
import type { DataSet } from 'dicom-parser';
import { newestFirst } from '../../../../base/newestFirst.ts';
import type { PacsFindResult, PacsNode, PacsQuery, PacsStudy } from '../../../../base/records/network.ts';
import { dicomText } from '../../../../dicom/file/dicomText.ts';
import { integer, items, text, texts } from '../../../../dicom/file/fields.ts';
import { isUid } from '../../../../dicom/file/uids.ts';
import { COMMAND, type Command, isPending, SOP_CLASS, STATUS } from '../../dimse/command.ts';
import { requireContext, service } from '../../dimse/connect.ts';
import { encodeIdentifier, readElements } from '../../dimse/dataSets.ts';
import { firstName } from '../../receiver/imageHead.ts';
import { byTag, KEY, type Keys } from './keys.ts';
import { session } from './session.ts';

/** No doctor reads as many; an answer without an end would fill the memory. */
const MOST_MATCHES = 5000;
/**
 * Three minutes for the whole query, connecting included, however steadily matches arrive.
 */
const LIMIT_MS = 180_000;

export interface PacsSeries {
  uid: string;
  number: number;
  desc: string;
  /** 0 when the PACS doesn't say. */
  images: number;
}

/** Hands each match to `found`. `error` is that of the association, `failure` that of the PACS's answer. */
export async function query(node: PacsNode, callingAe: string, keys: Keys, found: (match: DataSet) => void) {
  // `complete` needs a final Success, `limited` means that the PACS ignored some keys, and `cut`
  // that the list ended early on our side. They are independent: a cut answer still holds the
  // matches handed over so far.
  const answer = { complete: false, limited: false, cut: false, failure: '' };
  const stop = new AbortController();
  let matches = 0;
  // Called for each response. A pending one with an identifier carries one match; the final one
  // carries the outcome, and a missing status counts as 0.
  async function response({ status = 0 }: Command, identifier: Buffer): Promise<void> {
    if (isPending(status) && identifier.length) {
      answer.limited ||= status === STATUS.pendingWithoutSomeKeys;
      found(await readElements([identifier]));
      // The match that reaches the limit is still handed over: number 5000 goes to `found`, then
      // the association is aborted. The abort may also leave a text in `error`, so callers look at
      // `cut` too.
      answer.cut ||= ++matches >= MOST_MATCHES;
      if (answer.cut) stop.abort();
    } else if (status === STATUS.success) answer.complete = true;
    else answer.failure = `PACS ответил ошибкой поиска (код 0x${status.toString(16)})`;
  }
  const tooLong = AbortSignal.timeout(LIMIT_MS);
  // Either signal ends the session; `stop` and `tooLong` stay apart so that the reason can be told
  // afterwards.
  const signal = AbortSignal.any([stop.signal, tooLong]);
  const error = await session(
    node,
    callingAe,
    { proposals: [service(SOP_CLASS.studyRootFind)], signal },
    (association) => {
      const context = requireContext(association, SOP_CLASS.studyRootFind);
      return association.request(context, { field: COMMAND.find }, [encodeIdentifier(byTag(keys))], { response });
    },
  );
  // Running out of time after some matches means a shortened list. With no match at all it stays a
  // plain error.
  answer.cut ||= tooLong.aborted && matches > 0;
  return { ...answer, error };
}

const cut = (typed: string | undefined, length: number) => (typed ?? '').trim().slice(0, length);

/** «Петров, Олег» as «Петров^Олег», without the signs that a PACS takes for "anything". */
function dicomName(typed: string | undefined): string {
  // The second trim matters: «Петров *» loses its star and becomes «Петров » with a space at the
  // end, which would otherwise turn into a trailing «^». A comma takes the spaces around it along,
  // so «Петров, Олег» gets one «^» and not two.
  return cut(typed, 64)
    .replace(/[*?]/g, '')
    .trim()
    .replace(/\s*,\s*|\s+/g, '^');
}

function studyKeys(wanted: PacsQuery): Keys {
  // `nameLike` wins and goes out as typed, wildcards included; only `patientName` is rewritten.
  // The star for "begins with" is added below to a name that isn't empty, so an empty one asks for
  // the attribute without matching.
  const name = cut(wanted.nameLike, 64) || dicomName(wanted.patientName);
  // Gives a DICOM date range, open at a side that is empty: 20240105 and nothing become
  // «20240105-», nothing and 20240131 become «-20240131». With both empty the key is empty too,
  // not a lone «-».
  const days = [wanted.dateFrom, wanted.dateTo].map((day) => cut(day, 8).replace(/\D/g, ''));
  return {
    level: 'STUDY',
    characterSet: 'ISO_IR 192',
    patientName: name && `${name}*`,
    patientId: cut(wanted.patientId, 64),
    studyDate: days.some(Boolean) ? days.join('-') : '',
    modalitiesInStudy: cut(wanted.modality, 16).toUpperCase(),
    accession: cut(wanted.accession, 16),
    birth: cut(wanted.birth, 8),
    studyUid: wanted.studyUid ?? '',
    studyDescription: '',
    issuer: '',
    sex: '',
    studyTime: '',
    imagesInStudy: '',
    seriesInStudy: '',
  };
}

/**
 * A count that is absent or negative becomes 0, so 0 may also mean that the PACS didn't tell.
 */
const count = (match: DataSet, tag: string) => Math.max(0, integer(match, tag) ?? 0);

function studyOf(match: DataSet): PacsStudy {
  // Only the first item of the sequence is read; without one the authority is empty.
  const [qualifiers] = items(match, KEY.issuerQualifiers);
  return {
    studyUid: text(match, KEY.studyUid),
    patient: firstName(dicomText(match, KEY.patientName)),
    authority: qualifiers ? text(qualifiers, KEY.universalId) : '',
    issuer: dicomText(match, KEY.issuer),
    sex: text(match, KEY.sex),
    patientId: dicomText(match, KEY.patientId),
    birth: text(match, KEY.birth),
    date: text(match, KEY.studyDate),
    time: text(match, KEY.studyTime),
    desc: dicomText(match, KEY.studyDescription),
    modalities: texts(match, KEY.modalitiesInStudy).join(', '),
    accession: dicomText(match, KEY.accession),
    images: count(match, KEY.imagesInStudy),
    series: count(match, KEY.seriesInStudy),
  };
}

export async function find(node: PacsNode, callingAe: string, wanted: PacsQuery): Promise<PacsFindResult> {
  const matches: PacsStudy[] = [];
  const answer = await query(node, callingAe, studyKeys(wanted), (match) => matches.push(studyOf(match)));
  const { complete, limited, cut, failure, error } = answer;
  // A match without a study UID is dropped, as nothing could be retrieved by it.
  const studies = matches.filter(({ studyUid }) => studyUid).sort(newestFirst);
  // A history search must be whole to be relied on: without a final Success, or with a failure, it
  // reports an error even beside studies that were found. An ordinary search reports one only when
  // it has no studies, and shows the rest through `limited` and `cut`.
  if (wanted.history && (!complete || failure)) return { studies, error: failure || error || 'Неполный ответ PACS' };
  return { studies, limited, cut, error: studies.length ? '' : error || failure };
}

/** Those that the PACS lists; none when it doesn't answer. */
export async function findSeries(node: PacsNode, callingAe: string, studyUid: string): Promise<PacsSeries[]> {
  // Keyed by UID, so a series that the PACS lists twice appears once, at its first place and with
  // its last values.
  const series = new Map<string, PacsSeries>();
  const asked = { seriesUid: '', seriesNumber: '', seriesDescription: '', modality: '', imagesInSeries: '' };
  // What `query` returns is dropped: series that came before a failure are still given.
  await query(node, callingAe, { level: 'SERIES', studyUid, ...asked }, (match) => {
    const uid = text(match, KEY.seriesUid);
    // A match that leaves out the study UID is taken to belong to the study asked for; one that
    // names another study is skipped.
    if (!isUid(uid) || (text(match, KEY.studyUid) || studyUid) !== studyUid) return;
    series.set(uid, {
      uid,
      number: integer(match, KEY.seriesNumber) ?? 0,
      desc: dicomText(match, KEY.seriesDescription),
      images: count(match, KEY.imagesInSeries),
    });
  });
  return [...series.values()];
}
