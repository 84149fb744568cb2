// no-i18n-file: spoken Russian
/** Dictation that describes nothing: the study's name, and talk beside the microphone. */
import type { DraftSection } from '../../../base/records/report.ts';
import { low, wholeWord } from '../../../base/wordEdges.ts';
import { claimsIn } from '../../language/denials/claims.ts';
import { GENERAL } from '../../language/denials/findings.ts';
import { saysAllNormal } from '../../language/denials/ordinary.ts';
import { dWords, sentencesOf, wordStart } from '../../language/forms.ts';
import { TITLES } from '../../plainReport.ts';
import { stemsOf } from '../local/cues.ts';
import { facts } from './facts.ts';
import { FILLER } from './words.ts';

const IDLE =
  /^(?:мрт|магнитно|резонансн|томограф|компьютерн|исследован|протокол|описан|диктов|запис|начин|начал|продолж|пауз|стоп|конец|спасибо|заключ|потом|позже|отдел|сочленен|следующ|пациент|показ|поясничн|шейн|грудн|крестцов)/;
const TALK = wordStart(
  'экран|микрофон|запис(?:ь|ываю|ывай)|подожди|минут[ку]|привет|алло|тряси|спасибо|закрой|открой|дверь|телефон|извини|иду|слышно|включи|выключи|сейчас приду',
);

/** A joint as it is said, and as templates name it. */
const SAID_AS: [said: RegExp, named: string][] = [
  [/^локоть$/, 'локтев'],
  [/^(?:кист(?:ь|и|ей)|запясть[еяю])$/, 'лучезапяст'],
  [/^запясть[еяю]$/, 'кисть'],
];

/** «выпот» and «плоскостопие», beside «выполнена в трёх плоскостях» */
const LOOKS_LIKE_METHOD = /^(?:выпо(?!лн)|плоскосто|срезан)/;

/** `studyName` is the template's group and name, whose words say nothing either. */
export function isIdle(text: string, studyName: string): boolean {
  const title = dWords(`${studyName} позвоночника головного мозга коленного сустава`);
  // «плеча» stands for «плечевого сустава».
  const begins = (beginning: string) => title.some((one) => one.startsWith(beginning));
  const isInTitle = (word: string) =>
    (begins(word.slice(0, word.length > 5 ? 5 : 4)) && !LOOKS_LIKE_METHOD.test(word)) ||
    SAID_AS.some(([said, named]) => said.test(word) && begins(named));
  return dWords(text).every((word) => word.length < 4 || FILLER.test(word) || IDLE.test(word) || isInTitle(word));
}

export const methodOf = (sections: readonly { t: string; x?: string }[]): string =>
  sections.find(({ t }) => t === TITLES.method)?.x ?? '';

/** The words with which a report names its study: the template's name and its paragraph on the method. */
export const studyWords = (templateName: string, sections: DraftSection[]): string =>
  `${templateName} ${methodOf(sections)}`;

export const STUDY_NAME =
  /^(?:мрт|кт|мскт|магнитно-?\s?резонансная томография|компьютерная томография|исследование)(?![а-яё])/i;

const SIDE = wholeWord('справа|слева|(?:прав|лев)(?:ый|ая|ое|ые|ого|ой)', 'gi');

/** «Шейный отдел», «голеностоп справа»: the region alone, as many begin. */
const REGION = new RegExp(
  `^(?:(?:прав|лев)[а-я]+ )?(?:${[
    '(?:шейн|грудн|поясничн|крестцов|пояснично|крестцово)[а-я -]* отдел(?: позвоночника)?|поясниц[аы]|головной мозг',
    '(?:колен|плечо|плечев|локоть|локтев|тазобедренн|голеностоп|лучезапястн)[а-я]*(?: сустав[ы]?)?|кисть|стопа',
    'брюшная полость|малый таз|органы (?:брюшной полости|малого таза|грудной клетки)',
  ].join('|')})(?: (?:справа|слева|(?:прав|лев)[а-я]+))?(?: (?:с|без) (?:[а-я]+ )?(?:контраст|усилени)[а-я]*)?$`,
);
const isRegion = (phrase: string) => REGION.test(low(phrase).replace(/[.\s]+$/, ''));

/** The study's name is no description, though «орбит» and «грудной клетки» name sections too. */
export const namesStudy = (phrase: string): boolean =>
  (STUDY_NAME.test(phrase) && claimsIn(phrase).length === 0) || isRegion(phrase);

const ORGANS = wholeWord('орган(?:ы|ов) (?:брюшной полости|забрюшинного пространства|малого таза|грудной клетки)', 'i');
const REST = wordStart('остальн|вс[её](?![а-яё])', 'i');

/** «Органы малого таза без особенностей», and «остальное в норме»: not only what was spoken of last. */
const speaksOfStudy = (phrase: string): boolean => STUDY_NAME.test(phrase) || ORGANS.test(phrase);

/** «Орбиты без особенностей» in a study of the orbits. Of the brain a section of its own speaks. */
function saysRegionNormal(phrase: string, method: string): boolean {
  const region = /^(?:МРТ|КТ) (.+?) выполнена/.exec(method)?.[1];
  if (!region || /мозга| и /.test(region)) return false;
  const named = stemsOf(low(phrase).replace(GENERAL, ' '));
  // A side is more than the region: it answers a choice of the template.
  const own = stemsOf(region.replace(/[⟨{].*?[⟩}]/g, ' '));
  return named.includes(own.at(-1)!) && named.every((one) => own.includes(one)) && saysAllNormal(phrase, true);
}

/** «Всё в пределах нормы», «КТ грудной клетки без патологии». `method` is the template's paragraph on the method. */
export const saysStudyNormal = (phrase: string, method = ''): boolean =>
  saysAllNormal(phrase, speaksOfStudy(phrase)) || saysRegionNormal(phrase, method);

/** `isUnderHeading`: «всё» may be all that a section speaks of. */
export const saysRestNormal = (phrase: string, isUnderHeading: boolean, method = ''): boolean =>
  ((speaksOfStudy(phrase) || (!isUnderHeading && REST.test(phrase))) && saysStudyNormal(phrase)) ||
  (!isUnderHeading && saysRegionNormal(phrase, method));

/**
 * «МРТ брюшной полости» picks the template, which says it already. With a side it says more, unless the template asks
 * for the side.
 */
export function onlyNamesStudy(phrase: string, studyName: string): boolean {
  if (!STUDY_NAME.test(phrase) && !isRegion(phrase)) return false;
  const { num, lev, side, neg } = facts(phrase);
  const asked = facts(studyName).side;
  const more = [...num, ...lev, ...neg, ...side.filter((one) => !asked.includes(one))];
  return more.length === 0 && isIdle(phrase.replace(SIDE, ''), studyName);
}

/** A dictation without the sentences that only name the study. */
export const withoutStudyName = (said: string, studyName: string): string =>
  sentencesOf(said)
    .filter((sentence) => onlyNamesStudy(sentence, studyName))
    .reduce((rest, sentence) => rest.replace(sentence, ''), said)
    .trim();

export function isTalk(phrase: string): boolean {
  const { num, lev, side } = facts(phrase);
  return num.length + lev.length + side.length === 0 && TALK.test(low(phrase));
}
