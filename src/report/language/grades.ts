// no-i18n-file: spoken Russian
/** Grades, classes and stages, in text that has its numbers in digits. */
import { low } from '../../base/wordEdges.ts';
import { SCALE } from './eponyms.ts';
import { letters } from './spelling.json';
import { NO_SIZE } from './units.ts';

const LETTERS = new Map(
  Object.entries(letters).flatMap(([letter, said]) => [low(letter), ...said.split(' ')].map((one) => [one, letter])),
);
/** «Бэ», but not the level «цэ 5». «В» and «с» are letters only directly behind a number. */
const NAME = `(?:${[...LETTERS.keys()].join('|')})`;
const LETTER = `\\s?(?!(?<!\\d)[вс]|а также)${NAME}(?![а-яёa-z]|\\s?\\d(?!\\d))`;
const letterOf = (said = ''): string => LETTERS.get(low(said.trim())) ?? '';

/** «Уровень два» and «тип бэ», but «на этом уровне два узла» */
export const CLASS =
  '(?<!(?<!перел)[еёо]м\\s)(?:сегмент[еа]?|уров(?:ень|н[еяю])|зон[аеы]|стади[яи]|степень|типа?|категори[яи]|групп[аеы]|класса?|гепатита?)';

/** «Lung-RADS 4 б», «Бальтазар дэ», «тип а», «3 а по Столлеру» */
const GRADE = new RegExp(
  `(?<=(?:${SCALE}|${CLASS})\\s)(\\d?)(${LETTER})|(?<![\\d,])(\\d)(${LETTER})(?=\\s(?:(?:степен|стади)[а-яё]+\\s)?по ${SCALE})`,
  'gi',
);
/** «FIGO 3 ц 1» is IIIC1. Without a letter it may be a type of myoma. */
const FIGO = new RegExp(`(?<=FIGO\\s)([1-4])(${LETTER}|\\s?${NAME}(?=\\s?\\d))(?:\\s?([1-3])${NO_SIZE})?`, 'gi');
const ROMAN = ['', 'I', 'II', 'III', 'IV'];
/** «Столлер 3a», but «BI-RADS 4A» */
const AFTER_NAME = /(?<=[A-ZА-Я][a-zа-яё]+\s\d)[ABC](?![A-Za-z\d])/g;

/** «Вирусный гепатит с», but «гепатит с фиброзом» and «гепатит в анамнезе» */
const HEPATITIS = /(?<=гепатит[а-яё]* )(?:в(?=\s*(?:[,.;\n]|$))|с(?!\s+(?:\d|[а-яё]+[мйюих](?![а-яё]))))(?![а-яё])/gi;

/** «Тэ 3 бэ эн 1 эм 0»: the nodes tell that the others are a stage, too. */
const NODES = new RegExp(`(?<![а-яёa-z])э?[нn]\\s?([0-3хx])(${LETTER})?(?!(?![мm][01хx])[а-яё\\d])`, 'gi');
const METASTASES = new RegExp(`(?<=N[0-3хx][a-c]?\\s*)э?[мm]\\s?([01хx])(${LETTER})?(?!\\d)`, 'gi');
const TUMOUR = new RegExp(`[тt][эе]?\\s?([0-4])(${LETTER}|\\s?с)?(?=\\s*N[0-3хx])`, 'gi');
/** «Рак шейки тэ 1 бэ», «ПКР т1а» */
const TUMOUR_ALONE = new RegExp(
  `(?:(?<=(?:рак|стади|карцином)[а-яё ]*(?<!на ))[тt][эе]?\\s?|(?<![а-яёa-z])[тt](?=\\d[a-zа-я]))([1-4])(${LETTER})`,
  'gi',
);
const stage = (part: string) => (_: string, n: string, letter?: string) => part + n + low(letterOf(letter));

export const withGradesWritten = (text: string): string =>
  text
    .replace(FIGO, (_, n: string, letter: string, part = '') => ROMAN[Number(n)] + letterOf(letter) + part)
    .replace(GRADE, (_, number = '', said = '', first = '', second = '') =>
      first ? first + low(letterOf(second)) : number + letterOf(said),
    )
    .replace(HEPATITIS, letterOf)
    .replace(AFTER_NAME, low)
    .replace(NODES, stage('N'))
    .replace(METASTASES, stage('M'))
    .replace(TUMOUR, stage('T'))
    .replace(TUMOUR_ALONE, stage('T'));
