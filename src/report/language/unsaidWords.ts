// no-i18n-file: spoken Russian
/**
 * Words that a speaker leaves out because they were said before. In «протрузия C4-C5 2 мм, C5-C6 3 мм» the second level
 * has a protrusion, too, and stands in a section of its own.
 */
import { low } from '../../base/wordEdges.ts';
import { namesFinding } from './denials/findings.ts';
import { isOrgan, placesIn } from './denials/places.ts';
import { FACT_LEVEL, factText } from './factText.ts';
import { ADJECTIVE, subjectLength } from './wordForms.ts';

const LEVEL = '(?:th|тх|тэ|[clstлсцт]|эль|эс|це|цэ)\\s?-?\\d';
const NAMED = new RegExp(`^((?:[а-яё]+ ){1,3}?)(?:на уровне |в теле |тела |диска )?(?=${LEVEL})`, 'i');
const LEVEL_AND_SIZE =
  /^(?:и )?уровень,? (?:до |около )?\d[\d. ×-]*(?:мм|см)?(?: (?:справа|слева|вправо|влево|с обеих сторон))?(?:, .*)?$/;
const SINGULAR: [RegExp, string][] = [
  [/(протрузи|экструзи)и(?= )/i, '$1я'],
  [/(грыж|гемангиом|трещин|кист)ы?и?(?= )/i, '$1а'],
];

/** Of a pair, in every case. */
const PAIRED: [stem: string, name: string][] = [
  ['мениск', 'мениск'],
  ['мыщел', 'мыщелок'],
  ['яичник', 'яичник'],
  ['надпочечник', 'надпочечник'],
  ['желудоч', 'желудочек'],
  ['сустав', 'сустав'],
  ['имплант', 'имплант'],
  ['почк', 'почка'],
  ['дол', 'доля'],
  ['пазух', 'пазуха'],
  ['связк', 'связка'],
  ['артери', 'артерия'],
  ['легк', 'лёгкое'],
];
const SIDE_OF_PAIR = '(прав|лев|медиальн|латеральн|внутренн|наружн|передн|задн)';
const ALONE = new RegExp(`^${SIDE_OF_PAIR}(?:ый|ий|ая|яя|ое|ее) (?=не |без |с |[а-я]+[аеит]?[нл][ао]? |цел|[а-я]+$)`);
const NAMED_PAIR = new RegExp(`${SIDE_OF_PAIR}[а-я]{2,3} (${PAIRED.map(([stem]) => stem).join('|')})[а-я]*`, 'g');

/** «Разрыв медиального мениска», «латеральный цел»: the second is a meniscus, too. */
export function withSameNoun(before: string, phrase: string): string {
  const text = low(phrase);
  const side = ALONE.exec(text)?.[1];
  const [, other, stem] = [...low(before).matchAll(NAMED_PAIR)].at(-1) ?? [];
  const name = PAIRED.find(([one]) => one === stem)?.[1];
  const gap = phrase.indexOf(' ');
  if (!side || !name || side === other || placesIn(text.split(' ', 2).join(' ')).length > 0) return phrase;
  const ending = /[ая]$/.test(name) ? 'ая|яя' : /е$/.test(name) ? 'ое|ее' : 'ый|ий';
  return new RegExp(`(?:${ending})$`).test(text.slice(0, gap))
    ? `${phrase.slice(0, gap)} ${name}${phrase.slice(gap)}`
    : phrase;
}

/** Such a noun is feminine: «задние протрузии», «задняя протрузия». */
function singular(text: string): string {
  const one = SINGULAR.reduce((rest, [plural, name]) => rest.replace(plural, name), text);
  return one === text ? text : one.replace(/(?:([гкхжшчщ])и|ы)е(?= )/gi, '$1ая').replace(/ние(?= )/gi, 'няя');
}

/** Whether a phrase tells no more than a level and a size. */
export const isLevelWithSize = (phrase: string): boolean =>
  LEVEL_AND_SIZE.test(
    factText(phrase)
      .replace(FACT_LEVEL, 'уровень')
      .replace(/[.!\s]+$/, ''),
  );

/** The phrase with the finding of the one before it, or its noun, which may also stand in the section's `heading`. */
export function withSameFinding(before: string, said: string, heading = ''): string {
  const phrase = withSameNoun(`${heading} ${before}`, said);
  const name = isLevelWithSize(phrase) ? NAMED.exec(before.trim())?.[1] : undefined;
  return name && namesFinding(low(name)) ? singular(name[0]!.toLowerCase() + name.slice(1)) + phrase : phrase;
}

