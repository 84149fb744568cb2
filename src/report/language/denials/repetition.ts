// no-i18n-file: words of Russian reports
/** Whether the doctor has said already what a clause of the template says. */
import type { ReportSection } from '../../../base/records/report.ts';
import { low, WORD_START } from '../../../base/wordEdges.ts';
import { allMatches, wordStart } from '../forms.ts';
import { type Claim, claimsIn } from './claims.ts';
import { findingWords, stateWords, usualWords, withWholeTerms } from './findings.ts';
import { liesIn, placesIn } from './places.ts';

type Said = Pick<ReportSection, 't'> & { text: string };

/** Words that deny the same. Others of one trait may deny less: «грыж нет» leaves room for a protrusion. */
const SAME = [
  'камн|камен|конкремент',
  'выпот|жидкост',
  'цел|непрерывн',
  'воздушн|пневматиз',
  'выше (?:края|уровня)|на уровне',
  'по средней линии|по центру',
  'увелич|обычн[а-я]* размер',
].map((words) => wordStart(words));

/** «Селезёнка не увеличена» leaves nothing new in «Не увеличена». `here` is what the section is about. */
function covers(said: Claim, clause: Claim, here: readonly string[]): boolean {
  if (said.found.size > 0 || said.ofOthers || (said.side && said.side !== clause.side)) return false;
  if (said.levels.length > 0 && said.levels.join() !== clause.levels.join()) return false;
  const [whole, parts] = [said, clause].map(({ places }) => (places.length ? places : here)) as [string[], string[]];
  return (
    [...clause.denied].every((trait) => said.denied.has(trait)) &&
    (parts.length ? parts.every((part) => liesIn([part], whole)) : !whole.length)
  );
}

function usesSameWords(said: string, clause: string): boolean {
  const [heard, written] = [said, clause].map((text) => withWholeTerms(low(text))) as [string, string];
  const isHeard = (word: string) =>
    new RegExp(WORD_START + word.slice(0, Math.max(4, word.length - 3))).test(heard) ||
    SAME.some((same) => same.test(word) && same.test(heard));
  return [...findingWords, ...stateWords, ...usualWords]
    .flatMap(({ pattern }) => allMatches(written, pattern))
    .every(isHeard);
}

/** Both stand in the section `t`. */
export function saysAlready({ t, text }: Said, clause: string): boolean {
  const [here, said, claims] = [placesIn(t), claimsIn(text), claimsIn(clause)];
  return (
    claims.length > 0 &&
    claims.every(
      (one) => one.denied.size > 0 && !one.found.size && !one.general && said.some((other) => covers(other, one, here)),
    ) &&
    usesSameWords(text, clause)
  );
}
