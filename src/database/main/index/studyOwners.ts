import { createHash } from 'node:crypto';
import { join } from 'node:path';
import * as v from 'valibot';
import { UNKNOWN_UID } from '../../../base/records/images.ts';
import type { OwnedRecord, PatientDoubt, Person } from '../../../base/records/studies.ts';
import { isWellRead } from '../../../dicom/file/likelyDecoding.ts';
import { isSameName } from '../../../dicom/patient/sameName.ts';
import { isPlaceholder } from '../../../dicom/recognising/recordedName.ts';
import { isRealId } from '../../../dicom/recognising/samePatient.ts';
import { readRecord, writeWhole } from '../../../shell/main/files/wholeFile.ts';
import type { Program } from '../../../shell/main/program.ts';

interface Owner extends Person {
  /** What the doctor said of somebody who came later: the first one with corrected data, or somebody else. */
  is?: 'first' | 'other';
}

const Text = v.fallback(v.string(), '');
const Owners = v.array(
  v.object({
    patientId: Text,
    patientName: Text,
    birth: Text,
    is: v.fallback(v.optional(v.picklist(['first', 'other'])), undefined),
  }),
);
const Stored = v.fallback(v.object({ studies: v.record(v.string(), Owners) }), { studies: {} });

const plain = (text: string) =>
  text
    .replace(/[\s^]+/g, ' ')
    .trim()
    .toUpperCase();

/** A name that was once read in the wrong character set tells nothing. */
const isKnown = (text: string): boolean => plain(text) !== '' && isWellRead(text);

/** Who was brought in unknown gets a name later, under the same ID. */
const isNamedLater = (a: Owner, b: Owner): boolean =>
  a.patientId === b.patientId && isRealId(a.patientId) && isPlaceholder(a.patientName) !== isPlaceholder(b.patientName);

/**
 * A corrected name or ID makes nobody another person while most of what is known agrees. Otherwise a second study in the
 * list does less harm than one person's images under another's name.
 */
function isAnother(a: Owner, b: Owner): boolean {
  if (isIdentical(a, b)) return false;
  const isAlike = (one: string, other: string) => plain(one) === plain(other);
  const told = [
    [a.patientId, b.patientId, isAlike],
    [a.patientName, b.patientName, (one: string, other: string) => isNamedLater(a, b) || isSameName(one, other)],
    [a.birth, b.birth, isAlike],
  ] as const;
  const known = told.filter(([one, other]) => isKnown(one) && isKnown(other));
  const apart = known.filter(([one, other, isSame]) => !isSame(one, other)).length;
  return apart > 0 && apart * 2 >= known.length;
}

const isIdentical = (a: Owner, b: Owner) =>
  a.patientId === b.patientId && a.patientName === b.patientName && a.birth === b.birth;

const ownerOf = ({
  patientId,
  patientName,
  birth,
  patientBirth,
}: Omit<OwnedRecord, 'studyUid' | 'seriesUid'>): Owner => ({
  patientId,
  patientName,
  birth: birth ?? patientBirth ?? '',
});

function uidFor(owner: Owner, uid: string): string {
  const whose = [owner.patientId, owner.patientName, owner.birth].map(plain);
  const digest = createHash('sha256')
    .update([uid, ...whose].join('\n'))
    .digest('hex');
  return `2.25.${BigInt(`0x${digest.slice(0, 32)}`)}`;
}

export type StudyOwners = ReturnType<typeof openStudyOwners>;

/**
 * Some discs bear made-up UIDs, and so do those of the next patient. The first of these people keeps the study's UID; what
 * belongs to another goes by UIDs of its own wherever the program stores or shows it. The files stay as they are. Whether
 * the other one is the first with corrected data only the doctor can tell.
 */
export function openStudyOwners({ platform, log }: Program, known: (studyUid: string) => Owner | undefined) {
  const file = join(platform.paths.userData, 'study-owners.json');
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
    const person = ownerOf(record);
    const owners = shared.get(studyUid) ?? [ownerOf(known(studyUid) ?? met.get(studyUid) ?? person)];
    if (!shared.has(studyUid)) met.set(studyUid, owners[0]!);
    // Who was told apart once stays so: the doctor's work lies under that UID.
    const owner = owners.find((one) => isIdentical(one, person)) ?? owners.find((one) => !isAnother(one, person));
    if (owner) return owner === owners[0] || owner.is === 'first' ? undefined : owner;
    shared.set(studyUid, [...owners, person]);
    isChanged = true;
    return person;
  }

  /** A failed write is made up for by the next. */
  async function save(): Promise<void> {
    isChanged = false;
    await writeWhole(file, JSON.stringify({ studies: Object.fromEntries(shared) })).catch((error) => {
      isChanged = true;
      log.record('main', `study-owners.json: ${error.code ?? error}`);
    });
  }

  async function apart<R extends OwnedRecord>(records: R[]): Promise<R[]> {
    await loaded;
    const found = records.map((record) => {
      const guest = record.studyUid === UNKNOWN_UID ? undefined : guestOf(record);
      if (!guest) return record;
      const [studyUid, seriesUid] = [record.studyUid, record.seriesUid].map((uid) => uidFor(guest, uid));
      return { ...record, studyUid, seriesUid };
    });
    if (isChanged) await save();
    return found;
  }

  const all = () =>
    [...shared].flatMap(([uid, [first, ...others]]) =>
      others.map((owner) => ({ uid, first: first!, owner, studyUid: uidFor(owner, uid) })),
    );

  return {
    apart,
    /** `ownUid` is the UID that the files bear. */
    async doubts(): Promise<(PatientDoubt & { ownUid: string })[]> {
      await loaded;
      return all().flatMap(({ uid, first, owner, studyUid }) =>
        owner.is ? [] : { studyUid, ownUid: uid, was: first, now: owner },
      );
    },
    /** The study's owner has other data from now on. Whoever is known to share its UID keeps his own. */
    async correct(studyUid: string, { patientId, patientName, birth }: Person): Promise<void> {
      await loaded;
      const now: Owner = { patientId, patientName, birth, is: 'first' };
      const owners = shared.get(studyUid) ?? [ownerOf(known(studyUid) ?? now)];
      if (owners.some((owner) => !isAnother(owner, now))) return;
      shared.set(studyUid, [...owners, now]);
      await save();
    },
    /** Gives the UID that the study goes by from now on. */
    async settle(studyUid: string, isCorrected: boolean): Promise<string> {
      await loaded;
      const asked = all().find((one) => one.studyUid === studyUid);
      if (!asked) return studyUid;
      asked.owner.is = isCorrected ? 'first' : 'other';
      await save();
      return isCorrected ? asked.uid : studyUid;
    },
  };
}
