// no-i18n-file: spoken Russian
/** Finds and cuts patients' personal data before any text can go to a cloud service. */
import { escapePattern, LETTERS } from '../../base/wordEdges.ts';
import { allMatches } from '../language/forms.ts';
import { withoutStrayMarks } from '../language/spokenOrders.ts';

const START = `(?<![${LETTERS}\\d])`;
const END = `(?![${LETTERS}\\d])`;

const FIRST_NAME_STEMS = `александр алексе анатоли андре антон аркади арт[её]м артур борис вадим валенти валери васили
  виктор витали владимир владислав всеволод вячеслав геннади георги глеб григори данил даниил дени дмитри евгени егор
  захар иван игор иль кирилл константин леонид максим матве михаил никит никола олег павел павл п[её]тр руслан рустам
  серг[еe] станислав степан тимофе тимур ф[её]дор эдуард юри яков ярослав
  алин алл анастаси ангелин анжел анн антонин валентин варвар виктори галин дарь диан екатерин елен елизавет зинаид инг
  инн ирин карин кристин ксени ларис лиди людмил маргарит марин мари надежд натали наталь нин оксан ольг полин раис
  регин светлан софи софь тамар татьян ульян юли яна`;
/** «Карина трахеи» is the carina. */
const NAME = `(?!карин[а-я]*\\s+трахеи)(?:${FIRST_NAME_STEMS.replace(/\s+/g, '|')})(?:ем|ой|ей|ом|и[июя]|ь[яюие]|л[аыу]|[аяйьиыеую])?`;

/** Words of a report that are shaped like a surname or a patronymic. */
const NOT =
  '(?!(?:не|по|у|на|вы|за)?ровн|кровн|бескровн|условн|основн|виновн|готов|здоров|полов|голов|остов|очагов|диск|корешков|позвонков|сегмент|протрузи|экструзи|желудочков|контур|нервов|узлов|признаков|(?:над|под|меж)бровн|[а-я]*дневн)';
const PATRONYMIC = `${NOT}[а-яё]{2,}(?:[ое]вич(?:ем|[ауе])?|ьич[ау]?|(?:[ое]вн|иничн)(?:ой|[аыуе]))`;
/** Never counts alone: too many ordinary words end so. */
const SURNAME = `${NOT}[а-яё]{2,}(?:(?:[оеё]в|[иы]н)а?|(?:[ое]в|ин)(?:ой|у)|[сц]к(?:ий|ая|ого|ой)|ко|[ую]к|янц?|дзе|швили)`;
const ANY_NAME = `(?:${SURNAME}|${NAME}|${PATRONYMIC})`;

const MONTH = '(?:январ|феврал|март|апрел|ма[яй]|июн|июл|август|сентябр|октябр|ноябр|декабр)[а-я]*';
/** Later dates name earlier studies, and stay. */
const BIRTH_YEAR = '(?:19\\d\\d|200\\d|201[0-7])';
const YEAR_WORD = '(?:\\s*(?:года|г\\.))?';
const RECORD_LABEL = `${START}номер\\s+(?:карты|истории\\s+болезни|полиса)${END}`;
const IDENTIFIER_SIGN = '[\\p{L}\\d./_–-]';

