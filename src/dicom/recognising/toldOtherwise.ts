// no-i18n-file: Russian words
/** Whether an archive tells other things of a study than the copy here: it was corrected there, or is somebody else's. */
import type { Person, StudyIndexEntry } from '../../base/records/studies.ts';
import { mayBeSameName } from '../patient/sameName.ts';

type Told = Person & Pick<StudyIndexEntry, 'desc'>;

const LEFT = /(?<!\p{L})(?:лев|left)/iu;
const RIGHT = /(?<!\p{L})(?:прав|right)/iu;

/** Archives give a study descriptions of their own, so only the side in them counts. */
const isOtherSide = (a: string, b: string): boolean =>
  [
    [LEFT, RIGHT],
    [RIGHT, LEFT],
  ].some(([one, other]) => one!.test(a) && !other!.test(a) && other!.test(b) && !one!.test(b));

/** What only one of them tells says nothing. */
export function isToldOtherwise(a: Told, b: Told): boolean {
  const differ = (one: string, other: string) => Boolean(one && other) && one.trim() !== other.trim();
  return (
    differ(a.patientId, b.patientId) ||
    differ(a.birth, b.birth) ||
    (Boolean(a.patientName && b.patientName) && !mayBeSameName(a.patientName, b.patientName)) ||
    isOtherSide(a.desc, b.desc)
  );
}
