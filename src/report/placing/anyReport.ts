// no-i18n-file: spoken Russian
/** Remarks by themselves, where no report tells which sections there are. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { isFinding, titles } from './learned.ts';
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

/** «На серии МР-томограмм», «на КТ», but «на КТ от 12 мая» tells of another study. */
const OPENING =
  /^(?:на|при)(?: серии)? (?:(мр|магнитно)|компьютерн|(?:мс)?кт)[а-яё-]*?(-ангио[а-яё]+)?(?: томогра[а-яё]+)?(?= (?!от ))/i;

/** «На КТ в почках 2 камня», but not «в трёх проекциях» */
const TELLS_WHERE = / во? (?!.*(?:плоскост|проекци|режим|фаз))/i;

/** «На МР-томограммах колена» in a breath of its own begins no sentence, but names the study: «МРТ колена». */
export function studyOpened(said: string): string | undefined {
  const name = said.replace(OPENING, (_, isMr, isOfVessels) =>
    isOfVessels ? `${isMr ? 'МР' : 'КТ'}-ангиография` : isMr ? 'МРТ' : 'КТ',
  );
  const saysMore = wordsOf(name).some((word) => [isFinding, isPredicate, isAdjective].some((is) => is(word)));
  return name === said || saysMore || TELLS_WHERE.test(name) ? undefined : name;
}

/** «Стенка утолщена» may be said of many organs, «лордоз сглажен» of one. */
export const tellsOfOne = memoizeByText((remark): boolean => reader().suits(remark)[0]!.share > SURE);
