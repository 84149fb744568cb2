/** The words by which sections are named, as far as their templates are known. */

import { lazily } from '../../base/lazily.ts';
import type { ReportTemplate } from '../../base/records/report.ts';
import templates from '../templates/templates.json';
import { isAdjective } from './wordForms.ts';
import { plainWords } from './words.ts';

const SIDE = /* no-i18n */ /^с(?:права|лева)$/;
const described = (templates as ReportTemplate[]).flatMap(({ sections }) => sections.filter(({ k }) => !k));
const titles = lazily(() => new Set(described.map(({ t }) => plainWords(t).join(' '))));
const names = lazily(() => {
  // «Свободная» tells how the fluid is.
  const words = described.flatMap(({ t, aliases = [] }) =>
    [t, ...aliases].flatMap((name) => plainWords(name).filter((word, i) => !i || !isAdjective(word))),
  );
  return new Set(words.filter((word) => word.length > 2 && !SIDE.test(word)));
});

/** «Почки», and «поджелудочная» by itself. */
export const namesOrgan = (word: string): boolean => names().has(word);

/** «Желудок и кишечник» */
export const isTitle = (words: readonly string[]): boolean => titles().has(words.join(' '));
