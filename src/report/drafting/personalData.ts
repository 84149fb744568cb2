// no-i18n-file: spoken Russian
/** Finds and cuts patients' personal data before any text can go to a cloud service. */
import { low } from '../../base/wordEdges.ts';
import { inOneGo, type Steps } from '../../base/yielding.ts';
import { allMatches } from '../language/forms.ts';
import { isEponym } from '../language/namesInTerms.ts';
import { isOrdinary } from './ordinaryWords.ts';
import { patientWords } from './patientWords.ts';
import { BIRTH_YEAR, END, hasAddress, hasRecordLabel, isRecordWord, NUMBERS, START } from './personalNumbers.ts';
import { EPONYM_HEAD, isRareNoun, mayBeName, possibleNames } from './possibleNames.ts';
import { withoutStrayMarks } from './spokenOrders.ts';

export { hasAddress, hasRecordLabel };

const FIRST_NAME_STEMS = `александр алексе анатоли андре антон аркади арт[её]м артур борис вадим валенти валери васили
  виктор витали владимир владислав всеволод вячеслав геннади георги глеб григори данил даниил денис дени дмитри евгени
  егор захар иван игор иль кирилл константин леонид максим матве михаил никит никола олег павел павл п[её]тр руслан рустам
  серг[еe] станислав степан тимофе тимур ф[её]дор эдуард юри яков ярослав
  альберт арсени арсен артеми ашот богдан герман давид дамир ефим ильдар ильяс камил марат мурат наил платон прохор равил
  рамил рашид ренат ринат родион ростислав рубен рустем савели святослав сем[её]н сурен тарас тигран фарид филипп шамил
  эльдар эмил абдулл али ахмед ахмет гасан гусейн ибрагим ислам исмаил магомед мамед махмуд мухаммед мустаф омар осман
  рахим саид салават хасан хусейн зураб гиви вахтанг гоч вано нурлан ерлан азамат бахтияр фарход шерзод дильшод
  алин алл анастаси ангелин анжел анн антонин валентин варвар виктори галин дарь диан екатерин елен елизавет зинаид инг
  инн ирин кристин ксени ларис лиди людмил маргарит марин мари надежд натали наталь нин оксан ольг полин раис
  регин светлан софи софь тамар татьян ульян юли яна
  аид айгул алевтин алис альбин алл[её]н ангелик анжелик арин вероник гульнар гузел евдоки жанн зарин зо[яюией] илон катерин
  клавди клар лаур лейл лили любов мадин майя майю майей майи мила?н марьян нелли нонн олес пелаге прасковь римм сабин
  серафим снежан стелл сусанн таиси фаин фатим эвелин элеонор элин элл эльвир эльмир эмм
  афанаси генрих никифор герасим самуил соломон исаак рафаэл назар лазар глафир ефросин матрен акулин зинови терент макар мирон
  фрол тихон ерофе кузьм емельян лаврент игнат филимон феликс вениамин иосиф иннокенти роберт эрнест`;
const NAME = `(?!${START}(?:мари[еи]?|милой|инн)${END})(?:${FIRST_NAME_STEMS.replace(/\s+/g, '|')})(?:ем|ой|ей|ом|и[июя]|ь[яюие]|л[аыу]|[аяйьиыеую])?`;
/** First names that are words as well, as «карина» is the carina: they count only beside another part of a name. */
const WORD_NAME =
  '(?:карин(?:а|ы|е|у|ой)|вер(?:а|ы|е|у|ой)|любов(?:ь|и|ью)|роман(?:а|у|ом|е)?|лев|льв(?:а|у|ом|е)|роз(?:а|ы|е|у|ой)|слав(?:а|ы|е|у|ой)|марк(?:а|у|ом|е)?|март(?:а|ы|е|у|ой)|ев(?:а|ы|е|у|ой)|дин(?:а|ы|е|у|ой)|лин(?:а|ы|е|у|ой)|ник(?:а|и|е|у|ой)|мир(?:а|ы|е|у|ой)|ян(?:а|у|ом|е)?|карен(?:а|у|ом|е)?|венер(?:а|ы|е|у|ой)|вил(?:я|и|ю)|свет(?:а|ы|е|у|ой)|над(?:я|и|е|ю|ей)|саш(?:а|и|е|у|ей)|маш(?:а|и|е|у|ей))';

