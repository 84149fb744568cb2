/** The section of each remark: where similar ones belong. */
import type { Correction } from '../../base/records/drafts.ts';
import { awaitsCorrection, takesBack } from '../language/corrections.ts';
import { factLevels, factText, oneLevel } from '../language/factText.ts';
import { withCorrectionsApplied } from './appliedCorrections.ts';
import { knowledge } from './knownExamples.ts';
import { saysNormal } from './normal.ts';
import { isWhole, joined, jointOf, namesItsSubject, saysSomething, speaksOfRest, withSameFinding } from './remarks.ts';
import type { SectionFits } from './sectionFits.ts';
import { wordsOf } from './subjects.ts';
import { isOblique, pointsBack, SIDE } from './wordForms.ts';

/** The ready text of the whole report says the same. */
export const WHOLE_STUDY = -2;
/** Several sections suit it alike, or none tells of it: «киста» by itself. */
export const UNTOLD = -3;

export interface Remark {
  text: string;
  /** -1 for none that the report has, `WHOLE_STUDY` or `UNTOLD`. */
  to: number;
  /** The section of the remark before. */
  after: number;
  /** The pair of vertebrae that was spoken of last. */
  segment?: string;
}

/** A remark goes on about the last section unless another suits it so much better. */
const STAYS = 0.28;
/** More where the doctor turned to that section, or the remark itself points back. */
const HOLDS = 0.75;
/** What resembles less stays where the last remark stands. */
const ENOUGH = 0.5;
/** So much better a remark has to suit a section that the report lacks. */
const LACKS = 1.45;
/** Sections that differ by less suit a remark alike. */
const ALIKE = 0.02;
const BARE = 0.25;
/** One word resembles so much only what was said there several times. */
const KNOWN = 1.5;

interface Setting {
  fits: SectionFits;
  /** The section that the remark goes on in, unless it tells of another. */
  last: number;
  chosen: boolean;
  segment: string;
}

function sectionOf(text: string, { fits: fitsOf, last, chosen, segment }: Setting): number {
  const { fits, elsewhere, study } = fitsOf(text, segment);
  const goesOn = last < 0 ? UNTOLD : last;
  const isNormal = saysNormal(text);
  if (isNormal && study > Math.max(fits[0]?.score ?? 0, elsewhere))
    // «Слева норма» is said of what was described on the right.
    return (chosen || (last >= 0 && SIDE.test(wordsOf(text)[0] ?? ''))) && !speaksOfRest(text) ? last : WHOLE_STUDY;
  // «Контуры ровные» is said of anything.
  const hold = chosen || pointsBack(wordsOf(text)) ? HOLDS : STAYS * (isNormal ? 1.6 : 1);
  // «Латеральный мениск цел», when the medial one was spoken of
  const turns = fits.some(({ isNamed }) => isNamed) && !fits.some(({ to, isNamed }) => isNamed && to === last);
  const [best, next] = [...fits, { to: fitsOf.others, score: elsewhere / LACKS }]
    .map(({ to, score }) => ({ to, score: score + (to >= 0 && to === last && !turns ? hold : 0) }))
    .sort((a, b) => b.score - a.score);
  if (!best || best.score < ENOUGH) return goesOn;
  // «Киста» by itself may lie anywhere, «стеатоз» under one section only, whatever was said before.
  const isBare = wordsOf(text).filter((word) => /^[а-яa-z]{3}/.test(word)).length === 1;
  const [first, second] = fits;
  if (isBare && first && second && best.to !== last && !isNormal) {
    const isAlike = ({ score }: { score: number }) => first.score - score < BARE * first.score;
    if (!isAlike(second) || first.score > KNOWN) return best.to;
    return fits.some((fit) => fit.to === last && isAlike(fit)) ? last : UNTOLD;
  }
  // Where nothing was found, any section that says so will do.
  return next && best.to !== last && best.score - next.score < ALIKE && !isNormal ? goesOn : best.to;
}

const segmentIn = (text: string): string => factLevels(factText(text)).findLast(oneLevel) ?? '';

/** «Нет латерального мениска», but not «нет свободной жидкости» */
function correctsWord(fragment: string): boolean {
  const [no, ...words] = wordsOf(fragment);
  const noun = words.find((word) => !isOblique(word)) ?? '';
  return no === 'нет' && words.length > 0 && isOblique(words[0]!) && !knowledge().subjects.isOftenAbsent(noun);
}

/** «Пустое турецкое седло» · «миндалины мозжечка опущены»: a whole remark on something else. */
const beginsElsewhere = (last: Remark, next: Remark): boolean =>
  last.to >= 0 && next.to >= 0 && next.to !== last.to && namesItsSubject(last.text) && isWhole(next.text);

/**
 * What becomes of a fragment that was said after the `last` remark: it corrects that or goes on with it, which may tell only
 * now where both belong, or it begins another one. `chosen`: the doctor turned to the last section.
 */
export function nextRemark(
  last: Remark | undefined,
  fragment: string,
  fits: SectionFits,
  chosen = false,
): { remark: Remark; goesOn: boolean; fixed: Correction[] } {
  const settle = (text: string, section: number, after: number): Remark => {
    const segment = segmentIn(text) || (last && (fits.segments[last.to] || last.segment)) || '';
    return { text, to: sectionOf(text, { fits, last: section, chosen, segment }), after, segment };
  };
  const isTaken = last && (takesBack(fragment) || awaitsCorrection(last.text));
  const restated = isTaken
    ? withCorrectionsApplied(`${last.text}\n${fragment}`)
    : last && correctsWord(fragment)
      ? withCorrectionsApplied(`${last.text}, ${fragment}`)
      : undefined;
  if (last && restated?.fixed.length && !restated.text.includes('\n'))
    return { remark: settle(restated.text, last.after, last.after), goesOn: true, fixed: restated.fixed };
  const text = last ? withSameFinding(last.text, fragment) : fragment;
  const after = last && last.to >= 0 ? last.to : -1;
  const alone = settle(text, after, after);
  const joint = last && text === fragment && !beginsElsewhere(last, alone) && jointOf(last.text, fragment);
  if (last && joint) {
    const before = chosen || saysSomething(last.text) ? last.to : last.after;
    // «Киста левой почки», «34 мм, нет, правой»
    const whole = withCorrectionsApplied(joined(last.text, joint, fragment));
    return { remark: settle(whole.text, before, last.after), goesOn: true, fixed: whole.fixed };
  }
  const remark = alone;
  // «Воротная вена расширена, тромб в просвете» is one sentence.
  return last?.text.endsWith(',') && remark.to === last.to
    ? { remark: { ...last, text: joined(last.text, ' ', text) }, goesOn: true, fixed: [] }
    : { remark, goesOn: false, fixed: [] };
}
