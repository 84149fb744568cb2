// no-i18n-file: spoken Russian
/** How a report writes what a recogniser gives in small letters. */
import { wholeWord } from '../../base/wordEdges.ts';
import { withNamesWritten } from './eponyms.ts';
import { withLevelLetters } from './segments.ts';
import { withSizesWritten } from './spokenSizes.ts';

const ABBREVIATIONS = wholeWord(
  [
    'мрт|кт|мскт|узи|пэт|мра|экг|икд|огк',
    'пкс|зкс|мкс|лкс|птфс|птмс|зтмс|пмс|тфхк|тфкк|дгб|акс|кпс|внчс|гкс|sapho|ак(?=[ -](?:сустав|сочлен))',
    'гцк|гцр|фнг|жкб|мкб|гпод|дгпж|спкя|вмс|нпв|обп|омт|emvi|crm|mrf|figo|hu|pz|tz',
    'ipmn|slap|вса|нса|оса|пма|сма|зма|пса|зса|сак|бзо|впш|онмк|мта|чмт|сдг|хсг|эдг|вжк|вмг|мму|цнс|тэла|авм|чмн|члс|sam|кти|мжп|д?мпп|дмжп|втлж|[гд]кмп|оап|фв|кдр|кдо|ксо|лж|пж|хобл|т[12]',
    'пна|пмжв|пмжа|змжв|змжа|пка|лка|оа|втк|атк|цвк|пба|гба|опа|нпа|впа|збба|пбба|suv',
  ].join('|'),
  'gi',
);

/** «М1 сегмент», «сегмент V2» */
const VESSEL_SEGMENT =
  /(?<=(?<![а-яё])(?:[псз]ма|вса|па) )[амрampv][1-4](?![a-zа-яё\d])|(?<![a-zа-яё\d])[амрampv][1-4](?= (?:справа|слева))|(?<![a-zа-яё\d])[амрampv][1-4](?=(?:[ ,и-]+[амрampv][1-4])*\s+сегмент)|(?<=(?:прав|лев)(?:ый|ая|ой|ого) )[амрampv][1-4](?= )|(?<=(?:стеноз|сужение|окклюзия|тромбоз) )[амр][1-4](?= )|(?<![a-zа-яё\d])v[1-4]|(?<=сегмент[а-яё]*\s+)[амрampv][1-4](?![a-zа-яё\d])/gi;

/** «Расслоение типа A» */
const STANFORD = /(?<=(?:расслоени|диссекци)[^.]*(?:тип|стен?форд)[а-яё]* )[абab](?![а-яёa-z])/gi;

/** «Дефект наполнения в A10» */
const LUNG_ARTERY = /(?<=(?:тромб|наполнени|артери|ветв)[^.]*\s)[aа](?:10|[1-9])(?![a-zа-яё\d])/gi;

/** A recogniser leaves a blank inside «таранно-малоберцовая». None of these is ever an adverb. */
const HYPHENATED = new RegExp(
  `(?<=(?<![а-яё-])(?:${[
    'остеофитно|диско|костно|клювовидно|щитовидно|таранно|пяточно|акромиально|ключично|лопаточно|грудино|рёберно|реберно|крестцово|пояснично|подвздошно|копчиково',
    'ладьевидно|полулунно|пястно|запястно|феморо|лоханочно|бедренно|височно|лобно|теменно|затылочно|чашечно|седалищно|преддверно|каротидно|сосудисто|кистозно|фиброзно',
  ].join('|')})) (?=[а-яё]{4,}(?:[ыи]й|ая|[ое]е|ые|ие|ого|его|[ыи]м|ому|ему|[ое]м|[ое]й|ую|юю|ых|их|[ыи]ми)(?![а-яё]))`,
  'gi',
);
const ONE_WORD = /(?<=(?<![а-яё-])(?:мосто|плюсне|луче|голено|тазо))[ -](?=(?:мозжечк|фаланг|запяст|стоп|бедрен))/gi;

/** «С-образная извитость» */
const SIGNS = /(?<![а-яё])(?:мр|кт|мскт)[ -](?=признак)/gi;
const MASS_EFFECT =
  /(?<=(?<![а-яё])масс) (?=эффект)|(?<=(?<![а-яё])порт) (?=систем)|(?<=(?<![а-яё])дегенеративно) (?=дистрофич)|(?<=(?<![а-яё])остеоид) (?=остеом)|(?<=(?<![а-яё])импинджмент) (?=синдром)/gi;
