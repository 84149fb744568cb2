// no-i18n-file: section titles and spoken Russian
/** In which sections of a report on the spine the levels are told of. */
import type { SectionHeading } from '../../base/records/report.ts';
import { factLevels, factText } from '../language/factText.ts';
import { distinct } from '../language/forms.ts';
import { oneLevel } from '../language/levels.ts';
import { segmentLevel } from '../language/segments.ts';
import { isLevel, tokensOf } from './features.ts';
import { saysNormal } from './normal.ts';
import { DISCS, OF_LEVEL, UNTOLD } from './reportSubjects.ts';

/** The words of a text, in which all levels are alike. */
export const plainWords = (text: string): string[] => tokensOf(text).map(({ word }) => word);

/** The segments of the spine that a text names. */
export const pairsIn = (text: string): string[] => distinct(factLevels(factText(text)).filter(oneLevel));

/** «Задний край тела», but not «тела позвонков» */
const isOfVertebra = (words: readonly string[]): boolean =>
  words.some((word, i) => word === 'позвонка' || (word === 'тела' && words[i + 1] !== 'позвонков'));

export function spineOf(sections: readonly SectionHeading[]) {
  const segments = sections.map(({ t }) => segmentLevel(t));
  const discs = sections.findIndex(({ t }) => t === DISCS);

  /** «Диски», «на соседних уровнях», but not «сегменты» of a heart. */
  const speaksOfLevels = (words: readonly string[]): boolean =>
    discs >= 0 && words.some((word) => /^(?:диски|дисков|сегмент(?:ы|ов|ах)|уровн(?:и|ей|ях))$/.test(word));

  /** «На уровнях L3-L4 и L4-L5 протрузии» is told of the discs, but «отверстия L4-L5 и L5-S1» are none. */
  function isOfDiscs(named: readonly string[], text: string): boolean {
    if (named.length === 1 || discs < 0) return false;
    const speaksOfSeveral = speaksOfLevels(plainWords(text));
    return named.length ? saysNormal(text) || (speaksOfSeveral && !/отверсти/i.test(text)) : speaksOfSeveral;
  }

  /** For a remark that suits the section `to` best, or `OF_LEVEL`. `segment` was spoken of last. */
  function sectionOf(to: number, text: string, segment = ''): number {
    const named = pairsIn(text);
    if (to !== OF_LEVEL && !(to === discs && named.length === 1)) return to;
    if (isOfDiscs(named, text)) return discs;
    const found = (named.length ? named : [segment]).map((pair) => segments.indexOf(pair || '-')).find((at) => at >= 0);
    return found ?? (discs >= 0 && (to === discs || saysNormal(text)) ? discs : UNTOLD);
  }

  /** What was found at a level is mostly followed by more of that level, and by what is normal of the same vertebra. */
  const mayGoOn = (words: readonly string[], text: string): boolean =>
    discs >= 0 && !words.some(isLevel) && !speaksOfLevels(words) && (!saysNormal(text) || isOfVertebra(words));

  return { segments, speaksOfLevels, sectionOf, mayGoOn };
}
