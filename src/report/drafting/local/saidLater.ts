/** What is said behind the description of something else, and still isn't told of that. */
import { dPlain } from '../../language/forms.ts';
import { isForm } from '../../placing/changedWords.ts';
import { conclusiveness } from '../../placing/context.ts';
import { isFinding, isNoun, isStructure } from '../../placing/learned.ts';
import { saysNormal } from '../../placing/normal.ts';
import { namesOrgan } from '../../placing/organNames.ts';
import { COMPARED } from '../../placing/remarks.ts';
import type { PlacedRemark } from '../../placing/reportReader.ts';
import { COMPARISON, type KnownSection } from '../../placing/reportSubjects.ts';
import { plainWords } from '../../placing/words.ts';
import { isSurelyAdvice } from '../conclusion/advice.ts';

const SIZE = /\d мм/;
/** «Размеры прежние», «было 19 мм» */
const IS_SIZE = /размер|\d мм/i;
const SIZES = /\d на \d+ мм/;
/** «Появился новый очаг в лобной доле» */
const TELLS_WHERE = /(?<![а-яё])(?:появи|нов(?:ы|ая|ое)).* (?:в|на) /i;

/** So much has to tell that a remark describes no more. */
const CONCLUDES = 1;

/** «Контроль через год» behind all that was found is to be done next, though a study may be made for it, too. «По нему УЗИ» stays there. */
export function withAdviceApart(
  remarks: readonly PlacedRemark[],
  sections: readonly KnownSection[],
  said: string,
): PlacedRemark[] {
  const advice = sections.findIndex(({ k }) => k === 'rec');
  const told = remarks.map(({ text }) => plainWords(text));
  const plain = dPlain(said);
  // «Показания: контроль после лечения»
  const isNamed = ({ text, to }: PlacedRemark) =>
    [sections[to]?.t ?? '', ...(sections[to]?.aliases ?? [])].some((name) => plain.includes(dPlain(`${name} ${text}`)));
  const isAdvised = (i: number): boolean =>
    remarks[i]!.to === advice ||
    (i > 0 &&
      (remarks[i]!.to !== remarks[i - 1]!.to || isAdvised(i - 1)) &&
      isSurelyAdvice(remarks[i]!.text) &&
      !isNamed(remarks[i]!) &&
      conclusiveness(told.slice(0, i), told[i]!) > CONCLUDES);
  const described = remarks.findLastIndex((_, i) => !isAdvised(i));
  return remarks.map((one, i) => (advice >= 0 && i > described ? { ...one, to: advice } : one));
}

/**
 * «Год назад киста была 36 мм» stands where the cyst was measured, «размеры были 22 на 17 мм» where the largest was, and so does
 * «других образований нет», if nothing was told before it in its own section.
 */
export const withBackReferences = (
  remarks: readonly PlacedRemark[],
  sections: readonly KnownSection[],
): PlacedRemark[] => {
  const comparison = sections.findIndex(({ t }) => t === COMPARISON);
  return remarks.map((one, i) => {
    const text = one.text.replace(COMPARED, '');
    const all = remarks.slice(0, i);
    const isOfOthers = one.to >= 0 && /^других /i.test(text) && !all.some(({ to }) => to === one.to);
    const isCompared = one.to === comparison || text !== one.text;
    if (!isOfOthers && (!isCompared || TELLS_WHERE.test(text))) return one;
    const words = plainWords(text);
    const finding = words.find((word, at) => isNoun(word) && (isFinding(word) || (!at && text !== one.text)));
    const subject = finding ?? words.find((word) => isStructure(word) || namesOrgan(word));
    const before = all.filter(({ to }) => sections[to]?.x);
    const tellsOf = (isMeant: (word: string) => boolean) =>
      before.filter((other) => plainWords(other.text).some(isMeant));
    const named = tellsOf((word) => subject !== undefined && isForm(word, subject));
    // «Размеры образования прежние»
    const same = named.length ? named : tellsOf((word) => isFinding(word) && words.some((one) => isForm(word, one)));
    if (isOfOthers || (!finding && !same.length && IS_SIZE.test(text)))
      same.push(...before.filter((other) => !saysNormal(other.text)));
    const measured = [SIZES, SIZE].flatMap((size) => same.findLast((other) => size.test(other.text)) ?? []);
    const told = measured[0] ?? same.at(-1);
    return told ? { ...one, to: told.to } : one;
  });
};