const SHAPE_LETTER = /(?<![a-zа-яё-])[сcs][- ](?=образн)/gi;
/** Neighbours among the segments of a lung: «S1 2» is S1-2, but «S4 5 мм» has a size. */
const SEGMENT_PAIR = /(?<![A-Za-zА-Яа-яЁё\d])S(\d) (\d\d?)(?![\d.,×]| ?(?:[мс]м|на |[xх×]|ст |степен|стади|тип))/g;
/** «3 4 межплюсневый промежуток», «гонартроз 2 3 степени» */
const NEIGHBOURS = /(?<![\d.,-])(?:1 2|2 3|3 4|4 5)(?= (?:меж|промежут|степен|стади|ст(?![а-яё])))/gi;
/** «Отношение 1 2» */
const RATIO = /((?:отношени[ея]|индекс|кти)(?: [а-яёa-z/]+){0,3} |RV\/LV )(\d) (\d\d?)(?![\d.,])/gi;
/** «Рак т3б н1 м0», but no vertebra: «т3» only counts behind a tumour, or before another letter of its stage. */
const STAGE =
  /(?<=(?:рак|опухол|карцином|стади)[^.,;]{0,60}\s)[cсpр]?[тt][1-4][а-вa-c]?(?![a-zа-яё\d-])|(?<![a-zа-яё\d-])[тt][0-4][а-вa-c]?(?=\s*[nн][0-3xх])|(?<=[тt][0-4][а-вa-c]?\s*)[nн][0-3xх][а-вa-c]?(?![a-zа-яё\d])|(?<=[nн][0-3xх][а-вa-c]?\s*)[mм][01xх][а-вa-c]?(?![a-zа-яё\d])/gi;
const LATIN: Record<string, string> = { т: 'T', н: 'N', м: 'M', х: 'x', с: 'c', р: 'p', а: 'a', б: 'b', в: 'b' };
const asStage = (stage: string): string =>
  stage
    .toLowerCase()
    .replace(/[а-я]/g, (letter) => LATIN[letter] ?? letter)
    .replace(/[tnm](?=[\dx])/, (letter) => letter.toUpperCase());
/** «Cam-деформация» */
const HIP_SHAPE = /(?<=(?<![а-яёa-z])(?:cam|pincer|кам|пинсер)) (?=деформ|импиндж|конфликт|тип)/gi;

/** «SLAP-повреждение» */
const LABRAL = /(?<![а-яёa-z])(?:слап|slap)[ -](?=повреждени)/gi;

const upper = (word: string): string => word.toUpperCase();

/** «Таранно-малоберцовая», as one word. */
export const withHyphens = (text: string): string => text.replace(HYPHENATED, '-').replace(ONE_WORD, '');

/** With the capitals of names, abbreviations and spinal levels, and sizes in digits. */
export const asWritten = (text: string): string =>
  withSizesWritten(withNamesWritten(withLevelLetters(text)))
    .replace(/(?<![a-z])rv[ /]lv(?![a-z])/gi, 'RV/LV')
    .replace(RATIO, '$1$2,$3')
    .replace(/(?<=RECIST )1[ ,]1(?!\d)/g, '1.1')
    .replace(NEIGHBOURS, (pair) => pair.replace(' ', '-'))
    .replace(SEGMENT_PAIR, (pair, upperOne, lowerOne) =>
      Number(lowerOne) === Number(upperOne) + 1 ? `S${upperOne}-${lowerOne}` : pair,
    )
    .replace(ABBREVIATIONS, upper)
    .replace(VESSEL_SEGMENT, upper)
    .replace(STANFORD, (letter) => (/[аa]/i.test(letter) ? 'A' : 'B'))
    .replace(/(?<![a-z])qp[ /]?qs(?![a-z])/gi, 'Qp/Qs')
    .replace(LUNG_ARTERY, (branch) => `A${branch.slice(1)}`)
    .replace(SHAPE_LETTER, ([letter]) => `${upper(letter!)}-`)
    .replace(SIGNS, (study) => `${upper(study.slice(0, -1))}-`)
    .replace(MASS_EFFECT, '-')
    .replace(STAGE, asStage)
    .replace(HIP_SHAPE, '-')
    .replace(LABRAL, 'SLAP-')
    .replace(HYPHENATED, '-')
    .replace(ONE_WORD, '');
