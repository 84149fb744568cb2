/** What the doctor changes of the last sentence while dictating into the sections. */
import type { Correction } from '../../base/records/drafts.ts';
import { withCorrectionsApplied } from '../language/appliedCorrections.ts';
import { belongTogether, joined, jointOf } from '../language/breaths.ts';
import { saysCorrection, takesBack } from '../language/corrections.ts';
import { sentencesOf } from '../language/forms.ts';
import { asWritten } from '../language/spelling.ts';
import { withSameFinding } from '../language/unsaidWords.ts';
import { rangeOf } from './denialMarks.ts';
import { inputTarget, isCaretInText } from './insertText.ts';
import { textOf } from './markup.ts';
import { activeSection } from './state.ts';

interface Restated {
  text: string;
  fixed: Correction[];
  /** The sentence in the report that the text takes the place of. */
  takenBack?: Range;
}

/**
 * The phrase with its corrections applied. «Нет, слева» comes as one phrase with the sentence that it corrects, and «в
 * левой почке» with the cyst that was said before.
 */
export function restated(phrase: string): Restated {
  const target = inputTarget();
  const last = target && !isCaretInText() ? sentencesOf(textOf(target)).at(-1) : undefined;
  if (target && last && (takesBack(phrase) || saysCorrection(last))) {
    const whole = withCorrectionsApplied(`${last}\n${phrase}`);
    const takenBack = rangeOf(target, last, target.textContent!.lastIndexOf(last));
    if (takenBack && whole.fixed.length > 0 && !whole.text.includes('\n'))
      return { ...whole, text: asWritten(whole.text), takenBack };
  }
  const whole = last && jointOf(last, phrase) === ' ' ? joined(last, ' ', phrase) : '';
  // «До одиннадцати», «миллиметров»
  if (target && last && (belongTogether(last, phrase) || asWritten(whole) !== whole)) {
    const takenBack = rangeOf(target, last, target.textContent!.lastIndexOf(last));
    if (takenBack) return { text: asWritten(joined(last, ' ', phrase)), fixed: [], takenBack };
  }
  const corrected = withCorrectionsApplied(last ? withSameFinding(last, phrase, activeSection()?.t) : phrase);
  return { ...corrected, text: asWritten(corrected.text) };
}
