// no-i18n-file: words of Russian reports
/** A sentence such as «Не увеличена, контуры ровные, структура однородная», of which each clause can stand without the others. */
import { wholeWord } from '../../../base/wordEdges.ts';
import { claimsIn } from './claims.ts';
import { saysNormal } from './ordinary.ts';
import { placesIn } from './places.ts';

/** «Его хрящ сохранён» */
const PRONOUN = wholeWord('(?:н?его|н?е[её]|н?их)', 'i');

/** Size and position, which say nothing of what is inside. */
const OUTWARD = ['large', 'small', 'displaced', 'luxation'];
const isOutward = (clause: string): boolean =>
  claimsIn(clause).every(({ denied, general }) => !general && [...denied].every((trait) => OUTWARD.includes(trait)));

export interface ClausePart {
  /** With the comma before it. */
  text: string;
  stands: boolean;
}

const clausesOf = (parts: string[]) => parts.map((part) => part.replace(/^,\s+|[.!\s]+$/g, ''));
const namesSubject = (clause: string) => placesIn(clause).length > 0 && !PRONOUN.test(clause);

/** Which clauses the doctor has not said already; null when it takes them all to make sense. */
export function withoutSaid(sentence: string, isSaid: (clause: string) => boolean): ClausePart[] | null {
  const parts = sentence.split(/(?=,\s)/);
  const clauses = clausesOf(parts);
  // «Мышцы передней, медиальной и задней групп симметричны» is one clause.
  const stands = clauses.map((clause, i) => !isSaid(clause) || (i > 0 && claimsIn(clauses[i - 1]!).length === 0));
  const losesSubject = clauses.some(
    (clause, i) => i > 0 && stands[i] && !stands[i - 1] && !namesSubject(clause) && namesSubject(clauses[i - 1]!),
  );
  return losesSubject || !stands.includes(false) ? null : parts.map((text, i) => ({ text, stands: stands[i]! }));
}

/** The clauses that stay when some are denied; null when the sentence is no such list, or nothing of it would stay. */
export function withoutDenied(sentence: string, isDenied: (clause: string) => boolean): ClausePart[] | null {
  const parts = sentence.split(/(?=,\s)/);
  const clauses = clausesOf(parts);
  if (clauses.length < 2 || !clauses.every((clause) => claimsIn(clause).length > 0 && saysNormal(clause))) return null;
  const stands: boolean[] = [];
  /** Of the clause that named what the later ones speak of. The section itself always stays. */
  let subjectStands = true;
  for (const clause of clauses) {
    const isAbout = namesSubject(clause);
    const stays: boolean = !isDenied(clause) && (isAbout || subjectStands);
    if (isAbout) subjectStands = stays;
    stands.push(stays);
  }
  // A torn meniscus has no usual signal, but a spleen with a cyst may have its usual size.
  const onlyOutward = clauses.every((clause, i) => stands[i] || isOutward(clause));
  const left = clauses.map((clause, i) => stands[i]! && (onlyOutward || isOutward(clause)));
  if (!left.includes(true) || !left.includes(false)) return null;
  return parts.map((text, i) => ({ text, stands: left[i]! }));
}
