// no-i18n-file: spoken Russian
import { low, WORD_START, wholeWord } from '../../base/wordEdges.ts';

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

const HUNDREDS: Record<string, number> = { сто: 100, ста: 100, двести: 200, двухсот: 200, триста: 300, трехсот: 300 };
'четыре пять шесть семь восемь девять'.split(' ').forEach((word, i) => {
  HUNDREDS[word === 'четыре' ? 'четыреста' : `${word}сот`] = 400 + 100 * i;
});
const SPOKEN_HUNDREDS = wholeWord(`(${Object.keys(HUNDREDS).join('|')})(?: (\\d\\d?)(?![\\d.,]\\d))?`, 'g');
const THOUSAND = wholeWord('(?:1 )?тысяч[аи](?: (\\d{1,3})(?![\\d.,]\\d))?', 'g');
const HALF = new RegExp(`${WORD_START}пол[- ]?(?=(?:санти|милли)метра|[см]м)`, 'g');
const UNIT = '\\s*(?:[мс]м|мл|(?:милли|санти)метр[а-я]*|миллилитр[а-я]*|куб[а-я]*\\s)';
const BEFORE_UNIT = `(?=\\s*(?:на |[xх×])|${UNIT}|$)`;
const AND_DECIMAL = new RegExp(`(?<![\\d.,])(\\d\\d?) и (\\d)${BEFORE_UNIT}`, 'g');
const TWO_DIGITS = new RegExp(
  `(?<![\\d.,a-zа-я])(\\d\\d?) (\\d)(?=(?:\\s*(?:на |[xх×])\\s*\\d[\\d., ]*)?(${UNIT}))`,
  'g',
);
/** «1 см 2 мм» */
const CM_AND_MM = /(?<![\d.,])(\d\d?) ?(?:см|сантиметр[а-я]*) (?:и )?(\d) ?(?:мм|миллиметр[а-я]*)(?![а-я])/g;
/** What a number of its own follows: «сегмент 4 5 мм», «эль 4 5 мм». */
const NUMBERED =
  /(?:(?:сегмент|уров|зон|ребр|позвон|степен|стади|тип|категори|групп|класс|рад|столл?ер|пфиррман)[а-я]*|rads|modic|модик|fazekas|фазекас|stoller|pfirrmann|bosniak|босниак|(?:^|[ -])(?:эль|эс|це|тэ|тх|th|[a-zлсцт])|№)$/;

/** «3 5 миллиметра» is 3.5: whole millimetres would be «5 миллиметров». */
function twoDigits(whole: string, a: string, b: string, unit: string, at: number, text: string): string {
  const before = text.slice(0, at).trimEnd();
  if (/метра$/.test(unit) && Number(b) > 4) return `${a}.${b}`;
  const [, label = before, number] = /^(.*?)\s*(\d\d?)$/.exec(before) ?? [];
  const endsLevel = number !== undefined && NUMBERED.test(label) && Number(a) !== Number(number) + 1;
  if (a.length > 1 || (!endsLevel && (number !== undefined || NUMBERED.test(before)))) return whole;
  // «Семь восемь миллиметров» leaves it open.
  const isRange = Number(b) === Number(a) + 1 && !/сантиметра|см/.test(unit);
  return `${a}${isRange ? '-' : '.'}${b}`;
}

/** Numbers of several words as one, in a lower-case text that went through `numify`: «0 8 см» is 0.8 cm. */
export const withWholeNumbers = (text: string): string =>
  text
    .replace(SPOKEN_HUNDREDS, (_, word, rest = 0) => String(HUNDREDS[word]! + Number(rest)))
    .replace(THOUSAND, (_, rest = 0) => String(1000 + Number(rest)))
    .replace(/полтор[аы]|полутора/g, '1.5')
    .replace(HALF, '0.5 ')
    .replace(/(?<=\d) с половиной/g, '.5')
    .replace(/(?<=\d) цел[а-я]* (?:и )?(\d\d?)(?: (?:десят|сот)[а-я]*)?(?!\d)/g, '.$1')
    .replace(/(?<=\d) и (\d) десят[а-я]*/g, '.$1')
    .replace(/(?<![\d.,])0 (0 )?(?=\d)/g, (_, second) => (second ? '0.0' : '0.'))
    .replace(CM_AND_MM, '$1.$2 см')
    .replace(AND_DECIMAL, '$1.$2')
    .replace(TWO_DIGITS, twoDigits);

/** A phrase as said, but for case, ё and white space. */
export const asSaid = (text: string): string => low(text).replace(/\s+/g, ' ').trim();

/** The one spelling in which the assistant compares phrases: «Тэ один, пять мм» becomes «т1, 5 мм». */
export const normalize = (text: string): string =>
  numify(asSaid(text)).replace(/(?<=^|[\s,(])(?:тэ|те|т|t)\s*(\d)(?=$|[\s,.;)])/g, 'т$1');