/** Words of a report that are shaped like a surname or a patronymic. */
const NOT =
  '(?!(?:не|по|у|на|вы|за)?ровн|кровн|бескровн|условн|основн|виновн|готов|здоров|полов|голов|остов|очагов|диск|корешков|позвонков|сегмент|протрузи|экструзи|желудочков|контур|нервов|узлов|признаков|(?:над|под|меж)бровн|[а-я]*дневн|единичн|чревн|душевн)';
const PATRONYMIC = `${NOT}[а-яё]{2,}(?:[оеё]вич(?:ем|[ауе])?|[ьм]ич(?:ем|[ауе])?|(?:[оеё]вн|[иь]ничн|[кт]ичн)(?:ою|ой|[аыуе]))`;
/** Never counts alone: too many ordinary words end so. */
const SURNAME = `${NOT}[а-яё]{2,}(?:(?:[оеё]в|[иы]н)(?:а|у|ы|ым|е)?|(?:[оеё]в|[иы]н)ой|[сцз]к(?:ий|ая|ого|ой|ому|им|ую)|[ыи]х|ко|[ую]к|[ую]ка|янц?(?:а|у)?|дзе|швили|ец)`;
const ANY_NAME = `(?:${NAME}|${WORD_NAME}|${PATRONYMIC}|${SURNAME})`;
const GIVEN = `(?:${NAME}|${WORD_NAME})`;
const INITIAL = '[а-яё]\\.';
const SPOKEN_LETTER = '(?:[а-яё]|[бвгджзптц]э|эль?|эм|эн|эр|эс|эф|ка|ха|че|ша)';
const PATIENT =
  '(?:пациент(?:к[аиуе]|ом|[ауе])?|больн(?:ой|ая|ого|ому|ую)|фамилия|имя|отчество|фио|врач|доктор|ф\\.\\s*и\\.\\s*о\\.|зовут)';

/** Whole names come before their parts, so that each is reported as one piece. */
const NAMES = [
  `${START}${PATIENT}\\s*[:,]?\\s*(?:${INITIAL}\\s*){0,2}${ANY_NAME}(?:\\s+${ANY_NAME}){0,3}${END}(?:\\s*${INITIAL}){0,2}`,
  `${START}(?:${SURNAME}\\s+)?${GIVEN}\\s+${PATRONYMIC}(?:\\s+${SURNAME})?${END}`,
  `${START}${SURNAME}\\s+${GIVEN}${END}`,
  `${START}${GIVEN}\\s+${SURNAME}${END}`,
  `${START}${SURNAME}\\s+${INITIAL}\\s*(?:${INITIAL})?`,
  `${START}(?:${INITIAL}\\s*){1,2}${SURNAME}${END}`,
  `${START}${SURNAME}\\s+${SPOKEN_LETTER}\\s+${SPOKEN_LETTER}${END}`,
  `${START}${PATIENT}\\s+[а-яё]{2,}(?=,?\\s+\\d{1,3}\\s+(?:лет|год))`,
  `${START}${SURNAME}(?=,?\\s+\\d{1,3}\\s+(?:лет|год)|,?\\s+${BIRTH_YEAR}\\s*(?:г|р))`,
  `(?<!${EPONYM_HEAD})${START}${PATRONYMIC}${END}`,
  `${START}[а-яё]{2,}(?:швили|дзе|енко|янц|йчук|рчук|ьчук|нчук)${END}`,
  `${START}${NAME}${END}`,
  `${START}(?:${FIRST_NAME_STEMS.replace(/\s+/g, '|')})[ьйе]?(?:[оеё]в|ин)(?:а|у|ым|ой|е)?${END}`,
].map((rule) => new RegExp(rule, 'giu'));

