// no-i18n-file: the label of a doubt
/** Marks the sentences that a model has put under another section than similar ones belong to. */
import type { DraftDoubt, SectionTexts } from '../../../base/records/drafts.ts';
import type { DraftSection } from '../../../base/records/report.ts';
import { dPlain, dSents, sentencesOf } from '../../language/forms.ts';
import { reportReader } from '../../placing/reportReader.ts';
import { sectionAgrees, writtenSections } from '../sections.ts';

/** So probable another section has to be, and so improbable its own. */
const PROBABLE = 0.9;
const IMPROBABLE = 0.005;

export function misplaced(sections: DraftSection[], secs: SectionTexts): DraftDoubt[] {
  const reader = reportReader(sections);
  /** By itself, and also behind a sentence of the section where it stands: «в ней перегородки». */
  const isElsewhere = (sentence: string, at: number) =>
    // «Ранее оперирован на уровне C6-C7» may stand with that level, though it tells of the past.
    !reader.namedIn(sentence).includes(at) &&
    [undefined, { to: at, segment: reader.segments[at] }].every((before) => {
      const suited = reader.suits(sentence, before);
      const shareOf = (to: number) => suited.find((one) => one.to === to)?.share ?? 0;
      const [best] = suited;
      return best !== undefined && best.to >= 0 && best.share > PROBABLE && shareOf(at) < IMPROBABLE;
    });
  return writtenSections(sections, secs).flatMap(({ section, at, text }) => {
    if (section.k) return [];
    const old = new Set(dSents(section.x));
    return sentencesOf(text)
      .filter((sentence) => !old.has(dPlain(sentence)))
      .filter((sentence) => !sectionAgrees(section.t, sentence) || isElsewhere(sentence, at))
      .map((sentence) => ({ to: at, text: sentence, maybe: '', heard: sentence, why: 'раздел', in: sentence }));
  });
}
