/** A form that serves several kinds of study still names that of its earlier report: «МРТ головного мозга». */
// no-i18n-file
import type { ReportParts } from '../../../base/records/report.ts';
import { LETTERS } from '../../../base/wordEdges.ts';
import { TITLES } from '../../plainReport.ts';
import type { Paragraph } from './paragraphs.ts';

const METHOD =
  '(?:(?:магнитно[-\\s]резонансн|(?:мульти)?(?:спиральн|срезов)|компьютерн)[а-яё]+\\s(?:компьютерн[а-яё]+\\s)?томографи[а-яё]+|(?:МР|КТ)-?(?:ангио|вено|холангио|томо|энтеро|уро)графи[а-яё]+|рентгенографи[а-яё]+|МР?СКТ|МРТ|КТ)';
const REGION_WORD = `(?:${[
  'головн|мозг|гипофиз|хиазмально|селлярн|турецк|седл|орбит|глазниц|околоносов|придаточн|пазух|нос|височ|кост|череп|лицев',
  'шейн|грудн|пояснич|крестц|копчик|отдел|позвоночн|краниовертебральн|переход|шеи|плеч|локт|запяст|лучезапяст|кист',
  'тазобедр|колен|голеностоп|голен|бедр|бед[её]р|предплечь|стоп|сустав|подвздошн|нижнечелюстн|ключичн|грудин|сплетени|конечност',
  'орган|брюшн|забрюшинн|пространств|полост|мал|таз|печен|желчн|ж[её]лчн|протоков|поджелудочн|почек|надпочечник|предстательн|желез|желёз',
  'молочн|матк|анальн|канал|перианальн|област|прям|кишк|клетк|средостен|л[её]г(?:к|очн)|сердц|аорт|артери|вен|сосуд|интракраниальн|экстракраниальн',
  'мягк|ткан|мышц|всего|тела|верхн|нижн|прав|лев|обе?их|углов|мостомозжечков',
].join('|')})[а-яё]*`;
const REGION = `${REGION_WORD}(?:(?:\\s|\\s?-\\s?|\\sи\\s)${REGION_WORD})*`;
const CONTRAST =
  '(?:\\s(?:справа|слева))?(?:\\s(?:с|без)\\s(?:в/в\\s|внутривенн[а-яё]+\\s)?(?:контраст|усилени)[а-яё]*(?:\\sусилени[а-яё]+)?)?';
const START = `(?<![${LETTERS}])`;
const END = `(?![${LETTERS}])`;
const STUDY = new RegExp(`${START}(?:(${METHOD})\\s)(${REGION})${CONTRAST}${END}`, 'gi');
/** «Коленный сустав, правый» */
const REGION_ALONE = new RegExp(`^(\\s*)(${REGION}(?:,?\\s\\(?${REGION}\\)?)*)${CONTRAST}\\s*\\.?$`, 'i');
const LISTED = new RegExp(`^,\\s(?:${METHOD}|${REGION_WORD})${END}`, 'i');
/** Beside these a region stands without its method. */
const LABEL =
  /(?:(?:област[ьи]|зона|вид|тип|название|наименование)\s(?:исследования|обследования|услуги)|^\s*(?:область|зона|исследование|обследование))[\s:.-]*$/i;

export interface StudyName {
  method: string;
  region: string;
}

/** As the paragraph on the method begins: «МРТ правого коленного сустава выполнена…». */
export function studyNameOf({ desc }: ReportParts): StudyName | undefined {
  // A finished report leaves this paragraph's title out.
  const method = desc.find(({ t }) => !t || t === TITLES.method)?.text ?? '';
  const [, name, region] = new RegExp(`^(${METHOD})\\s(${REGION})${END}`, 'i').exec(method) ?? [];
  return name && region ? { method: name, region } : undefined;
}

const OF_VESSELS = /(?:ангио|вено|энтеро|уро)графи/i;

const isResonance = (method: string): boolean => /^м(?:р|агн)/i.test(method);

const isSide = (word: string): boolean => /^(?:прав|лев)/.test(word);

/**
 * «поясничного отдела» and «пояснично-крестцового отдела позвоночника» are one region. The form may leave the side unsaid, but
 * it may name none that the report does not.
 */
function isSameRegion(inForm: string, studied: string): boolean {
  const [first, second] = [inForm, studied].map((region) =>
    region
      .toLowerCase()
      .match(/[а-яё]{3,}/g)!
      .map((word) => word.slice(0, 4)),
  );
  return (
    first!.every((word) => second!.includes(word)) ||
    (second!.every((word) => first!.includes(word)) && !first!.some((word) => isSide(word) && !second!.includes(word)))
  );
}

/** The value of «Область исследования: коленный сустав», in the line of its label or below it. */
function regionAlone({ text }: Paragraph, before: Paragraph | undefined) {
  const colon = text.indexOf(':') + 1;
  const [, gap = '', region = ''] = REGION_ALONE.exec(text.slice(colon)) ?? [];
  const isLabelled = region !== '' && LABEL.test(colon ? text.slice(0, colon) : (before?.text ?? ''));
  return isLabelled ? { start: colon + gap.length, end: text.length, region } : undefined;
}

const SIDE = /(?:,\s?|(?<=\s)\(?)(?:прав|лев)[а-яё]+\)?\s?|\s(?:справа|слева)(?![а-яё])/gi;

/** Where the report doesn't tell what was examined, the side of the earlier study goes. */
function sidesOf(paragraph: Paragraph, before: Paragraph | undefined): { start: number; end: number; text: string }[] {
  const studies = [...paragraph.text.matchAll(STUDY)].map(
    ({ 0: { length }, index }) => [index, index + length] as const,
  );
  const alone = regionAlone(paragraph, before);
  return [...studies, ...(alone ? [[alone.start - 1, alone.end] as const] : [])].flatMap(([from, to]) =>
    [...paragraph.text.slice(from, to).matchAll(SIDE)].map(({ 0: { length }, index }) => ({
      start: from + index,
      end: from + index + length,
      text: '',
    })),
  );
}

/** Each stretch that names another study, with what takes its place. */
export function otherStudies(
  paragraph: Paragraph,
  before: Paragraph | undefined,
  study: StudyName | undefined,
): { start: number; end: number; text: string }[] {
  if (!study) return sidesOf(paragraph, before);
  const { text } = paragraph;
  const inCaseOf = (old: string, name: string) => (old === old.toUpperCase() ? name.toUpperCase() : name);
  const isOther = (method: string, region: string) =>
    !isSameRegion(region, study.region) || (method !== '' && isResonance(method) !== isResonance(study.method));
  const all = [...text.matchAll(STUDY)];
  // A list of what the clinic offers.
  if (all.length > 2 || all.some(({ 0: name, index }) => LISTED.test(text.slice(index + name.length)))) return [];
  const named = all.flatMap(({ 0: old, 1: method, 2: region, index: start }) => {
    if (!isOther(method!, region!)) return [];
    const isSameWay = !OF_VESSELS.test(method!) && isResonance(method!) === isResonance(study.method);
    const kept = isSameWay ? method! : study.method;
    return [{ start, end: start + old.length, text: inCaseOf(old, `${kept} ${study.region}`) }];
  });
  if (named.length > 0) return named;

  const alone = regionAlone(paragraph, before);
  if (!alone || !isOther('', alone.region)) return [];
  return [{ start: alone.start, end: alone.end, text: `${study.method} ${study.region}` }];
}
