/** What becomes of each breath: it corrects the last remark or goes on with it, or it begins another one. */
import type { Correction } from '../../base/records/drafts.ts';
import { low } from '../../base/wordEdges.ts';
import { awaitsCorrection, onlyTakesBack, saysCorrection, takesBack } from '../language/corrections.ts';
import { dNum } from '../language/numbers.ts';
import { namesOther, withCorrectionsApplied } from './appliedCorrections.ts';
import { isNamed, isNoun, isOftenAbsent, isSaidAbsent } from './learned.ts';
import type { Context, PlacedRemark, ReportReader } from './reportReader.ts';
import { withSameFinding } from './sameFinding.ts';
import { isAdjective, isOblique } from './wordForms.ts';
import { wordsOf } from './words.ts';

export interface LastRemark extends Context {
  text: string;
  /** The section of the remark before. */
  after: number;
}

export type Remark = PlacedRemark & LastRemark;

/** «Свободной жидкости» lacks a «нет», «жировая дистрофия» doesn't. */
const hasSubject = (said: string): boolean =>
  wordsOf(said).some(
    (word) => (isNamed(word) && !(word.endsWith('а') && isNamed(word.slice(0, -1)))) || isAdjective(word),
  );

/** «Нет латерального мениска» and «нет аденомиоз», but not «нет свободной жидкости»; also «не разрыв а тендинит» */
function correctsWord(fragment: string): boolean {
  const [no, first = '', ...words] = wordsOf(fragment);
  if (no === 'не') return words.includes('а');
  if (no !== 'нет') return false;
  const noun = [first, ...words].find((word) => !isOblique(word)) ?? '';
  return isOblique(first) ? !isOftenAbsent(noun) : isNoun(first) && !isSaidAbsent(first);
}

/** «Нет частичный разрыв» and «нет выпота нет» after a finding: what they take back may be hard to tell. */
export function contradicts(said: string, fragment: string): boolean {
  const [no, first = '', ...words] = wordsOf(fragment);
  return no === 'нет' && (isAdjective(first) || words.includes('нет')) && hasSubject(said);
}

/** «Киста не 12 а 15 мм» behind «киста 12 мм»: what is corrected is named once more. */
function withoutName(said: string, next: string): string {
  const [, name = '', rest = '', was = ''] = /^([а-яё ]{3,40}) (не (\S+)(?: [мс]м)?,? а .+)$/i.exec(next) ?? [];
  const isSaid = (text: string) => dNum(low(said)).includes(dNum(low(text)));
  return rest && isSaid(was) && isSaid(name.split(' ')[0]!) ? rest : next;
}

/**
 * What was said with the correction that follows it; undefined when that corrects nothing. Breaths that it leaves as they
 * were stay apart.
 */
export function corrected(
  said: readonly string[],
  fragment: string,
): { breaths: string[]; fixed: Correction[] } | undefined {
  const last = said.at(-1) ?? '';
  const next = withoutName(said.join(' '), fragment);
  const isTaken = takesBack(next) || awaitsCorrection(last);
  // «34 мм, нет, в левой»: what it takes back was said before the size.
  const holdsOne = !isTaken && saysCorrection(next);
  if (!last || !(isTaken || holdsOne || correctsWord(next) || contradicts(last, next) || namesOther(last, next)))
    return undefined;
  const { text, fixed } = withCorrectionsApplied(said.join(' ') + (isTaken ? '\n' : holdsOne ? ' ' : ', ') + next);
  if (!fixed.length || text.includes('\n')) return undefined;
  const before: string[] = [];
  const after: string[] = [];
  const others = [...said];
  let rest = text;
  for (; others.length > 1 && rest.startsWith(`${others[0]} `); before.push(others.shift()!))
    rest = rest.slice(others[0]!.length + 1);
  for (; others.length > 1 && rest.endsWith(` ${others.at(-1)}`); after.unshift(others.pop()!))
    rest = rest.slice(0, -others.at(-1)!.length - 1);
  return { breaths: [...before, rest, ...after], fixed };
}

/** `chosen`: the doctor turned to the section of the last remark. */
export function nextRemark(
  last: LastRemark | undefined,
  fragment: string,
  reader: ReportReader,
  chosen = false,
): { remark: Remark; goesOn: boolean; fixed: Correction[] } {
  const { text: said = '', to = -1, after = -1, segment } = last ?? {};
  if (said && onlyTakesBack(fragment))
    return {
      remark: { text: `${said}, ${fragment}`, to, after, segment: segment ?? '' },
      goesOn: true,
      fixed: [],
    };
  const before = chosen ? { to, segment, chosen } : { to: after, segment };
  const restated = corrected([said], fragment);
  const text = restated ? restated.breaths.join(' ') : withSameFinding(said, fragment);
  const breaths = restated || !said ? [text] : [said, text];
  const whole = breaths.map((breath) => ({ text: breath, whole: true }));
  const [first, second] = reader.read(whole, said ? before : { to, segment, chosen });
  if (!second)
    return { remark: { ...first!, after: said ? after : to }, goesOn: Boolean(said), fixed: restated?.fixed ?? [] };
  const [remark] = reader.read(whole.slice(1), { to, segment, chosen });
  // «Воротная вена расширена, тромб в просвете» is one sentence.
  return said.endsWith(',') && remark!.to === to
    ? { remark: { ...remark!, text: `${said} ${text}`, after }, goesOn: true, fixed: [] }
    : { remark: { ...remark!, after: to }, goesOn: false, fixed: [] };
}
