// no-i18n-file: spoken Russian
/** The patterns of what identifies a patient by number: birth dates, telephones, documents, records, addresses. */
import { LETTERS } from '../../base/wordEdges.ts';

export const START = `(?<![${LETTERS}\\d])`;
export const END = `(?![${LETTERS}\\d])`;

const MONTH =
  '(?:(?:январ|феврал|март|апрел|ма[яй]|июн|июл|август|сентябр|октябр|ноябр|декабр)[а-я]*|(?:янв|февр?|апр|авг|сент?|окт|нояб?|дек)(?![а-я])\\.?)';
/** Later dates name earlier studies, and stay. */
export const BIRTH_YEAR = '(?:19\\d\\d|200\\d|201[0-7])';
const YEAR_WORD = '(?:\\s*(?:год[ау]|г\\.))?';
/** «Третьяков», «Сорокина», «Шестак» begin as numerals do. */
const NO_SURNAME =
  '(?!(?!нул|десятк(?!ин))[а-яё]{3,}(?:[оеё]в|ин|ен?к|[ая]к|ашк|[сц]к)(?:а|у|ы|о|е|ым|о[йм]|ий|ая|ого|ому|им|ую)?(?![а-яё]))';
export const COUNT_WORD = `(?:${NO_SURNAME}(?:од[ин]н|дв[аеу]|тр[иеё]|четыр|четв[её]рт|пят|шест|сед?[мь]м|сем|вос[еь]м|девя|десят|сорок|ст[оа]${END}|двест|трист|перв|втор|трет|нол|нул|тысяч)[а-яё]*)`;
/** Of years that are nobody's examination. */
const OLD_TENS = '(?:сорок|пятьдесят|шестьдесят|семьдесят|восемьдесят|девяносто)';
const COUNTED = `(?:${COUNT_WORD}|\\d+)`;
const DAY = '\\d\\d?(?:-?го)?';

const BIRTH =
  '(?:(?:дата|год|день)\\s+рожд(?:ения)?|рождения(?=\\s+(?:(?:19|20)\\d\\d|\\d\\d?[./ -]\\d\\d?[./ -]\\d\\d))|г\\.\\s?р(?=\\.\\s*\\d)|родил(?:ся|ась)|рожд[её]н(?:а|ная|ный)?(?=\\s+(?:в\\s+)?(?:\\d|[а-яё]+(?:го|е|ом)\\s)))';
/** Not «и др.», "and others": a date has to follow. */
const SHORT_BIRTH = 'д\\.?\\s?р\\.?:?\\s*';
const SHORT_DATE = `(?:\\d\\d?[./ -]\\d\\d?[./ -]\\d{2,4}|${DAY}\\s+${MONTH}(?:\\s+\\d{2,4})?)`;

const RECORD_LABEL = `${START}номер\\s+(?:карты|истории\\s+болезни|полиса)${END}`;
const RECORD = `${START}(?:номер\\s+(?:карты|истории(?:\\s+болезни)?|полиса|исследования|пациент[а-я]+|заказа|направления|договора)|истори[яиею]\\s+болезни|(?:(?:амбулаторн|медицинск)[а-я]+\\s+|мед)карт[а-я]+|(?<!-)карт(?:а|очка)(?=\\s*(?:№|номер|\\d{3}))|полис[а-я]*|снилс|(?:загран)?паспорт[а-я]*|удостоверени[а-я]+|водительск[а-я]+\\s+прав[а-я]*|военн[а-я]+\\s+билет[а-я]*|свидетельств[а-я]+(?:\\s+о\\s+рождении)?|номерок|инн|енп|огрн(?:ип)?|мрн|mrn|внж|и[./]?\\s?б|id|айди|[од]мс|страховк[а-я]+|(?:лицев|больничн)[а-я]+\\s+(?:сч[её]т|лист)[а-я]*|шифр|accession|(?:№|n)\\s*карты|карта\\s+пациент[а-я]*|штрих-?код|вид\\s+на\\s+жительство|(?:направление|исследование|талон(?:чик)?|заказ|договор|история|код)(?=\\s*(?:№|номер|\\p{L}?\\d{2}))|пациент[а-я]*(?=\\s*(?:№|номер)))(?:${END}|(?<=б)\\.)`;
/** What may stand between the label and the number: «полис ОМС», «паспорт серия 4509 номер 123456». */
const BETWEEN = '(?:[:,№#\\s—–-]|(?:омс|дмс|пациент[а-я]+|серии|серия|номер)(?![а-яё]))*';
const TELEPHONE =
  '(?:телефон[а-я]*|мобильн[а-я]+|сотов[а-я]+|(?:в|ватс|вотс)ап[а-я]*|whatsapp|контактн[а-я]+|(?:городской|домашний|рабочий)(?=\\s+\\d)|факс|(?:пере|по)?звон(?:ить|ите|и)|по\\s+номеру)';
