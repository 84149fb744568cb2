/** What the doctor takes back while dictating into the sections. */
import type { Correction } from '../../base/records/drafts.ts';
import { withCorrectionsApplied } from '../language/appliedCorrections.ts';
import { saysCorrection, takesBack } from '../language/corrections.ts';
import { sentencesOf } from '../language/forms.ts';
import { rangeOf } from './denialMarks.ts';
import { inputTarget, isCaretInText } from './insertText.ts';
import { textOf } from './markup.ts';

interface Restated {
  text: string;
  fixed: Correction[];
  /** The sentence in the report that the text takes the place of. */
  takenBack?: Range;
}

/** The phrase with its corrections applied. «Нет, слева» comes as one phrase with the sentence that it corrects. */
export function restated(phrase: string): Restated {
  const target = inputTarget();
  const last = target && !isCaretInText() ? sentencesOf(textOf(target)).at(-1) : undefined;
  if (target && last && (takesBack(phrase) || saysCorrection(last))) {
    const whole = withCorrectionsApplied(`${last}\n${phrase}`);
    const takenBack = rangeOf(target, last, target.textContent!.lastIndexOf(last));
    if (takenBack && whole.fixed.length > 0 && !whole.text.includes('\n')) return { ...whole, takenBack };
  }
  return withCorrectionsApplied(phrase);
}
