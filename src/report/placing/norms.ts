// no-i18n-file: Russian negations and units
/** What the normal examples tell beyond their words: which changes they deny, and how large things may be. */
import { wordsOf } from './subjects.ts';
import { isAdjective, isPredicate } from './wordForms.ts';

const stemOf = (word: string) => word.slice(0, 6);
/** «Расширен», but not «прослеживается». */
const isChange = (word: string) => isPredicate(word) && /[нт][аоы]?$/.test(word);
/** «Размер селезёнки 110 мм» and «селезёнка 110 мм» */
const MEASURE = /^(?:размер|диаметр|толщин|ширин|длин|высот)[а-я]*$/;
const IN_MM: Record<string, number> = { мм: 1, см: 10 };
/** A little more than any example is no finding yet. */
const MARGIN = 1.1;

interface Size {
  of: string;
  mm: number;
}

/** Undefined where more is said than how large something is. */
function sizeIn(words: readonly string[]): Size | undefined {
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

export class Norms {
  private readonly denied = new Set<string>();
  private readonly largest = new Map<string, number>();

  learn(example: string): void {
    const words = wordsOf(example);
    words.forEach((word, i) => {
      if (words[i - 1] === 'не' && isChange(word)) this.denied.add(stemOf(word));
    });
    const size = sizeIn(words);
    if (size) this.largest.set(size.of, Math.max(size.mm, this.largest.get(size.of) ?? 0));
  }

  /** «Расширен» is a change, since normal things are not. */
  saysChange(words: readonly string[]): boolean {
    return words.some(
      (word, i) =>
        (isChange(word) || isAdjective(word)) &&
        this.denied.has(stemOf(word)) &&
        !words.slice(Math.max(0, i - 2), i).includes('не'),
    );
  }

  /** Undefined when more is said than a size. */
  hasNormalSize(words: readonly string[]): boolean | undefined {
    const size = sizeIn(words);
    return size && size.mm <= MARGIN * (this.largest.get(size.of) ?? 0);
  }
}
