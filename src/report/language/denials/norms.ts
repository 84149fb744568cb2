// no-i18n-file: words of Russian reports
/** Sizes that say by themselves that something is enlarged: «печень 190 мм», «лёгочный ствол 36 мм». */
import { WORD_START } from '../../../base/wordEdges.ts';
import { allMatches } from '../forms.ts';

/** What may stand between a structure and its size. All else, such as a cyst, has a size of its own. */
const BETWEEN = `(?:[\\s,:–-]|(?:${[
  '(?:размер|длин|толщин|диаметр|ширин|высот|объем|увеличен|расширен|составля|с?прав(?!ил)|с?лев|обще|долж?)[а-я]*',
  '(?:краниокаудальн|вертикальн|поперечн|передне-?задн|сагиттальн|продольн|кос(?:ой|ого|ым))[а-я]*',
  '(?:от|на) уровн[а-я]+ [а-я]+ артери[а-я]+',
  'железы|не|до|около|примерно|в|его|ее|тело|просвет[а-я]*|у устья',
].join('|')})(?![а-я]))*`;
const COUNT = '\\d+(?:[.,]\\d+)?';
const COUNTS = `(${COUNT}(?:\\s*(?:[×xх*-]|на)\\s*${COUNT})*)`;

/** «ФВ правого желудочка 52» is no width. */
const NO_VOLUME = '(?<!(?:фв|выброса|кдо|ксо|объем|масса|миокарда) )';

type Row = [names: string, from: number, trait: string];

const table = (unit: string, rows: Row[]) =>
  rows.map(([names, from, trait]) => ({
    pattern: new RegExp(
      `${WORD_START}(?:${names.replaceAll('~', '[а-я]*')})(?![а-я])${BETWEEN}${COUNTS}\\s*${unit}`,
      'g',
    ),
    from,
    trait,
  }));

/** From this many millimetres on, for the largest of the dimensions. Borderline sizes are left to the doctor. */
const LENGTHS = table('(мм(?![а-я])|см(?![а-я])|$)', [
  ['печен(?:ь|и)|(?:размер~ )?прав~ дол~|кк?вр', 166, 'large'],
  ['селезенк~', 131, 'large'],
  ['почк(?:а|и)', 136, 'large'],
  ['яичник~', 50, 'large'],
  ['головк~ поджелудочной железы', 36, 'large'],
  ['желчн~ пузыр~', 106, 'large'],
  ['стенк~ желчного пузыря|желчн~ пузыр~(?: и протоки)?[\\s,:]+стенк~', 5, 'thick'],
  ['стенк~ (?:мочевого )?пузыря|мочев~ пузыр~[\\s,:]+стенк~', 6, 'thick'],
  ['общ~ желчн~ проток~|(?:гепатико)?холедох~', 10, 'wide'],
  ['панкреатическ~ проток~|вирсунгов~ проток~', 4, 'wide'],
  ['внутрипеченочн~ проток~', 4, 'wide'],
  ['воротн~ вен~', 15, 'wide'],
  ['селезеночн~ вен~', 11, 'wide'],
  ['брюшн~ аорт~|инфраренальн~ отдел~(?: аорты)?', 30, 'wide'],
  ['аорт~|корен~ аорты', 41, 'wide'],
  ['легочн~ ствол~|ствол~ легочной артерии', 31, 'wide'],
  ['предсерди~', 43, 'wide'],
  [`кдр(?: лж)?|конечно-?диастолическ~ размер~(?: (?:лж|левого желудочка))?|${NO_VOLUME}лев~ желудоч~`, 61, 'wide'],
  [`${NO_VOLUME}прав~ желудоч~`, 48, 'wide'],
  ['межжелудочков~ перегородк~|мжп|перегородк~|стенк~ (?:лж|лев~ желудоч~)', 13, 'thick'],
  ['(?<!(?:в|жидкости|выпот) )перикард(?:а)?', 5, 'thick'],
  ['эндометри(?:й|я)|м-эхо', 17, 'thick'],
  ['аппендикс~|(?:червеобразн~ )?отростк?(?:ок|ка)', 9, 'thick'],
  ['лоханк~', 16, 'wide'],
  ['мочеточник~', 9, 'wide'],
  ['петл(?:и|я) толст~ кишк~|(?:толст|слеп|поперечн~ ободочн)~ кишк~', 61, 'wide'],
  ['петл(?:и|я)(?: (?:тонк~ кишк~|кишечника))?', 31, 'wide'],
  ['переходн~ зон~', 13, 'thick'],
  ['трет~ желудоч~', 10, 'wide'],
  ['боков~ желудоч~', 16, 'wide'],
  ['высот~ гипофиза|гипофиз~(?=[^.;]*(?:высот|вертикал))', 11, 'large'],
  ['(?:аденом|образовани|опухол)~ гипофиза|гипофиз~ (?:аденом|образовани|опухол)~', 10, 'contour'],
  ['(?:аденом|образовани|опухол)~ гипофиза|гипофиз~ (?:аденом|образовани|опухол)~', 10, 'large'],
  ['воронк~', 5, 'thick'],
  ['слизист~(?: оболочк~)?', 4, 'thick'],
  ['(?:лимфатическ~ |лимфо)узл~', 11, 'large'],
  ['зрительн~ нерв~', 6, 'thick'],
  ['(?:нижн|медиальн|латеральн|верхн)~ прям~ мышц~', 6, 'thick'],
  ['глазн~ вен~', 5, 'wide'],
  ['внутренн~ слухов~ проход~', 9, 'wide'],
  ['основн~ артери~', 5, 'wide'],
  ['глоточн~ миндалин~|аденоид~', 10, 'large'],
]);

