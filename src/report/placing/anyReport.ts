/** Remarks by themselves, where no report tells which sections there are. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { isFinding, isNoun, titles } from './learned.ts';
import { isTitle } from './organNames.ts';
import { goesOnWith } from './remarks.ts';
import { type ReportReader, reportReader } from './reportReader.ts';
import { METHOD, NAME } from './reportSubjects.ts';
import { isAdjective, isPredicate, isPreposition } from './wordForms.ts';
import { wordsOf } from './words.ts';

let made: ReportReader | undefined;
const reader = (): ReportReader => (made ??= reportReader(titles.map((t) => ({ t }))));

const namesFinding = (text: string): boolean => wordsOf(text).some(isFinding);

/** Whether what was said next goes on with the last remark. Another finding is another remark. */
export const goesOn = (remark: string, next: string): boolean =>
  !(namesFinding(remark) && namesFinding(next) && !/^и /i.test(next)) && goesOnWith(remark, next);

/** So probable it has to be. */
const PROBABLE = 0.6;

/** A remark that suits one title so well names its organ. */
const SURE = 0.3;

/** «КТ живота», but neither «КТ с контрастом», «МР-энтерография 2 литра маннита», «исследование ограничено артефактами» nor «так, секунду» */
export const namesOnlyStudy = memoizeByText((remark): boolean => {
  const saysMore = wordsOf(remark).some((word) => isPreposition(word) || isPredicate(word) || /^\d/.test(word));
  const names = saysMore ? [NAME] : [NAME, METHOD];
  const shares = reader()
    .suits(remark)
    .map(({ to, share }) => (names.includes(titles[to]!) ? share : 0));
  return shares.reduce((sum, share) => sum + share, 0) > PROBABLE;
});

/** «На серии МР-томограмм», «при МСКТ», «по данным КТ-ангиографии», but not «на контрольных рентгенограммах» */
const OPENING =
  /^(?:на|при|по данным)(?: серии)? (?:(?:компьютерн|магнитно)[а-яё-]*(?:ой|ых) )*((?:мск|к|мр)т(?![а-яё-])|[а-яё-]*(?:томо|ангио)гра[мф][а-яё]+)/i;
/** «В трёх проекциях», «в режимах T1 и T2», «до и после контрастирования» */
const MADE =
  / (?:в|со?|без|до|после) .*(?:проекци|плоскост|режим|последовательност|контраст|усилени)[а-яё]*(?:[^а-яё]| и )*$/i;

function studyIn(opening: string, name: string): string {
  if (!/томогра/i.test(name))
    return name
      .replace(/ии$/, 'ия')
      .replace(/ме$/, 'ма')
      .replace(/мм(?:ах)?$/, 'ммы');
  return /компьют|кт/i.test(opening) ? 'КТ' : /мр|магнит/i.test(opening) ? 'МРТ' : 'томограммы';
}

/** «На МР-томограммах колена» in a breath of its own begins no sentence, but names the study: «МРТ колена». */
export function studyOpened(said: string): string | undefined {
  if (!OPENING.test(said)) return undefined;
  const named = wordsOf(said.replace(OPENING, '').replace(MADE, '').replaceAll(' и ', ' '));
  const says = (word: string) =>
    /^\d/.test(word) || [isNoun, isFinding, isPredicate, isAdjective, isPreposition].some((is) => is(word));
  // «На МРТ обоих коленных · суставов»
  const isBroken = /(?:ых|их|ого|его)$/.test(named.at(-1) ?? '');
  return isBroken || named.some(says) || isTitle(named.slice(0, 1)) ? undefined : said.replace(OPENING, studyIn);
}

/** «Стенка утолщена» may be said of many organs, «лордоз сглажен» of one. */
export const tellsOfOne = memoizeByText((remark): boolean => reader().suits(remark)[0]!.share > SURE);