const ALIKE =
  /^(.+?) ((?:все )?(?:без (?:видимых |патологических |структурных )?(?:особенностей|изменений|патологии)|в (?:пределах )?норм[еы]|норма))[.!]?$/i;

/** «Печень селезёнка поджелудочная», as it is heard without marks. */
function subjectsIn(list: string): string[] {
  const words = list.split(' ');
  const found: string[] = [];
  while (words.length) {
    const names = words.map((word) => low(word));
    const [place, next] = names.slice(0, 2).map((name) => placesIn(name)[0]);
    // «Поджелудочная селезёнка», but «почечная вена»
    const isOther = next !== undefined && isOrgan(next) && next !== place && !/^(?:artery|vein|nerve)/.test(next);
    const isAdjective =
      ADJECTIVE.test(names[0]!) && place !== undefined && (isOther || !/^[а-я]+(?:а|ы|ь|и)$/.test(names[1] ?? ''));
    const length = isAdjective ? 1 : subjectLength(names);
    if (!length || length > 3 || placesIn(names.slice(0, length).join(' ')).length === 0) return [''];
    found.push(words.splice(0, length).join(' '));
  }
  return found;
}

/** «Печень, селезёнка без особенностей» says it of each, since such words take no plural. */
export function saidOfEach(sentence: string): string[] {
  const [, list = '', says = ''] = ALIKE.exec(sentence) ?? [];
  const subjects = list.split(/, и |, | и /).flatMap(subjectsIn);
  const isOrgans = subjects.every((one) => placesIn(one).length > 0 && !namesFinding(low(one)));
  const roots = subjects.map((one) => placesIn(one)[0]?.split('/')[0]);
  const areParted = new Set(roots).size === subjects.length && subjects.length > 1;
  return isOrgans && areParted ? subjects.map((one) => `${one} ${says}`) : [sentence];
}

/** One of these may lie between two structures, or be in both. */
const OF_BOTH =
  /^(?:рак|карцином|сарком|лимфом|опухол|образовани|инфильтрат|абсцесс|гематом|сращени|спайк|спаян|контакт|конфликт|связ|свищ|диастаз|расстояни|соотношени|граница|разобщени|расхождени)/;
const ASIDE = /^(?:с(?:прав|лев)а|не|нет|без|со?|от|до|за|при|или|и)$/;
const ADJECTIVE_IN_CASE = /(?:[ое]го|[ое]й|[ыи]х|[ыи]м|[ое]м)$/;

/** «Разрыв ПКС и медиального мениска» finds a tear in each, and each has a section of its own. */
export function foundInEach(sentence: string): string[] {
  const words = sentence.replace(/[.!\s]+$/, '').split(' ');
  const names = words.map((word) => low(word));
  const and = names.indexOf('и');
  if (and < 2 || words.length > 9 || /[\d,:;?()]/.test(sentence)) return [sentence];
  const [first, other] = [names.slice(0, and), names.slice(and + 1)];
  const length = [1, 2, 3].find((count) => namesFinding(first.slice(0, count).join(' '))) ?? 0;
  const start = /^(?:в|во|на)$/.test(first[length] ?? '') ? length + 1 : length;
  const place = first.slice(start);
  const [one = '', two = ''] = [place, other].map((part) => placesIn(part.join(' '))[0]);
  const isOneOrgan = one.split('/', 2).join('/') === two.split('/', 2).join('/');
  const isParted =
    length > 0 &&
    one !== '' &&
    two !== '' &&
    (one.startsWith('ligament') ? !isOneOrgan : one.split('/')[0] !== two.split('/')[0]) &&
    placesIn(first.slice(0, length).join(' ')).length === 0 &&
    !OF_BOTH.test(first[length - 1]!) &&
    !ADJECTIVE_IN_CASE.test(place.at(-1)!) &&
    ![...place, ...other].some((word) => ASIDE.test(word)) &&
    !namesFinding(place.join(' ')) &&
    !namesFinding(other.join(' '));
  return isParted
    ? [words.slice(0, and).join(' '), [...words.slice(0, start), ...words.slice(and + 1)].join(' ')]
    : [sentence];
}
