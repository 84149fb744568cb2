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

const unusual = (remarks: readonly PlacedRemark[]) => remarks.filter(({ text }) => !saysNormal(text));

/** Those of the remarks before that tell of what this text compares. */
function comparedIn(before: readonly PlacedRemark[], text: string, isDated: boolean): PlacedRemark[] {
  const words = plainWords(text);
  const finding = words.find((word, at) => isNoun(word) && (isFinding(word) || (!at && isDated)));
  const subject = finding ?? words.find((word) => isStructure(word) || namesOrgan(word));
  const tellingOf = (isMeant: (word: string) => boolean) => before.filter((one) => plainWords(one.text).some(isMeant));
  const named = subject ? tellingOf((word) => isForm(word, subject)) : [];
  if (named.length) return named;
  // «Размеры образования прежние»
  const same = tellingOf((word) => isFinding(word) && words.some((one) => isForm(word, one)));
  return finding || same.length || !IS_SIZE.test(text) ? same : unusual(before);
}

/** The last that was measured in two directions, else the last measured, else the last. */
const mainOf = (remarks: readonly PlacedRemark[]): PlacedRemark | undefined =>
  [SIZES, SIZE].flatMap((size) => remarks.findLast(({ text }) => size.test(text)) ?? [])[0] ?? remarks.at(-1);

/**
 * «Год назад киста была 36 мм» stands where the cyst was measured, «размеры были 22 на 17 мм» where the largest was, and so does
 * «других образований нет», if nothing was told before it in its own section.
 */
export const withBackReferences = (
  remarks: readonly PlacedRemark[],
  sections: readonly KnownSection[],
): PlacedRemark[] => {
  const comparison = sections.findIndex(({ t }) => t === COMPARISON);
  const placed = remarks.map((one, i) => {
    const text = one.text.replace(COMPARED, '');
    const isDated = text !== one.text;
    const all = remarks.slice(0, i);
    const isOfOthers = one.to >= 0 && /^других /i.test(text) && !all.some(({ to }) => to === one.to);
    const isCompared = (isDated || one.to === comparison) && !TELLS_WHERE.test(text);
    if (!isOfOthers && !isCompared) return one;
    const before = all.filter(({ to }) => sections[to]?.x);
    const told = mainOf([...comparedIn(before, text, isDated), ...(isOfOthers ? unusual(before) : [])]);
    return told ? { ...one, to: told.to } : one;
  });
  // «Камень был 4 мм · остальное без изменений»
  const isRest = ({ text, to }: PlacedRemark) => to === comparison && /^(?:в )?остальн/i.test(text);
  return placed.map((one, i) => (i && isRest(one) ? { ...one, to: placed[i - 1]!.to } : one));
};