const VOLUMES = table('(?:мл|см3|см³|куб[а-я]*(?: см| сантиметр[а-я]*)?)(?![а-я])', [
  ['(?:предстательн~ желез~|простат~)', 41, 'large'],
]);
const PROSTATE = table('(мм(?![а-я])|см(?![а-я])|$)', [['предстательн~ желез~|простат~', 41, 'large']]);

/** A liver of up to 40 Hounsfield units holds fat. The fewer, the more it says, so they count with a minus. */
const DENSITIES = table('(?:hu|ед(?:иниц)?[а-я]*)(?![а-яa-z])', [
  ['печен(?:ь|и)(?:(?:[\\s,:\\d]|размер~|мм)*плотност~(?: паренхимы)?)?', -40, 'signal'],
]);

const INDEXES = table('', [
  ['(?:кдо|конечно-?диастолическ~ объем~)(?: (?:лж|лев~ желудоч~))?', 215, 'wide'],
  ['(?:кдо|конечно-?диастолическ~ объем~) (?:пж|прав~ желудоч~)', 250, 'wide'],
  ['кардио-?торакальн~ индекс~|кти', 0.51, 'wide'],
  ['(?:пж|прав~ желудоч~|rv)(?: к |\\s?/\\s?| )(?:лж|лев~ желудоч~|lv)', 1.01, 'wide'],
]);

const numbersIn = (text: string) =>
  allMatches(text, new RegExp(COUNT, 'g')).map((one) => Number(one.replace(',', '.')));

/** An ellipsoid of three diameters, in millilitres. */
const volumeOf = (sizes: number[]) =>
  sizes.length === 3 ? ((Math.PI / 6) * (sizes[0]! * sizes[1]! * sizes[2]!)) / 1000 : 0;

/** The traits of a clause that only its sizes tell. */
export function traitsOfSizes(clause: string): string[] {
  if (!/\d/.test(clause)) return [];
  const found = (rows: typeof LENGTHS, measure: (sizes: number[]) => number) =>
    rows.flatMap(({ pattern, from, trait }) =>
      Array.from(clause.matchAll(pattern)).some(
        ([, counts, unit]) => measure(numbersIn(counts!).map((size) => (unit === 'см' ? 10 * size : size))) >= from,
      )
        ? [trait]
        : [],
    );
  const largest = (sizes: number[]) => Math.max(...sizes);
  return [
    ...found(LENGTHS, largest),
    ...found(VOLUMES, largest),
    ...found(PROSTATE, volumeOf),
    ...found(DENSITIES, (sizes) => -largest(sizes)),
    ...found(INDEXES, largest),
  ];
}
