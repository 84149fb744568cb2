/** Which pathology a phrase of the doctor names, if its card can hold everything that the phrase says. */
// no-i18n-file: spoken Russian
import type { KbOption, KbPathology, KbRegion, KbSign } from '../../base/records/knowledgeBase.ts';
import type { SectionHeading } from '../../base/records/report.ts';
import { low } from '../../base/wordEdges.ts';
import { sectionIndex, sectionNamed } from '../editor/phrases.ts';
import { D_GLUE } from '../language/forms.ts';
import { isFormOf } from '../language/nearWords.ts';
import { normalize } from '../language/numbers.ts';
import { isFinding, isStructure } from '../placing/learned.ts';
import { saysNormal } from '../placing/normal.ts';
import type { AssistChoices } from './choices.ts';
import { affirmedWords, hasDenial, saysAbsent, withoutAbsent, wordsOf } from './denial.ts';
import { kwParse } from './kwParse.ts';
import { PLACEHOLDER } from './notation.ts';
import { onlySize } from './phraseSizes.ts';

/** They say nothing that the measured size doesn't say better. */
const VAGUE_SIZE = /^(?:небольш|маленьк|мелк|крупн|больш(?:ая|ой|ое|ие|ого|ую)$)/;
const IDLE =
  /^(?:[а-я]|во|со|до|по|на|из|от|за|не|нет|без|мр|мм|см|есть|да|там|тут|тоже|только|это|еще|ее|его|она|оно|они|так|вот|ну|вид[а-я]{0,3}|просвете|де|количеств[а-я]+|расположен[а-я]*|найден[а-я]*|обнаруж[а-я]*)$/;

/** «Нет», «да» and «так» by themselves */
export const isIdle = (phrase: string): boolean => wordsOf(phrase).every((word) => IDLE.test(word));

/** «С краевыми остеофитами» goes on about what was said before. */
const GOES_ON = /^(?:со?|и|а также) /;

const isNumber = (word: string) => /^(?:\d+|процент[а-я]*)$/.test(word);
const among = (words: readonly string[]) => (word: string) => words.some((other) => isFormOf(word, other));

interface ChosenSign extends KbSign {
  option: KbOption;
}

function chosenSigns(pathology: KbPathology, phrase: string): ChosenSign[] {
  const { set } = kwParse(pathology, phrase);
  return pathology.signs.flatMap((sign) => (sign.id in set ? { ...sign, option: sign.options[set[sign.id]!]! } : []));
}

/** «Надостной и подостной»: a sign takes only one of them. */
function namesOtherOption({ label, options, option }: ChosenSign, word: string): boolean {
  const own = [label, option.c, option.t ?? '', ...(option.kw ?? [])].flatMap(wordsOf);
  const isYesOrNo = ({ kw = [] }: KbOption) => kw.some((keyword) => / (?:нет|есть) /.test(keyword));
  const others = options.filter((one) => !isYesOrNo(one)).flatMap(({ c }) => wordsOf(c));
  return (
    (word.length > 3 || /^[a-z]+\d+$/.test(word)) &&
    !own.some((one) => isFormOf(one, word) || word.includes(one)) &&
    among(others)(word)
  );
}

/** The words of a phrase that the card of a pathology says neither by itself nor by the options that it chooses. */
export function lostWords(pathology: KbPathology, region: KbRegion, phrase: string): string[] {
  const { name, say, section, measure, text = '' } = pathology;
  const words = wordsOf(phrase);
  const chosen = chosenSigns(pathology, phrase);
  const keywords = chosen.flatMap(({ kw = [], option }) => [...kw, ...(option.kw ?? [])]).flatMap(wordsOf);
  // «Локтевого сустава», not «локтевой кости».
  const regionNames = [region.name, ...(region.aliases ?? [])].filter((one) => wordsOf(one).every(among(words)));
  const isWritten = among(
    [
      ...[name, ...say, section, text.replace(PLACEHOLDER, ' '), measure?.say ?? '', ...(measure?.slots ?? [])],
      ...chosen.flatMap(({ label, option }) => [label, option.c, option.t ?? '']),
      ...regionNames,
    ].flatMap(wordsOf),
  );
  const isMeasured = sizesIn(pathology, phrase).length > 0;
  const isTaken = (word: string) =>
    IDLE.test(word) ||
    D_GLUE.test(word) ||
    isWritten(word) ||
    keywords.some((keyword) => word === keyword || (keyword.length > 1 && word.includes(keyword))) ||
    (isMeasured && (isNumber(word) || VAGUE_SIZE.test(word)));
  return words.filter((word) => !isTaken(word) || chosen.some((sign) => namesOtherOption(sign, word)));
}

function sizesIn(pathology: KbPathology, phrase: string): number[] {
  const { size, sizeAt = {} } = kwParse(pathology, phrase);
  const named = [...(size ?? []), ...Object.values(sizeAt)];
  return named.length ? named : [onlySize(pathology, phrase) ?? []].flat();
}

