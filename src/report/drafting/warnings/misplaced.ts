// no-i18n-file: the label of a doubt
/** Marks the sentences that a model has put under another section than similar ones belong to. */
import type { DraftDoubt, SectionTexts } from '../../../base/records/drafts.ts';
import type { DraftSection } from '../../../base/records/report.ts';
import { dPlain, dSents, dWords, sentencesOf } from '../../language/forms.ts';
import { cNear } from '../../language/nearWords.ts';
import { sectionFits } from '../../placing/sectionFits.ts';
import { sectionAgrees, writtenSections } from '../sections.ts';

/** So well it has to suit another section, and so much better than its own. */
const SUITS = 1;
const AHEAD = 1.6;

/** Whether a sentence has all the words of a title. */
const isNamed = (title: string, sentence: string): boolean =>
  dWords(title).every((word) => dWords(sentence).some((other) => cNear(other, word)));

export function misplaced(sections: DraftSection[], secs: SectionTexts): DraftDoubt[] {
  const fitsOf = sectionFits(sections);
  const isElsewhere = (sentence: string, at: number) => {
    const { fits, elsewhere } = fitsOf(sentence, fitsOf.segments[at]);
    const own = at === fitsOf.others ? elsewhere : (fits.find(({ to }) => to === at)?.score ?? 0);
    const best = fits[0]?.score ?? 0;
    // «Средняя мозговая артерия» suits the «Задние мозговые артерии» nearly as well.
    const namesOther =
      !fitsOf.segments[at] &&
      !isNamed(sections[at]!.t, sentence) &&
      fits.some(({ to }) => isNamed(sections[to]!.t, sentence));
    return best >= SUITS && best > own * (namesOther ? 1 : AHEAD);
  };
  return writtenSections(sections, secs).flatMap(({ section, at, text }) => {
    if (section.k) return [];
    const old = new Set(dSents(section.x));
    return sentencesOf(text)
      .filter((sentence) => !old.has(dPlain(sentence)))
      .filter((sentence) => !sectionAgrees(section.t, sentence) || isElsewhere(sentence, at))
      .map((sentence) => ({ to: at, text: sentence, maybe: '', heard: sentence, why: 'раздел', in: sentence }));
  });
}
