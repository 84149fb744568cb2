/**
 * A phrase that was said straight into the sections: what it changes of the last remark, and where both belong. «Нет, слева»
 * comes as one with the remark that it corrects, and «в левой почке» with the cyst that was said before.
 */
import type { Correction } from '../../base/records/drafts.ts';
import { onlyTakesBack, takesBack } from '../language/corrections.ts';
import { sentencesOf } from '../language/forms.ts';
import { asWritten } from '../language/spelling.ts';
import { withCorrectionsApplied } from '../placing/appliedCorrections.ts';
import { type LastRemark, nextRemark } from '../placing/place.ts';
import { type ReportReader, readerOf } from '../placing/reportReader.ts';
import { UNTOLD, WHOLE_STUDY } from '../placing/reportSubjects.ts';
import { isCaretInText, rangeOf } from './insertText.ts';
import { textOf } from './markup.ts';
import { PREAMBLE } from './openReport.ts';
import { sectionView, templateTextOf } from './sections.ts';
import { panel, shownReport } from './state.ts';

export interface Restated {
  text: string;
  fixed: Correction[];
  /** The sentence in the report that the text takes the place of. */
  takenBack?: Range;
  /** As in `Remark`. */
  to: number;
}

const readerOfReport = (): ReportReader =>
  readerOf((shownReport()?.sections ?? []).map((section) => ({ ...section, x: templateTextOf(section) })));

/** The last remark, as long as nobody turned to another section. */
let before: LastRemark = { text: '', to: -1, after: -1 };

/** «Миома матки» waits in the free dictation where no section is hers, and so does «4 см» after it. */
let waiting = '';

function withWaiting(fragment: string): Restated {
  const { remark, goesOn } = nextRemark(before, fragment, readerOfReport());
  before = goesOn || remark.to === UNTOLD ? { ...remark, to: -1 } : remark;
  return { text: fragment, fixed: [], to: before.to };
}

/** The remarks that were said in one breath. «Нет, слева» is none of its own. */
export const remarksSaid = (breath: string): string[] =>
  takesBack(breath)
    ? [breath]
    : readerOfReport()
        .read([{ text: asWritten(breath) }], { to: panel.active, segment: before.segment })
        .map(({ text }) => text);

const withoutStop = (sentence: string) => sentence.replace(/[.;]$/, '');

export function restated(phrase: string): Restated {
  const isWaiting = waiting && !panel.chosen && shownReport()?.raw.endsWith(waiting) && !isCaretInText();
  const next = isWaiting ? withWaiting(asWritten(phrase)) : inSection(phrase);
  waiting = next.to === -1 ? next.text : '';
  return next;
}

function inSection(phrase: string): Restated {
  const { active, chosen } = panel;
  const section = shownReport()?.sections[active];
  const { text, fixed } = withCorrectionsApplied(phrase);
  const target = sectionView(active)?.said;
  if (!section || !target || isCaretInText()) return { text: asWritten(text), fixed, to: active };
  const own = sentencesOf(textOf(target)).at(-1);
  const isDescribed = !section.k && !PREAMBLE.includes(section.t);
  const { after, segment } = before.to === active ? before : { after: active };
  const last =
    own || (chosen && isDescribed) ? { text: withoutStop(own ?? ''), to: active, after, segment } : undefined;
  const next = nextRemark(last, asWritten(text), readerOfReport(), chosen && isDescribed);
  const { remark, goesOn } = next;
  if (section.k || (goesOn && remark.to === UNTOLD)) remark.to = active;
  before = remark;
  // What only adds to the last remark can be taken out by itself again.
  const [said, whole] = [withoutStop(own ?? ''), remark.text];
  const isAdded = whole.startsWith(said) && !next.fixed.length && !onlyTakesBack(phrase);
  if (goesOn && said && said === own && remark.to === active && isAdded)
    return { text: whole.slice(said.length).replace(/^[\s,:]+/, ''), fixed, to: active };
  const takenBack = goesOn && own ? rangeOf(target, own, target.textContent!.lastIndexOf(own)) : undefined;
  return { text: asWritten(remark.text), fixed: [...fixed, ...next.fixed], to: remark.to, takenBack };
}

/** The section of the shown report that a phrase belongs to when it was said in the one at `last`. */
export function sectionOf(phrase: string, last: number): number {
  const { to } = nextRemark({ text: '', to: last, after: last }, asWritten(phrase), readerOfReport()).remark;
  // «Там перегородки», «25 мм»
  return to === UNTOLD || to === WHOLE_STUDY ? last : to;
}
