// no-i18n-file: the label of a doubt
/** Marks the sentences that a model has put under another organ than the one that they speak of. */
import type { DraftDoubt, SectionTexts } from '../../../base/records/drafts.ts';
import type { DraftSection } from '../../../base/records/report.ts';
import { low, wholeWord } from '../../../base/wordEdges.ts';
import { statesFinding } from '../../language/denials/contradiction.ts';
import { dPlain, dSents, sentencesOf } from '../../language/forms.ts';
import { segmentLevel } from '../../language/segments.ts';
import type { RoutingPlan } from '../local/plan.ts';
import { sectionWords } from '../local/sectionWords.ts';
import type { Vocabulary } from '../local/vocabulary.ts';
import { levels, norm } from '../pieces/facts.ts';
import { isNamedByHeading, sectionAgrees, writtenSections } from '../sections.ts';

/** So well has another section to be named, or to fit as the program's own choice, and so much better than this one. */
const NAMED = 0.8;
const FITS = 1;
const AHEAD = 2;

const REFERS_BACK = wholeWord('(?:в|на|у|с|из|от|к) не(?:й|м|го)|е[ей]|его|них|их|там же|рядом');

/** «l5-s1» */
const segmentsIn = (text: string): string[] => levels(norm(text)).filter((level) => level.includes('-'));

/** How many of the words of one text stand in another. */
function shared(text: string, other: string): number {
  const words = dPlain(text).split(' ');
  const others = new Set(dPlain(other).split(' '));
  return words.filter((word) => others.has(word)).length / words.length;
}

/** `planned` is where the program itself would put the phrases, which decides for those that name no organ. */
export function misplaced(
  sections: DraftSection[],
  secs: SectionTexts,
  { items }: RoutingPlan,
  known: Vocabulary,
): DraftDoubt[] {
  const words = sectionWords(sections, known);

  function isElsewhere(sentence: string, at: number): boolean {
    const source = items.reduce(
      (best, item, i) => {
        const score = shared(sentence, item.text);
        // «Признаков диссекции нет» may be said of each artery.
        const isBetter = score > best.score || (score === best.score && item.to === at);
        return isBetter ? { i, score } : best;
      },
      { i: -1, score: 0.5 },
    );
    const planned = items[source.i];
    if (!planned || planned.to === at || sections[planned.to]!.k) return false;
    if (isNamedByHeading(sections[at]!.t)) return true;
    const segment = segmentLevel(sections[at]!.t);
    if (segment && segmentsIn(sentence).length === 0) {
      const last = items
        .slice(0, source.i + 1)
        .flatMap(({ text }) => segmentsIn(text))
        .at(-1);
      if (last && last !== segment) return true;
    }
    const ranking = words.fits(sentence);
    const [best] = ranking;
    const here = ranking.find(({ to }) => to === at);
    // It goes on about what was said before it, or begins what comes after.
    const isBeside = [items[source.i - 1], items[source.i + 1]].some((item) => item?.to === at);
    if (isBeside && REFERS_BACK.test(low(sentence))) return false;
    const isSure =
      best && (best.named >= NAMED || (best.to === planned.to && best.score >= FITS && statesFinding(sentence)));
    if (isSure) return best.score > AHEAD * (here?.score ?? 0);
    if (isBeside) return false;
    const mayStand = words.mayHold(sentence, at);
    return words.namesStructure(sentence) ? !here && statesFinding(sentence) : statesFinding(sentence) || !mayStand;
  }

  return writtenSections(sections, secs).flatMap(({ section, at, text }) => {
    if (section.k) return [];
    const old = new Set(dSents(section.x));
    return sentencesOf(text)
      .filter((sentence) => !old.has(dPlain(sentence)))
      .filter((sentence) => !sectionAgrees(section.t, sentence) || isElsewhere(sentence, at))
      .map((sentence) => ({ to: at, text: sentence, maybe: '', heard: sentence, why: 'раздел', in: sentence }));
  });
}
