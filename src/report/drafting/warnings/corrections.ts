// no-i18n-file: spoken Russian
import { isRecord } from '../../../base/isRecord.ts';
import type { Correction } from '../../../base/records/drafts.ts';
import { FIX } from '../../language/corrections.ts';
import { dPlain } from '../../language/forms.ts';

const corrects = (text: string): boolean => FIX.test(text) || / (?:не|а именно) /.test(text);

/** Takes words out of a blank-framed text wherever a correction word soon follows them. */
function withoutCancelled(spoken: string, words: string): string {
  const [framed, denied] = [` ${words} `, ` не ${words} `];
  let text = spoken;
  for (let at = text.indexOf(framed); at >= 0; at = text.indexOf(framed, at)) {
    let after = text.slice(at + framed.length - 1);
    if (!corrects(after.slice(0, 90))) {
      at++;
      continue;
    }
    // «слева, нет, не слева, а справа»
    const repeated = after.indexOf(denied);
    if (repeated >= 0 && repeated <= 60) after = after.replace(denied, ' ');
    text = text.slice(0, at) + after;
  }
  return text;
}

/** The corrections that the model claims and the dictation bears out, and the dictation without what they cancel. */
export function applyCorrections(said: string, claimed: unknown): { fixed: Correction[]; standing: string } {
  const fixed: Correction[] = [];
  const seen = new Set(['']);
  let standing = ` ${dPlain(said)} `;
  for (const claim of Array.isArray(claimed) ? claimed.slice(0, 12) : []) {
    if (!isRecord(claim) || typeof claim.was !== 'string') continue;
    const words = dPlain(claim.was);
    if (seen.has(words)) continue;
    seen.add(words);
    const rest = withoutCancelled(standing, words);
    if (rest === standing) continue;
    standing = rest;
    const now = typeof claim.now === 'string' ? claim.now.replace(/[{}]/g, '') : '';
    fixed.push({ was: claim.was.trim().slice(0, 120), now: now.trim().slice(0, 120) });
  }
  return { fixed: fixed.slice(0, 8), standing };
}
