// no-i18n-file: spoken Russian
import { low } from '../../base/wordEdges.ts';

const UP_TO_NINETEEN =
  'ноль один два три четыре пять шесть семь восемь девять десять одиннадцать двенадцать тринадцать четырнадцать пятнадцать шестнадцать семнадцать восемнадцать девятнадцать';
const UNITS = new Map([
  ...UP_TO_NINETEEN.split(' ').map((word, value) => [word, value] as const),
  ['одна', 1],
  ['две', 2],
]);
const TENS = new Map(
  'двадцать тридцать сорок пятьдесят шестьдесят семьдесят восемьдесят девяносто'
    .split(' ')
    .map((word, i) => [word, 20 + 10 * i]),
);

function lettersAndMarks(word = ''): [letters: string, marks: string] {
  const [, letters = '', marks = ''] = /^([а-я]+)([.,;]*)$/.exec(word) ?? [];
  return [letters, marks];
}

/** Writes the number words of a lower-case text as digits, and every run of white space as one blank. */
export function numify(text: string): string {
  const words = text.split(/\s+/);
  const written: string[] = [];
  for (let i = 0; i < words.length; i++) {
    const [letters, marks] = lettersAndMarks(words[i]);
    const tens = TENS.get(letters);
    if (tens !== undefined && !marks) {
      const [next, nextMarks] = lettersAndMarks(words[i + 1]);
      const units = UNITS.get(next);
      if (units !== undefined && units < 10) {
        written.push(`${tens + units}${nextMarks}`);
        i++;
        continue;
      }
    }
    const value = tens ?? UNITS.get(letters);
    written.push(value === undefined ? words[i]! : `${value}${marks}`);
  }
  return written.join(' ');
}

/** A phrase as said, but for case, ё and white space. */
export const asSaid = (text: string): string => low(text).replace(/\s+/g, ' ').trim();

/** The one spelling in which the assistant compares phrases: «Тэ один, пять мм» becomes «т1, 5 мм». */
export const normalize = (text: string): string =>
  numify(asSaid(text)).replace(/(?<=^|[\s,(])(?:тэ|те|т|t)\s*(\d)(?=$|[\s,.;)])/g, 'т$1');
