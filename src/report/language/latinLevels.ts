// no-i18n-file: spoken Russian
/** The spinal levels that a Russian recogniser writes in Cyrillic letters: «с5 с6», «л5с1», «тх12», «т7 т8». */
import { WORD_END, WORD_START } from '../../base/wordEdges.ts';

/** «Увеличилась с5 мм», «на т2 ви» and «опухоль т3н0» name no vertebra. */
const NO_LEVEL = '(?!\\d|[.,]\\d|\\s*(?:(?:мм|см|мл|-?ви)(?![а-яё])|%|[×xх]\\s*\\d|взв|реж|изобр|[nн]\\d))';
const CERVICAL = new RegExp(`(?:${WORD_START}|(?<=[лlсc]\\d\\d?))с(?=[1-8]${NO_LEVEL})`, 'gi');
const NUMBERS = ['один', 'два', 'три', 'четыре', 'пять', 'шесть', 'семь'];
const NUMBER = `([1-7]${NO_LEVEL}|(?:${NUMBERS.join('|')})${WORD_END})`;
const numberOf = (spoken: string) => Number(spoken) || NUMBERS.indexOf(spoken.toLowerCase()) + 1;
/** «С 5 с 6», «с пять с шесть» */
const SPACED = new RegExp(`${WORD_START}с ${NUMBER}[ -]+с ${NUMBER}`, 'gi');
/** «Ц5 ц6» */
const CERVICAL_TOO = new RegExp(`${WORD_START}ц(?=[1-7]${NO_LEVEL})`, 'gi');
const LUMBAR = new RegExp(`${WORD_START}л(?=[1-6]${NO_LEVEL})`, 'gi');
/** T1 and T2 are images, too, and T3 and T4 tumours. */
const THORACIC = new RegExp(
  `${WORD_START}(?:тх\\s?(?=\\d)|т(?=(?:[5-9]|1[0-2])${NO_LEVEL})|т(?=[34][ -]+т[45]${NO_LEVEL})|(?<=т3[ -]+)т(?=4)|(?<=[cс]7[ -]*)т(?=1${NO_LEVEL}))`,
  'gi',
);
/** What lies below L5 is no cervical vertebra, and the first cervical root is never spoken of. */
const SACRAL = new RegExp(`(?<=${WORD_START}(?:l[4-6]\\s*[-–—/]?\\s*|кореш[а-яё]+ ))c(?=1(?!\\d))`, 'gi');
const OF_SACRUM = /крест(?:ец|ц)|копчик|тарлов/i;
/** «Грыжа л5 с1 спустилась за тело с1» speaks of one vertebra. */
const SAYS_S1 = /[лl]5[ -]*[сsc]1(?!\d)/i;

export const withLatinLevels = (text: string): string =>
  text
    .replace(SPACED, (whole, ...spoken: string[]) => {
      const [upper, lower] = spoken.slice(0, 2).map(numberOf) as [number, number];
      return lower === upper + 1 ? `C${upper} C${lower}` : whole;
    })
    .replace(LUMBAR, 'L')
    .replace(CERVICAL_TOO, 'C')
    .replace(THORACIC, 'Th')
    .replace(CERVICAL, (_, at: number) =>
      OF_SACRUM.test(text) || (SAYS_S1.test(text) && /^1(?!\d)/.test(text.slice(at + 1))) ? 'S' : 'C',
    )
    .replace(SACRAL, 'S');
