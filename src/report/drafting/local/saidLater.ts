/** What is said behind the description of something else, and still isn't told of that. */
import { dPlain } from '../../language/forms.ts';
import { isForm } from '../../placing/changedWords.ts';
import { conclusiveness } from '../../placing/context.ts';
import { isNoun } from '../../placing/learned.ts';
import { COMPARED } from '../../placing/remarks.ts';
import type { PlacedRemark } from '../../placing/reportReader.ts';
import type { KnownSection } from '../../placing/reportSubjects.ts';
import { plainWords } from '../../placing/words.ts';
import { isSurelyAdvice } from '../conclusion/advice.ts';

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

/** «По сравнению с 2021 годом грыжа выросла» stands where the hernia was told of last. */
export const withComparedTold = (remarks: readonly PlacedRemark[]): PlacedRemark[] =>
  remarks.map((one, i) => {
    const [subject = ''] = COMPARED.test(one.text) ? plainWords(one.text.replace(COMPARED, '')) : [];
    const speaksOfIt = ({ text, to }: PlacedRemark) =>
      to >= 0 && plainWords(text).some((word) => isForm(word, subject));
    const told = isNoun(subject) ? remarks.slice(0, i).findLast(speaksOfIt) : undefined;
    return told ? { ...one, to: told.to } : one;
  });
