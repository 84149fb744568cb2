// no-i18n-file: spoken Russian
/** Dictation that describes nothing: the study's name, and talk beside the microphone. */
import { low, wholeWord } from '../../../base/wordEdges.ts';
import { onlyTakesBack } from '../../language/corrections.ts';
import { dWords, sentencesOf, wordStart } from '../../language/forms.ts';
import { namesOnlyStudy } from '../../placing/anyReport.ts';
import { isPreposition, OF_PLACE } from '../../placing/wordForms.ts';
import { TITLES } from '../../plainReport.ts';
import { facts } from './facts.ts';
import { FILLER } from './words.ts';

const IDLE =
  /^(?:мрт|магнитно|резонансн|томограф|компьютерн|исследован|протокол|описан|диктов|запис|начин|начал|продолж|пауз|стоп|конец|спасибо|заключ|потом|позже|отдел|сочленен|следующ|пациент|показ|поясничн|шейн|грудн|крестцов|контраст|усилени|болюсн|внутривенн|динамическ)/;
const TALK = wordStart(
  'экран|микрофон|запис(?:ь|ываю|ывай)|подожди|минут[ку]|привет|алло|тряси|спасибо|закрой|открой|дверь|телефон|извини|иду(?!т)|слышно|включи|выключи|сейчас приду|шаблон',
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
  // «плеча» stands for «плечевого сустава», «малый» for «малого».
  const begins = (beginning: string) => title.some((one) => one.startsWith(beginning));
  const isInTitle = (word: string) =>
    (begins(word.replace(/[ыи]й$/, '').slice(0, word.length > 5 ? 5 : 4)) && !LOOKS_LIKE_METHOD.test(word)) ||
    SAID_AS.some(([said, named]) => said.test(word) && begins(named));
  const words = dWords(text);
  // «Кнутри», «над копчиком» and «и при открытом рте» tell where something is, or when.
  if (OF_PLACE.test(words.find((word) => word !== 'и') ?? '')) return false;
  return words.every(
    // «Рак» and «цел» are short, too.
    (word) => word.length < 3 || isPreposition(word) || FILLER.test(word) || IDLE.test(word) || isInTitle(word),
  );
}

const methodOf = (sections: readonly { t: string; x?: string }[]): string =>
  sections.find(({ t }) => t === TITLES.method)?.x ?? '';

/** The words with which a report names its study: the template's name and its paragraph on the method. */
export const studyWords = (templateName: string, sections: readonly { t: string; x?: string }[]): string =>
  `${templateName} ${methodOf(sections)}`;

const SIDE = wholeWord('справа|слева|(?:прав|лев)(?:ый|ая|ое|ые|ого|ой)', 'gi');

const OF_CONTRAST = /^(?:контраст|внутривенн|болюсн)/;
const WITHOUT_CONTRAST = /без [^.]*контраст/i;

const MODALITIES = ['(?:мс)?кт|компьютерн[а-я]*', 'мрт?|магнитно[а-я]*', 'рентген[а-я]*|флюорограф[а-я]*'].map(
  (names) => wholeWord(names, 'i'),
);
/** «КТ пазух», where the ready text tells of an MRI. */
function namesOtherModality(phrase: string, studyName: string): boolean {
  const [said, known] = [phrase, studyName].map((text) => MODALITIES.filter((names) => names.test(text)));
  return known!.length > 0 && said!.some((one) => !known!.includes(one));
}

/**
 * «МРТ брюшной полости» picks the template, which says it already. With a side or without contrast it says more, unless the
 * template asks for that.
 */
export function onlyNamesStudy(phrase: string, studyName: string): boolean {
  if (onlyTakesBack(phrase) || namesOtherModality(phrase, studyName)) return false;
  const isNamed = isIdle(phrase.replace(SIDE, ''), studyName);
  const { num, lev, side, neg } = facts(phrase);
  const asked = isNamed && side.length > 0 ? facts(studyName).side : [];
  const denied = WITHOUT_CONTRAST.test(studyName) ? neg.filter((one) => !OF_CONTRAST.test(one)) : neg;
  const saysMore = [...num, ...lev, ...denied, ...side.filter((one) => !asked.includes(one))].length > 0;
  return !saysMore && (isNamed || namesOnlyStudy(phrase));
}

/** «Правый локоть»: the side of what was examined. */
export const namesSide = (phrase: string, studyName: string): boolean =>
  phrase.replace(SIDE, '') !== phrase && phrase.includes(' ') && onlyNamesStudy(phrase, studyName);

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