const IDENTIFIER_SIGN = '[\\p{L}\\d./_–-]';

export const NUMBERS = [
  `${START}${BIRTH}${END}[:,.]?\\s*(?:в\\s+)?(?:${DAY}\\s+${MONTH}(?:\\s+\\d{2,4})?|\\d[\\d./ -]*|(?:(?:${COUNTED}|${MONTH})(?:\\s+|${END}))+)?${YEAR_WORD}`,
  `${START}(?<!${START}и\\s+)${SHORT_BIRTH}${SHORT_DATE}${YEAR_WORD}`,
  `(?<!\\d)\\d\\d?[./ -]\\d\\d?[./ -]${BIRTH_YEAR}(?!\\d)`,
  `(?<!\\d)${BIRTH_YEAR}-\\d\\d-\\d\\d(?!\\d)`,
  `${START}(?:${COUNT_WORD}\\s+){1,2}ноль\\s+${COUNT_WORD}\\s+[а-яё]+(?:десят|сорок|девяносто)[а-яё]*(?:\\s+${COUNT_WORD})?${END}`,
  `(?<!\\d)\\d\\d?\\s+${MONTH}\\s+${BIRTH_YEAR}${YEAR_WORD}`,
  // «двенадцатое октября семьдесят первый»
  `${START}${COUNTED}(?:-?го|-?е)?\\s+${MONTH}\\s+(?:${OLD_TENS}(?:\\s+${COUNT_WORD})?|[4-9]\\d)${END}(?!(?:\\s+${COUNT_WORD})?\\s*(?:[см]м|мл|милли|санти|куб|\\d))`,
  // The «р» must end its word, or «2015 года резекция» would lose a letter.
  `(?<!\\d)${BIRTH_YEAR}\\s*(?:года|г\\.?)\\s*(?:рождения|/?р${END}\\.?)`,
  `${START}(?:(?:${COUNTED}\\s+){1,3}(?:${MONTH}\\s+)?)?тысяча\\s+девятьсот(?:\\s+${COUNT_WORD}){1,2}(?:\\s+года?(?:\\s+рождения)?)?${END}`,
  `${START}(?:(?:\\d+-?го|${COUNTED}|${MONTH})\\s+){1,7}года?\\s+рождения${END}`,
  `${START}(?:\\d\\d?[./]){0,2}\\d\\d\\s*г\\.\\s*р${END}\\.?`,
  `${RECORD_LABEL}\\s*[:№#]?\\s*(?=${IDENTIFIER_SIGN}*\\d)(?=${IDENTIFIER_SIGN}*\\p{L})[\\p{L}\\d]+(?:[./_–-][\\p{L}\\d]+)*`,
  `${RECORD}${BETWEEN}(?:\\p{L}{1,3}[ -]?){0,2}\\d(?:[\\d\\s()/.-]|(?<=[\\d/-])\\p{L}(?!\\p{L})|(?:номер|дробь|№)(?=\\s*\\d))*`,
  `${START}${TELEPHONE}${BETWEEN}[+\\d][\\d\\s()-]*`,
  `${START}тел\\.?\\s*:?\\s*(?=(?:[\\s()+-]*\\d){5})[\\d\\s()+-]+`,
  `(?:${RECORD}|${START}${TELEPHONE}${END})${BETWEEN}(?:${COUNTED}[,\\s-]*)+`,
  // A telephone number in words; sizes have «на» or a unit between.
  `${START}(?:плюс\\s+)?(?=(?:${COUNTED}[\\s-]+)*(?:сто|двести|триста|[а-яё]+(?:ста|сот))${END})(?:${COUNTED}[\\s-]+){5,}${COUNT_WORD}${END}`,
  `${START}(?:${COUNT_WORD}[\\s-]+){8,}${COUNT_WORD}${END}`,
  '(?:\\+7|(?<!\\d)8)[\\s(-]*\\d{3}[\\s)-]*\\d{3}[\\s-]*\\d\\d[\\s-]*\\d\\d(?!\\d)',
  '\\+\\d{1,3}[\\s(-]*\\d(?:[\\s()-]*\\d){6,}',
  '(?<![\\d-])\\d{3}(?:[\\s-]\\d{3})?-\\d\\d-\\d\\d(?![\\d-])',
  '(?<![\\d-])\\d{1,4}(?:-\\d{1,4}){3,}(?![\\d-])',
  '(?<![\\d.,])\\d{3}[ -]\\d{3}[ -]\\d\\d[ -]?\\d\\d(?:[ -]\\d\\d)*(?![\\d.,]\\d)',
  '\\d{7,}',
  // «номер 7701 2345», «номер 502 411 873»: what is numbered in a report has few digits.
  `(?:${START}номер|№)\\s*\\d{3}(?:\\d|[ -]\\d{3})\\d*(?:[ -]\\d+)*`,
  // A passport: no value has six digits.
  '(?<![\\d.,])\\d\\d ?\\d\\d[ -]\\d{6}(?![\\d.,]\\d)',
  '(?<![\\w.])@[a-z]\\w{3,}',
  '(?<![\\w.+-])[\\w.+-]+@[\\w-]+\\.[a-z]{2,}',
].map((rule) => new RegExp(rule, 'giu'));

