/** What becomes of each breath: it corrects the last remark or goes on with it, or it begins another one. */
import type { Correction } from '../../base/records/drafts.ts';
import { awaitsCorrection, takesBack } from '../language/corrections.ts';
import { withCorrectionsApplied } from './appliedCorrections.ts';
import { isNoun, isOftenAbsent, isSaidAbsent } from './learned.ts';
import type { Context, PlacedRemark, ReportReader } from './reportReader.ts';
import { withSameFinding } from './sameFinding.ts';
import { isOblique } from './wordForms.ts';
import { wordsOf } from './words.ts';

export interface LastRemark extends Context {
  text: string;
  /** The section of the remark before. */
  after: number;
}

export type Remark = PlacedRemark & LastRemark;

/** «Нет латерального мениска» and «нет аденомиоз», but not «нет свободной жидкости» */
function correctsWord(fragment: string): boolean {
  const [no, first = '', ...words] = wordsOf(fragment);
  if (no !== 'нет') return false;
  const noun = [first, ...words].find((word) => !isOblique(word)) ?? '';
  return isOblique(first) ? !isOftenAbsent(noun) : isNoun(first) && !isSaidAbsent(first);
}

/** What was said with the correction that follows it; undefined when that corrects nothing. */
export function corrected(said: string, next: string): { text: string; fixed: Correction[] } | undefined {
  const isTaken = takesBack(next) || awaitsCorrection(said);
  if (!said || (!isTaken && !correctsWord(next))) return undefined;
  const { text, fixed } = withCorrectionsApplied(said + (isTaken ? '\n' : ', ') + next);
  return fixed.length > 0 && !text.includes('\n') ? { text, fixed } : undefined;
}

/** `chosen`: the doctor turned to the section of the last remark. */
export function nextRemark(
  last: LastRemark | undefined,
  fragment: string,
  reader: ReportReader,
  chosen = false,
): { remark: Remark; goesOn: boolean; fixed: Correction[] } {
  const { text: said = '', to = -1, after = -1, segment } = last ?? {};
  const before = chosen ? { to, segment, chosen } : { to: after, segment };
  const restated = corrected(said, fragment);
  const text = restated ? restated.text : withSameFinding(said, fragment);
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
