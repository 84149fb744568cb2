// no-i18n-file: spoken Russian
/** What the form of a Russian word tells: whether it says something of a subject, and whether it can be one. */
import { NOMINATIVE_FEMININE } from './denials/claims.ts';
import { namesFinding } from './denials/findings.ts';
import { placesIn } from './denials/places.ts';

export const PREPOSITION =
  /^(?:во?|на|по|под|над|у|около|вокруг|между|вдоль|за|при|из|от|до|для|об?|со?|без|через|после|ко?|и|или|а|не|ни|выше|ниже|вблизи|относительно|кпереди|кзади)$/;
export const ADVERB =
  /^(?:не|умеренно|незначительно|слегка|немного|резко|диффузно|значительно|равномерно|неравномерно|практически|структурно|частично|локально|преимущественно)$/;
/** A short participle, a short adjective or a verb. */
export const PREDICATE =
  /^(?!колен|орган|мембран|экран|член|паренхим|(?:пара|пери|суб|супра|инфра|интра|ретро|экстра|эпи|юкста|кортик|конвекс|баз|латер|меди|вентр|дор[сз]|кауд|краниал|дист|прокс|центр)[а-я]*но$)(?:нет|цел[аоы]?|[а-я]{2,}(?:[еая]н[аоы]?|ят[аоы]?|[еи]тся|[уюая]тся|[аяиеу][ею]т|[уюя]т|[жчшщ]ат|ит)|[а-я]{3,}(?:[чдврмн]н|льн|им)[аоы])$/;
/** «деформирует дуральный мешок», «выходит на нижнюю поверхность» */
const VERB = /^(?!просвет|скелет|[бп]ак+ет)[а-я]{3,}(?:[еиуюя]т|[жчшщ]ат|[еиуюая]тся)$/;

export const isVerb = (word: string): boolean => VERB.test(word) && !namesFinding(word) && placesIn(word).length === 0;
/** «Отёчна», «асимметричны», «экструзирован»: a quality, though it names a finding. */
export const QUALITY = /(?:(?:[чнр]н|[аяе]н)[аоы]?|[уяи]т[аоы])$/;
/** «Расположены субпекторально» */
export const isManner = (word: string): boolean => /(?:ьн|енн|чн|ивн)о$/.test(word);
export const ADJECTIVE =
  /^(?!кра[йя]|сло[йи]|[а-я]+(?:[еая]н|ц|з)ий$|[а-я]*(?:метрий|ганглий|эпителий|перикардий|[нтлрв]ие)$)[а-я-]{2,}(?:[ыи]й|ая|яя|[ое]е|[ыи]е)$|^(?:верх|ниж|задн|передн|внутрен|средн)[а-я]*ие$/;
/** It waits for its noun: «киста левой …» */
export const OF_NOUN = /[а-я](?:ого|его|[ыи]х|[ыи]м|[ое]й|[ыи]ми)$/;
const IN_CASE =
  /(?:(?:[еая]ни|стви|личи)[ий]|[оеё]в|[ая]?ми|[ая]м|[ая]х|(?<!при|об[ъь]|перел|синдр)[оеё]м|[оеё]й|ью|ого|его|[ыи]х|у|ю)$/;

const SINGULAR = /(?:[бвгдзлмнпрстфхцчшщ]|[её]к|ние|ость|кровь)$/;
/** Of a finding: «отёк» and «киста», which can't be an attribute, but not «кисты» and «полипа». */
export const isSingular = (word: string): boolean =>
  (SINGULAR.test(word) && !/(?:кист|ом)$/.test(word)) || NOMINATIVE_FEMININE.test(word);

/** «Почки не изменена»: it was the cyst of the kidney. */
function agrees(noun: string, words: readonly string[]): boolean {
  const predicate = words.slice(0, 3).find((word) => PREDICATE.test(word)) ?? '';
  const isAbbreviation = !/[аеиоуыэюя]/.test(noun);
  const isParticiple = /[нтл][аоы]?$/.test(predicate) && !/^нет$|[еиуюя]т$/.test(predicate);
  if (isAbbreviation || !isParticiple) return true;
  // «Печень селезёнка не увеличены»
  if (/ы$/.test(predicate) && placesIn(words[0]!).length > 0) return true;
  const ending = /[аоы]$/.exec(predicate)?.[0] ?? '';
  if (/[ыи]$/.test(noun)) return ending === 'ы';
  if (/[ая]$/.test(noun)) return ending === 'а' || ending === 'ы';
  if (/[ое]$/.test(noun)) return ending === 'о';
  return !ending || (noun.endsWith('ь') && ending === 'а');
}

const GENDERS: [adjective: RegExp, noun: RegExp][] = [
  [/[ыио]й$/, /[бвгджзйклмнпрстфхцчшщь]$/],
  [/[ая]я$/, /[аяь]$/],
  [/[ое]е$/, /[ое]$/],
  [/[ыи]е$/, /[ыиая]$/],
];
/** «Спинной мозг», but not «однородный воронка». */
export const fitsNoun = (adjective: string, noun: string): boolean =>
  GENDERS.some(([one, other]) => one.test(adjective) && other.test(noun)) || ADJECTIVE.test(noun);

/** Whether a word begins what is said of a subject: «не», «без», «цела». */
export const beginsPredicate = (word = ''): boolean => [PREPOSITION, ADVERB, PREDICATE].some((one) => one.test(word));

function canBeNoun(word: string): boolean {
  if (!/^(?!с(?:прав|лев)а$)[а-я-]{3,}$/.test(word) || isManner(word)) return false;
  if ([IN_CASE, ADVERB, PREPOSITION].some((other) => other.test(word))) return false;
  // «Окклюзирован» names a finding, and is none.
  if (/[а-я]{3}ирован[аоы]?$/.test(word)) return false;
  return !PREDICATE.test(word) || placesIn(word).length > 0 || namesFinding(word);
}

/** How many words name the subject, when they begin with one in the nominative; 0 otherwise. */
export function subjectLength(words: readonly string[]): number {
  // «Поджелудочная без особенностей»
  if (ADJECTIVE.test(words[0]!) && placesIn(words[0]!).length > 0 && words[1] && beginsPredicate(words[1])) return 1;
  let noun = 0;
  while (words[noun] && ADJECTIVE.test(words[noun]!)) noun++;
  // «Спинной мозг»
  if (/[а-я]{3}ой$/.test(words[noun] ?? '') && /[бвгджзклмнпрстфхцчшщь]$/.test(words[noun + 1] ?? '')) noun++;
  const name = words[noun];
  if (!name || !canBeNoun(name) || (noun > 0 && !fitsNoun(words[noun - 1]!, name))) return 0;
  return agrees(name, words.slice(noun + 1)) ? noun + 1 : 0;
}
