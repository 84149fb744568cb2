import { createHash } from 'node:crypto';
import { join } from 'node:path';
import * as v from 'valibot';
import { UNKNOWN_UID } from '../../../base/records/images.ts';
import type { OwnedRecord } from '../../../base/records/studies.ts';
import { readRecord, writeWhole } from '../../../shell/main/files/wholeFile.ts';

type Owner = Pick<OwnedRecord, 'patientId' | 'patientName'>;

const Owners = v.array(v.object({ patientId: v.string(), patientName: v.string() }));
const Stored = v.fallback(v.object({ studies: v.record(v.string(), Owners) }), { studies: {} });

const plain = (text: string) =>
  text
    .replace(/[\s^]+/g, ' ')
    .trim()
    .toUpperCase();
const differ = (a: string, b: string) => a !== b && plain(a) !== plain(b) && plain(a) !== '' && plain(b) !== '';

/** A corrected name or ID makes nobody another person, both together do. Some discs have no IDs at all. */
const isAnother = (a: Owner, b: Owner) =>
  differ(a.patientName, b.patientName) && (differ(a.patientId, b.patientId) || !(a.patientId || b.patientId));

const ownerOf = ({ patientId, patientName }: Owner): Owner => ({ patientId, patientName });

function uidFor({ patientId, patientName }: Owner, uid: string): string {
  const digest = createHash('sha256')
    .update([uid, plain(patientId), plain(patientName)].join('\n'))
    .digest('hex');
  return `2.25.${BigInt(`0x${digest.slice(0, 32)}`)}`;
}

/**
 * Some discs bear made-up UIDs, and so do those of the next patient. The first of these people keeps the study's UID; what
 * belongs to another goes by UIDs of its own wherever the program stores or shows it. The files stay as they are.
 */
export function openStudyOwners(userData: string, known: (studyUid: string) => Owner | undefined) {
  const file = join(userData, 'study-owners.json');
  /** The people who share a study UID, the first one first. */
  const shared = new Map<string, Owner[]>();
  /** Whose the studies are that the index doesn't know yet. */
  const met = new Map<string, Owner>();
  let isChanged = false;
  const loaded = readRecord(file)
    .catch(() => null)
    .then((stored) => {
      for (const [uid, owners] of Object.entries(v.parse(Stored, stored).studies)) shared.set(uid, owners);
    });

  /** Whoever comes to a study of another person; nothing for its own. */
  function guestOf(record: OwnedRecord): Owner | undefined {
    const { studyUid } = record;
    const owners = shared.get(studyUid) ?? [known(studyUid) ?? met.get(studyUid) ?? ownerOf(record)];
    if (!shared.has(studyUid)) met.set(studyUid, owners[0]!);
    const owner = owners.find((one) => !isAnother(one, record));
    if (owner) return owner === owners[0] ? undefined : owner;
    const guest = ownerOf(record);
    shared.set(studyUid, [...owners.map(ownerOf), guest]);
    isChanged = true;
    return guest;
  }

  return async function apart<R extends OwnedRecord>(records: R[]): Promise<R[]> {
    await loaded;
    const found = records.map((record) => {
      const guest = record.studyUid === UNKNOWN_UID ? undefined : guestOf(record);
      if (!guest) return record;
      const [studyUid, seriesUid] = [record.studyUid, record.seriesUid].map((uid) => uidFor(guest, uid));
      return { ...record, studyUid, seriesUid };
    });
    if (isChanged) await writeWhole(file, JSON.stringify({ studies: Object.fromEntries(shared) }));
    isChanged = false;
    return found;
  };
}