/** «Тетрада Фалло», «Шарко — Мари — Тута». */
const isTerm = (word: string): boolean => isOrdinary(word) || isEponym(word);

const LABEL_WORD = new RegExp(`^${PATIENT}$`, 'i');
const PLAIN_NAME = new RegExp(`^${NAME}$`, 'iu');
const PLAIN_WORD_NAME = new RegExp(`^${WORD_NAME}$`, 'iu');

export const isGivenName = (word: string): boolean => PLAIN_NAME.test(word) || PLAIN_WORD_NAME.test(word);

/** Whether a match of `NAMES` names somebody: an ordinary word may be shaped like each of its parts. */
function isName(match: string): boolean {
  const all = allMatches(match, /[а-яё]{2,}/gi);
  const words = all.filter((word) => !LABEL_WORD.test(word));
  if (words.length === all.length && words.every((word) => isTerm(word) && !PLAIN_NAME.test(word))) return false;
  return words.some((word) => PLAIN_NAME.test(word) || !isOrdinary(word)) && !words.every(isOrdinary);
}

const CAPITALISED = '[А-ЯЁ][а-яё]+(?:-[А-ЯЁ][а-яё]+)?';
/** Two words that no report has, written or shaped as a name: «Гасан Мамедов», «зовут Али». */
const UNKNOWN = [
  new RegExp(`(?<!${EPONYM_HEAD})${START}${CAPITALISED}(?:\\s+${CAPITALISED}){1,3}`, 'g'),
  new RegExp(
    `(?<=${START}(?:${PATIENT.replace(/[а-я]/g, (letter) => `[${letter}${letter.toUpperCase()}]`)}\\s*[:,]?\\s+)+)${CAPITALISED}`,
    'g',
  ),
  new RegExp(`(?<=${START}зовут\\s+)[а-яё]+`, 'gi'),
  new RegExp(`${START}${CAPITALISED}\\s+[А-ЯЁ]\\.\\s?[А-ЯЁ]\\.|${START}[А-ЯЁ]\\.\\s?[А-ЯЁ]\\.\\s?${CAPITALISED}`, 'g'),
];
const isUnknown = (match: string): boolean =>
  match.split(/\s+/).every((word) => !word.split('-').every(isTerm) || PLAIN_WORD_NAME.test(word)) &&
  !match.split(/\s+/).every(isOrdinary);

const RULES_OF_NAMES: [RegExp, (match: string) => boolean][] = [
  ...NAMES.map((rule): [RegExp, (match: string) => boolean] => [rule, isName]),
  ...UNKNOWN.map((rule): [RegExp, (match: string) => boolean] => [rule, isUnknown]),
];

/** Every match of every rule; they may overlap. `patient` is what the open study's files call the patient. */
export function find(text: string, patient = ''): string[] {
  const names = RULES_OF_NAMES.flatMap(([rule, counts]) => allMatches(text, rule).filter(counts));
  const found = [...names, ...patientWords(patient)(text), ...NUMBERS.flatMap((rule) => allMatches(text, rule))].map(
    (match) => match.trim(),
  );
  return found.length > 0 ? found : possibleNames(text);
}

/** Stands where a name was, until the words beside it have been looked at. */
const GAP = '\u0001';
const AGE = '[,\\s]+(?:возраст\\s+)?\\d{1,3}\\s+(?:лет|года?)(?![а-яё]|\\s+(?:назад|после|с\\s))[.,]?';
const AFTER_GAP = new RegExp(`(${GAP}\\s*)(\\.?)(${AGE})`, 'gi');
const BESIDE = new RegExp(`([а-яё-]{2,})([ ]+${GAP})|(${GAP}[ ]+)([а-яё-]{2,})`, 'giu');

/** A pause may have cut a name: «Малы», «шева Нина». */
const ACROSS_PAUSE = new RegExp(BESIDE.source.replaceAll('[ ]+', '[ ]*\\n\\s*'), 'giu');

