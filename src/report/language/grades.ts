// no-i18n-file: spoken Russian
/** Grades, classes and stages, in text that has its numbers in digits. */
import { low } from '../../base/wordEdges.ts';
import { SCALE } from './eponyms.ts';
import { letters } from './spelling.json';
import { UNIT } from './units.ts';

const LETTERS = new Map(
  Object.entries(letters).flatMap(([letter, said]) => said.split(' ').map((one) => [one, letter])),
);
/** «Бэ», but not the level «цэ 5». «В» and «с» are letters only directly behind a number. */
const LETTER = `\\s?(?!(?<!\\d)[вс]|а также)(?:${[...LETTERS.keys()].join('|')})(?![а-яёa-z]|\\s?\\d(?!\\d|[.,]\\d|\\s*${UNIT}))`;
const letterOf = (said: string): string => LETTERS.get(low(said.trim())) ?? '';

/** «Уровень два» and «тип бэ», but «на этом уровне два узла» */
export const CLASS =
  '(?<![а-яё](?:[ыи]й|ая|[ео]е|[ео]го|[ео]й|(?<!перел)[еёо]м|[ыи]х)\\s)(?<![а-яё])(?:сегмент[еа]?|уров(?:ень|н[еяю])|зон[аеы]|стади[яи]|степень|типа?|категори[яи]|групп[аеы]|класса?|гепатита?)';

/** «Lung-RADS 4 б», «Бальтазар дэ», «тип а» */
const GRADE = new RegExp(`(?<=(?:${SCALE}|${CLASS})\\s)(\\d?)(${LETTER})`, 'gi');
/** «Столлер 3a», but «BI-RADS 4A» */
const AFTER_NAME = /[A-ZА-Я][a-zа-яё]+\s$/;
/** «Тэ 3 бэ эн 1 эм 0» */
const NODES = new RegExp(`(?<![а-яёa-z])э?[нn]\\s?([0-3хx])(${LETTER})?(?![а-яё\\d])`, 'gi');
const METASTASES = /(?<=N[0-3хx][a-c]?\s*)э?[мm]\s?([01хx])(?!\d)/gi;
const T = `(?<=(?<![а-яёa-z\\d-])(?:[cpсрy]|mr)?)[тt][эе]?\\s?([0-4])(${LETTER})?`;
const TUMOUR = new RegExp(`${T}(?=\\s*N[0-3хx])`, 'gi');
/** A T of its own is an image or a vertebra elsewhere: «метастаз рака в т3». */
const TUMOUR_ALONE = new RegExp(
  `(?<=(?:рак|опухол|карцином|стади)[^.,;]{0,60}\\s(?<!(?:в|на|и|тел[а-я]*|позвон[а-я]*)\\s)\\S{0,2})${T}(?![а-яёa-z\\d-]|\\s(?:сигн|гип|изо|взв|реж))`,
  'gi',
);
const stage = (part: string) => (_: string, n: string, letter: string | undefined) =>
  part + n + low(letterOf(letter ?? ''));

export const withGradesWritten = (text: string): string =>
  text
    .replace(GRADE, (_, number: string, said: string, at: number, whole: string) => {
      const letter = letterOf(said);
      return number + (number && letter < 'F' && AFTER_NAME.test(whole.slice(0, at)) ? low(letter) : letter);
    })
    .replace(NODES, stage('N'))
    .replace(METASTASES, 'M$1')
    .replace(TUMOUR, stage('T'))
    .replace(TUMOUR_ALONE, stage('T'));
