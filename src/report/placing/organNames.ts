/** The words by which sections are named, as far as their templates are known. */

import { lazily } from '../../base/lazily.ts';
import type { ReportTemplate } from '../../base/records/report.ts';
import templates from '../templates/templates.json';
import { isFinding, isNoun, isStructure } from './learned.ts';
import { OTHERS } from './reportSubjects.ts';
import { isAdjective } from './wordForms.ts';
import { plainWords } from './words.ts';

const SIDE = /* no-i18n */ /^с(?:права|лева)$/;
/** «Показания» and «Динамика» have no ready text, and name nothing that is there. «Другие органы» do. */
const described = (templates as ReportTemplate[]).flatMap(({ sections }) =>
  sections.filter(({ t, k, x }) => !k && (x || t === OTHERS)),
);
const names = lazily(() => {
  // «Свободная» tells how the fluid is.
  const words = described.flatMap(({ t, aliases = [] }) =>
    [t, ...aliases].flatMap((name) => plainWords(name).filter((word, i) => !i || !isAdjective(word))),
  );
  return new Set(words.filter((word) => word.length > 2 && !SIDE.test(word)));
});

/** «Почки», and «поджелудочная» by itself. */
export const namesOrgan = (word: string): boolean => names().has(word);

/** «Печень», «пкс»: something is said of it. */
const isName = (word: string): boolean =>
  !SIDE.test(word) && !isFinding(word) && (namesOrgan(word) || (isStructure(word) && isNoun(word)));

/** How many things are named, before anything is said of them: 2 in «печень и правая почка», 0 in «перикард обычный». */
export function namesOnly(words: readonly string[]): number {
  const names = words.filter((word) => isName(word) && !isAdjective(word));
  const isAll = words.every((word) => isName(word) || isAdjective(word) || word === 'и');
  return isAll && isName(words.at(-1) ?? '') ? Math.max(1, names.length) : 0;
}