function fitsRange(pathology: KbPathology, phrase: string): boolean {
  const { from = 0, below = Number.POSITIVE_INFINITY } = pathology.range ?? {};
  const sizes = sizesIn(pathology, phrase);
  return !sizes.length || (Math.max(...sizes) >= from && Math.max(...sizes) < below);
}

/** A report on a man has no section for the womb. */
const hasPlace = ({ section, signs }: KbPathology, sections: readonly SectionHeading[]): boolean =>
  [section, ...signs.flatMap(({ options }) => options.flatMap((option) => option.section ?? []))].some(
    (title) => sectionIndex(sections, title) >= 0,
  );

/** The names of a pathology that a phrase holds, in any order of their words. A section's title may name the structure. */
export function namesSaid({ say }: KbPathology, phrase: string, title = ''): string[] {
  const isSaid = among(affirmedWords(phrase));
  const isInTitle = among(wordsOf(title));
  return say.filter((name) => {
    const words = wordsOf(name).filter((word) => !IDLE.test(word));
    // «Аневризма» names one also under «Аневризмы и мальформации».
    const isTelling = (word: string) => isSaid(word) && (isFinding(word) || !isInTitle(word));
    return words.every((word) => isSaid(word) || isInTitle(word)) && words.some(isTelling);
  });
}

/** They only lead to what is denied. */
const LEADS_TO_DENIED = /^(?:признак|никак)/;

/**
 * «Полипа нет» and «кисты в S7 нет», where that is what `sel` says of the place. «Других кист нет» and «отёка вокруг кисты нет»
 * don't deny the finding. The section's title may name the structure.
 */
export function deniesFinding(pathology: KbPathology, sel: AssistChoices['sel'], text: string, title: string): boolean {
  const phrase = normalize(text);
  if (!saysAbsent(phrase)) return false;
  const denied = withoutAbsent(phrase);
  const places = chosenSigns(pathology, denied).filter(({ place }) => place);
  const placeWords = places.flatMap(({ option }) => [option.c, option.t ?? '', ...(option.kw ?? [])]);
  const words = wordsOf(denied).filter((word) => !IDLE.test(word) && !LEADS_TO_DENIED.test(word));
  const isNamedBy = (name: string) =>
    words.every(among([name, title, ...placeWords].flatMap(wordsOf))) &&
    wordsOf(name).every(among([...words, ...wordsOf(title)])) &&
    words.some((word) => !isStructure(word) && among(wordsOf(name))(word));
  return (
    places.every(({ id, options, option }) => options[Number(sel[id])] === option) && pathology.say.some(isNamedBy)
  );
}

/** «Кист» and «полипов», but neither «кисты» nor «полипа» */
export const saysMany = (phrase: string): boolean =>
  wordsOf(phrase).some((word) => /[а-я]{3}(?:ов|ев|ий|ей)$/.test(word) || isFinding(`${word}а`));

interface Setting {
  /** The finding that is being described. */
  open?: KbPathology;
  /** The report's, and the index of the one that the phrase is said in: its title names the structure for «киста». */
  sections?: readonly SectionHeading[];
  active?: number;
}

/**
 * The id of the pathology with the longest name that the phrase holds, in any order of its words. A phrase that says
 * more than the card can take, such as another organ, artery or side, names none: its words would be lost. Nor does a
 * name that fits two, or what is a sign of the `open` one, as «асцит» is of a cirrhosis.
 */
export function findPathology(region: KbRegion, text: string, setting: Setting = {}): string | null {
  const { open, sections = [], active = -1 } = setting;
  // «Выпот» leads to the section of that name, and is a finding only there.
  const section = sectionNamed(sections, text);
  if (section >= 0 && section !== active) return null;
  const phrase = normalize(text);
  if (phrase.includes('?') || GOES_ON.test(phrase) || (hasDenial(phrase) && saysNormal(phrase))) return null;
  const isSign = (name: string) => open?.signs.some(({ label }) => low(label).includes(low(name)));
  const [first, ...others] = region.pathologies
    .filter((pathology) => !sections.length || region.anySection || hasPlace(pathology, sections))
    .flatMap((pathology) => namesSaid(pathology, phrase, sections[active]?.t).map((name) => ({ pathology, name })))
    .filter(({ name }) => !isSign(name))
    // «Внутрипечёночные протоки расширены до 4 мм» is an item of the dilated bile duct, whose size is another.
    .filter(({ pathology }) => !pathology.signs.some(({ label }) => / /.test(label) && phrase.startsWith(low(label))))
    .filter(({ pathology }) => fitsRange(pathology, phrase) && !lostWords(pathology, region, phrase).length)
    .sort((a, b) => b.name.length - a.name.length);
  return !first || others.some(({ name, pathology }) => name === first.name && pathology !== first.pathology)
    ? null
    : first.pathology.id;
}