/** Whole names come before their parts, so that each is reported as one piece. */
const RULES = [
  `${START}(?:пациент(?:к[аиу]|[ау])?|больн(?:ой|ая|ого)|фамилия|фио|зовут)\\s*[:,]?\\s*${ANY_NAME}(?:\\s+${ANY_NAME})*${END}`,
  `${START}(?:${SURNAME}\\s+)?${NAME}\\s+${PATRONYMIC}${END}`,
  `${START}${SURNAME}\\s+${NAME}${END}`,
  `${START}${NAME}\\s+${SURNAME}${END}`,
  `${START}${SURNAME}\\s+[а-яё]\\.\\s*(?:[а-яё]\\.)?`,
  `${START}${PATRONYMIC}${END}`,
  `${START}${NAME}${END}`,
  `${START}(?:(?:дата|год)\\s+рождения|родился|родилась)[:,]?\\s*(?:в\\s+)?(?:\\d\\d?\\s+${MONTH}(?:\\s+\\d{4})?|\\d[\\d./ ]*)?${YEAR_WORD}`,
  `(?<!\\d)\\d\\d?[./]\\d\\d?[./]${BIRTH_YEAR}(?!\\d)`,
  `(?<!\\d)\\d\\d?\\s+${MONTH}\\s+${BIRTH_YEAR}${YEAR_WORD}`,
  // The «р» must end its word, or «2015 года резекция» would lose a letter.
  `(?<!\\d)${BIRTH_YEAR}\\s*(?:года|г\\.?)\\s*(?:рождения|р${END}\\.?)`,
  `${START}тысяча\\s+девятьсот(?:\\s+[а-яё]+){1,2}\\s+года?(?:\\s+рождения)?${END}`,
  `${RECORD_LABEL}\\s*[:№#]?\\s*(?=${IDENTIFIER_SIGN}*\\d)(?=${IDENTIFIER_SIGN}*\\p{L})[\\p{L}\\d]+(?:[./_–-][\\p{L}\\d]+)*`,
  `(?:${START}(?:телефон|полис|снилс|паспорт|инн)|${RECORD_LABEL})[:,]?\\s*[№\\d][\\d\\s()-]*`,
  '(?:\\+7|(?<!\\d)8)[\\s(-]*\\d{3}[\\s)-]*\\d{3}[\\s-]*\\d\\d[\\s-]*\\d\\d(?!\\d)',
  '\\d{7,}',
  '(?<![\\w.+-])[\\w.+-]+@[\\w-]+\\.[a-z]{2,}',
].map((rule) => new RegExp(rule, 'giu'));

const LABEL = new RegExp(RECORD_LABEL, 'i');

/** Whatever follows such a label identifies the patient, also in a form that no rule knows. */
export const hasRecordLabel = (text: string): boolean => LABEL.test(text);

/** Every match of every rule; they may overlap. */
export function find(text: string): string[] {
  const found = RULES.flatMap((rule) => allMatches(text, rule).map((match) => match.trim()));
  return found.length > 0 ? found : [...allMatches(text, LABEL)];
}

/** Every cut piece is reported, so that a medical word taken for a name does not vanish unnoticed. */
export function scrub(text: string): { text: string; removed: string[] } {
  const removed: string[] = [];
  let rest = text;
  for (const rule of RULES)
    rest = rest.replace(rule, (match) => {
      removed.push(match.trim().replace(/[,.]$/, ''));
      return ' ';
    });
  if (removed.length === 0) return { text, removed };
  const tidied = rest
    .replace(/[ \t]+/g, ' ')
    .replace(/\s+(?=[.,;])/g, '')
    .replace(/^[,;\s]+/, '')
    .replace(/(?<=[.!?])\s*[,;]\s*/g, ' ');
  return { text: tidied.trim(), removed };
}

const AGE = '[,\\s]+(?:возраст\\s+)?\\d{1,3}\\s+(?:лет|года?)(?![а-яё]|\\s+(?:назад|после|с\\s))[.,]?';

/** As `scrub`, and an age that directly follows a cut piece goes with it: alone it would be a phrase without a section. */
export function scrubWithAge(text: string): { text: string; removed: string[] } {
  const pieces = scrub(text).removed.map(escapePattern);
  if (pieces.length === 0) return { text, removed: [] };
  const ages: string[] = [];
  const rest = text.replace(new RegExp(`(${pieces.join('|')})(\\.?)(${AGE})`, 'gi'), (_, piece, stop, age: string) => {
    ages.push(age.replace(/^[,\s]+|[.,]$/g, ''));
    return piece + (stop || (age.endsWith('.') ? '.' : ','));
  });
  const scrubbed = scrub(rest);
  return { text: withoutStrayMarks(scrubbed.text), removed: [...scrubbed.removed, ...ages] };
}
