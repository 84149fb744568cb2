// no-i18n-file: Russian units
/** Remarks that only tell how large something is. */

import { isPredicate } from './wordForms.ts';
import { wordsOf } from './words.ts';

/** «Размер селезёнки 110 мм» and «селезёнка 110 мм» */
const MEASURE = /^(?:размер|диаметр|толщин|ширин|длин|высот)[а-я]*$/;
const IN_MM: Record<string, number> = { мм: 1, см: 10 };

export interface Size {
  of: string;
  mm: number;
}

/** Undefined where more is said than how large something is. */
export function sizeIn(text: string): Size | undefined {
  const words = wordsOf(text);
  const numbers = words.filter((word) => /^\d/.test(word));
  const unit = IN_MM[words.at(-1) ?? ''];
  // «Матка в ретрофлексии 62 на 51 мм»
  const names = words.filter(
    (word, i) =>
      word.length > 2 && !/^\d/.test(word) && !MEASURE.test(word) && !(i > 1 && /^(?:во?|на)$/.test(words[i - 1]!)),
  );
  if (!numbers.length || !unit || !names.length || words.some((word) => isPredicate(word))) return undefined;
  return {
    of: names.map((word) => word.slice(0, 5)).join(' '),
    mm: unit * Math.max(...numbers.map((number) => Number(number.replace(',', '.')))),
  };
}