const LABEL = new RegExp(RECORD_LABEL, 'i');

const RECORD_WORD = new RegExp(`^${RECORD}$`, 'i');

/** «ИНН» reads as a name, and «полис» beside one as its rest; cut, it would leave its number behind as if it were a value. */
export const isRecordWord = (word: string): boolean => RECORD_WORD.test(word);

/** Whatever follows such a label identifies the patient, also in a form that no rule knows. */
export const hasRecordLabel = (text: string): boolean => LABEL.test(text);

/** Of an address: when its name is cut, the house and the flat are still left. */
const ADDRESS = new RegExp(
  `${START}(?:проживает|прописан|адрес|улиц(?!е(?:[,.;]|$|\\s+(?:и|с|в|на)\\s))|проспект|переул|бульвар|набережн|шоссе|микрорайон|квартир|деревн|общежити|день\\s+рождения|исполн(?:ит|ил[оа])с)[а-я]*|${START}дата\\s+рождения\\s*[:,.]?\\s+(?!в\\s|\\d|${MONTH}|${COUNT_WORD})`,
  'i',
);

export const hasAddress = (text: string): boolean => ADDRESS.test(text);

/** «7701 2345 6789» may be somebody's number in groups, or three values. */
const GROUPED_DIGITS =
  /(?<![\d.,])(?!(?:(?:19|20)\d\d[ -]?)+(?!\d))(?=\d+(?:[ -]\d+)*[ -]?\d{3})(?=(?:\d[ -]?){10})\d{2,}(?:[ -]\d{2,})+(?![ .,-]?\d)(?!\s*(?:[смк]?м|мл|HU|ед|[×x*]))/gi;

/** Where one of these is left, somebody's number, name or address stands beside it in words that no rule knows. */
export const PERSONAL_LABELS = [
  GROUPED_DIGITS,
  new RegExp(
    `${RECORD_LABEL}|${START}(?:(?:проживает|прописан|адрес|улиц(?!е(?:[,.;]|$|\\s+(?:и|с|в|на)\\s))|проспект|переул|шоссе|микрорайон|квартир|телефон|паспорт|отчеств|фамили|деревн|посел|посёл|почтов|кличк|воинск|телеграм)[а-я]*|(?:работа(?:ет|ла?)|служит|учится|преподает|преподаёт|играет)\\s+(?:(?:в|во|на|за)|[а-яё]{4,}(?:ом|ем))${END}|мест[оа]\\s+(?:работы|учебы|учёбы|службы)|сотрудни[кц][а-я]*|по\\s+буквам|(?:жив[её]т|город(?:а|е|ом)?|сел[оае]|снилс|зовут|фио|собака)${END}|кв\\.?\\s*\\d|${OLD_TENS}\\s+[а-яё]+ого\\s+года${END}|год\\s+${OLD_TENS}\\s|${MONTH}\\s+19\\d\\d)`,
    'gi',
  ),
  new RegExp(`${START}(?:(?:ул|наб|пос|пр|пер|(?<!\\d\\s?)г)\\.\\s?|(?:ул|пер|(?<!\\d\\s?)г)\\s)[А-ЯЁ][а-яё]+`, 'g'),
];
