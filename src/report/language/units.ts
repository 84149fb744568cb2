// no-i18n-file: spoken Russian
/** Units as they are said, and as reports write them. */
import { low, WORD_END } from '../../base/wordEdges.ts';

const SHORT: Record<string, string> = {
  ...{ миллиметр: 'мм', сантиметр: 'см', миллилитр: 'мл' },
  ...{ миллисекунд: 'мс', процент: '%', градус: '°', тесла: 'Тл' },
};
const CUBIC = `(?:куб[а-яё]*\\s+(?:сантиметр[а-яё]*|см)|(?:сантиметр[а-яё]*|см)\\s+куб[а-яё]*|куб(?:ик)?(?:а|ов))${WORD_END}`;
const SQUARE = 'квадр[а-яё]*\\s+([мс])(?:илли|анти)метр[а-яё]*';
const HOUNSFIELD = '(?:единиц[а-яё]*\\s+(?:по\\s+)?)?хаунсфилд[а-яё]*';
const NAMED = `(${Object.keys(SHORT).join('|')})[а-яё]*`;
const SAID = [CUBIC, SQUARE, HOUNSFIELD, NAMED];
export const UNIT = `(?:${SAID.join('|').replace(/\((?!\?)/g, '(?:')}|(?:[мс]м|мл|мс|hu|тл)${WORD_END}|[%°])`;

const [AS_CUBIC, AS_SQUARE, AS_HOUNSFIELD, AS_NAMED] = SAID.map((unit) => new RegExp(`(?<=\\d\\s*)${unit}`, 'gi')) as [
  RegExp,
  RegExp,
  RegExp,
  RegExp,
];

/** Behind numbers only: «мельче сантиметра» stays. */
export const withUnitsWritten = (text: string): string =>
  text
    .replace(AS_CUBIC, 'см³')
    .replace(AS_SQUARE, (_, unit) => `${low(unit)}м²`)
    .replace(AS_HOUNSFIELD, 'HU')
    .replace(AS_NAMED, (_, unit) => SHORT[low(unit)]!)
    .replace(/(?<=\d)\s+°/g, '°');

export const withShortUnits = (text: string): string =>
  text.replace(/(миллиметр|сантиметр|миллилитр)[а-яё]*/gi, (_, unit) => SHORT[low(unit)]!);