/** «пациент рак алексей»: between such a label and a first name stands the surname, whatever else the word means. */
const AFTER_LABEL = new RegExp(`${START}${PATIENT}[ ]+[а-яё-]{3,}[ ]+${GAP}`, 'iu');

const CAPITAL = /^[А-ЯЁ][а-яё]/;

/** Whether a word next to a name is the rest of it: «Денис Ким». */
const belongsToName = (word: string): boolean =>
  !LABEL_WORD.test(word) && !isRecordWord(word) && (CAPITAL.test(word) ? !isOrdinary(word) : mayBeName(low(word)));

/** «Белый Андрей», «мороз иван»: what stays beside a name may be a part of it, and an ordinary word as well. */
const mayBelongToName = (word: string): boolean => CAPITAL.test(word) || isRareNoun(low(word));

interface Scrubbed {
  text: string;
  /** Every cut piece, so that a medical word taken for a name does not vanish unnoticed. */
  removed: string[];
}

export function scrub(text: string): Scrubbed {
  const { text: rest, removed } = inOneGo(cutOut(text, false));
  return { text: rest, removed };
}

function* cutOut(text: string, withAge: boolean, patient = ''): Steps<Scrubbed & { unsure: boolean }> {
  const removed: string[] = [];
  const cut = (piece: string) => removed.push(piece.trim().replace(/[,.]$/, ''));
  let rest = text;
  for (const [rule, counts] of RULES_OF_NAMES) {
    yield;
    rest = rest.replace(rule, (match) => {
      if (!counts(match)) return match;
      cut(match);
      return ` ${GAP} `;
    });
  }
  for (const word of patientWords(patient)(rest))
    rest = rest.replace(word, () => {
      cut(word);
      return ` ${GAP} `;
    });
  for (let before = ''; before !== rest; ) {
    before = rest;
    rest = rest.replace(BESIDE, (whole, left, leftGap, rightGap, right) => {
      const word = left ?? right;
      if (!belongsToName(word)) return whole;
      cut(word);
      return leftGap ?? rightGap;
    });
  }
  const unsure =
    AFTER_LABEL.test(rest) ||
    [...rest.matchAll(BESIDE)].some(([, left, , , right]) => mayBelongToName(left ?? right!)) ||
    [...rest.matchAll(ACROSS_PAUSE)].some(([, left, , , right]) => isRareNoun(low(left ?? right!)));
  const ages: string[] = [];
  if (withAge)
    rest = rest.replace(AFTER_GAP, (_, gap, stop, age: string) => {
      ages.push(age.replace(/^[,\s]+|[.,]$/g, ''));
      return gap + (stop || (age.endsWith('.') ? '.' : ','));
    });
  rest = rest.replaceAll(GAP, ' ');
  for (const rule of NUMBERS) {
    yield;
    rest = rest.replace(rule, (match) => {
      cut(match);
      return ' ';
    });
  }
  if (removed.length === 0) return { text, removed, unsure };
  const tidied = rest
    .replace(/[ \t]+/g, ' ')
    .replace(/\s+(?=[.,;])/g, '')
    .replace(/^[,;\s]+/, '')
    .replace(/(?<=[.!?])\s*[,;]\s*/g, ' ');
  return { text: tidied.trim(), removed: [...removed, ...ages], unsure };
}

/**
 * As `scrub`, and an age that directly follows a name goes with it: alone it would be a phrase without a section.
 * `unsure` when a part of a name may have stayed.
 */
export function* scrubbing(text: string, patient = ''): Steps<Scrubbed & { unsure: boolean }> {
  const scrubbed = yield* cutOut(text, true, patient);
  return scrubbed.removed.length > 0 ? { ...scrubbed, text: withoutStrayMarks(scrubbed.text) } : { ...scrubbed, text };
}

export const scrubWithAge = (text: string, patient = '') => inOneGo(scrubbing(text, patient));
