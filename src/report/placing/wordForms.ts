// no-i18n-file: Russian prepositions and endings
/** What the form of a lower-case Russian word tells, whatever it means. */

/** Behind these stands where something is. */
export const OF_PLACE =
  /^(?:во?|на|по|под|над|у|около|вокруг|между|вдоль|за|при|позади|выше|ниже|вблизи|кпереди|кзади|кнутри|кнаружи|внутри|из|от|до|через)$/;
/** These tell more of a place: «у устья», «по передней стенке». */
export const isDetail = (preposition: string): boolean =>
  /^(?:у|от|по|до|вдоль|около|вокруг|выше|ниже|над|под|за|из)$/.test(preposition);
const LINKS = /^(?:со?|без|и|или|а|но|не|ни|нет|для|об?|ко?|после|также|как|что|это)$/;
export const isPreposition = (word: string): boolean => OF_PLACE.test(word) || LINKS.test(word);

export const SIDE =
  /^(?:справа|слева|вправо|влево|билатерально|внизу|вверху|сверху|снизу|спереди|сзади|сбоку|посередине|кнутри|кнаружи)$/;
/** «Левой почки» */
export const isSideOfPair = (word: string): boolean => /^(?:лев|прав)(?!ил)[а-я]{2,3}$/.test(word);
/** «Немного жидкости» */
export const isQuantity = (word: string): boolean => /^(?:много|немного|мало|следы)$/.test(word);
const ADVERB =
  /^(?:[а-я]{3,}(?:енно|ично|льно|ивно|узно|ерно|ярно|урно)|больше|меньше|слегка|резко|вероятно|частично|чуть|очень)$/;
/** In the nominative, as its noun: «умеренный выпот», but neither «образование» nor «образований». */
const ADJECTIVE =
  /^(?!край|слой|[а-я]+[нтлрвс]ие$|[а-я]+[аея]ний$)[а-я-]{2,}(?:ый|[гкхжшщчн]ий|[ая]я|[ое]е|[ыи]е|ово)$|^(?:верх|ниж|зад|перед|внутрен|сред|край)ние$/;
/** Its noun is feminine, and no genitive. */
export const isFeminine = (adjective: string): boolean => /[ая]я$/.test(adjective);
/** «В левой почке»: an adjective in another case, and the noun that it may go with. */
const AGREEING: [adjective: RegExp, noun: RegExp][] = [
  [/[ое]го$/, /[аяыи]$/],
  [/[а-я]{2}[ое]й$/, /[ыиеюй]$/],
  [/[ое]м$/, /[еуи]$/],
  [/[ыи]х$/, /[хвйкм]$/],
  [/[ую]ю$/, /[уюь]$/],
];
const IN_CASE = /(?:[оеё]в|[ая]ми|[ая]х|ью|ого|его|[^в][ыи]х)$/;
const OBLIQUE = /[а-я]{2}(?:ого|его|[ое]й|[ыи]м|ому|ему|[ыи]ми)$/;
/** «Увеличенных», «плеврального»: an adjective in another case. */
export const isOblique = (word: string): boolean => OBLIQUE.test(word) || /[а-я]{3}[ыи]х$/.test(word);
const NEUTER = /[нтлрвс]ие$/;
/** A short participle, a short adjective or a verb: it says something of a subject. */
const PREDICATE =
  /^(?:не|норм[аеы]|цел[аоы]?|чист[аоы]?|есть|[а-я]{2,}(?:[еая]н[аоы]?|(?:[яу]|жа)т[аоы]?|[еи]тся|[уюая]тся|[аяиеу][ею]т|[уюя]т|(?:ж|од)ит)|[а-я]{3,}(?:[чшщждврмн]н|льн|им)[аоы]|[а-я]+(?:одим|ичим)|(?:из|раз|об|за)вит[аоы]?|видн[аоы]|[а-я]+шл[аио]|[а-я]{2,}л(?:ась|ись|ось|ся))$/;

export const isAdjective = (word: string): boolean => ADJECTIVE.test(word);
export const isPredicate = (word: string): boolean => PREDICATE.test(word) && !ADVERB.test(word);
/** By the word before it: «в почке», «левой почки». */
export const isGoverned = (word: string, before: string): boolean =>
  isPreposition(before) || AGREEING.some(([adjective, noun]) => adjective.test(before) && noun.test(word));

const GENDERS: [noun: RegExp, quality: RegExp][] = [
  [/[^аяоеёыи]$/, /(?:[ыио]й|[нт])$/],
  // «Тела» are many.
  [/[аяь]$/, /(?:[ая]я|[нт][аы]|[ыи]е)$/],
  [/[оеё]$/, /(?:[ое]е|[нт]о)$/],
  [/[ыи]$/, /(?:[ыи]е|[нт]ы)$/],
];
/** «Кардиомегалия, сердце расширено» says nothing of the first word. A verb may go with any. */
export const agrees = (noun: string, quality: string): boolean =>
  // «КДО увеличен»
  noun.length < 5 ||
  !GENDERS.some(([, ending]) => ending.test(quality)) ||
  GENDERS.some(([ending, other]) => ending.test(noun) && other.test(quality));

/** Where the words that only describe a subject end. */
export function headAt(words: readonly string[]): number {
  const describes = (word = '', next = '') =>
    [ADJECTIVE, ADVERB, SIDE, /^\d/].some((form) => form.test(word)) ||
    // «Жировой гепатоз», but not «жировой ткани»
    (word.endsWith('ой') && /[бвгджзклмнпрстфхцчшщ]$/.test(next));
  const goesOn = (word = '') => /^[а-яa-z]{3}/.test(word) && !isPreposition(word) && !PREDICATE.test(word);
  // «Лёгкие чистые» says that they are.
  const isLastQuality = (i: number) => i === words.length - 1 && isAdjective(words[i]!);
  let at = 0;
  while (describes(words[at], words[at + 1]) && goesOn(words[at + 1]) && !isLastQuality(at + 1)) at++;
  return at;
}

/** It may be what a remark speaks of, by its form alone. */
export const mayBeSubject = (word: string): boolean =>
  /^[а-яa-z-]{3,}$/.test(word) &&
  (NEUTER.test(word) ||
    ![OF_PLACE, LINKS, SIDE, ADVERB, ADJECTIVE, PREDICATE, IN_CASE, OBLIQUE].some((other) => other.test(word)));

const VERB = /[а-я]{3}(?:[аяеиу][ею]т|[аяу]ют|[ао]дит|ер?жит|[аяеи][ею]?тся)$/;
/** «Накапливает» or «не накапливает», but not «определяется киста», which begins anew. */
const beginsWithVerb = ([first = '', second = '']: readonly string[]): boolean => {
  const verb = first === 'не' ? second : first;
  return VERB.test(verb) && !verb.endsWith('ся');
};

/** «Перегородки в ней», «клетчатка вокруг отёчна», «сдавливает корешок»: whose or what, only the remark before tells. */
export const pointsBack = (words: readonly string[]): boolean =>
  VERB.test(words[0] ?? '') ||
  words.some(
    (word, i) =>
      /^(?:ней|н[её]м|них|его|е[её]|их|там|здесь)$/.test(word) ||
      (/^(?:вокруг|рядом|внутри)$/.test(word) && (!words[i + 1] || isPredicate(words[i + 1]!))),
  );

/** «8 мм, накапливает контраст», «деформирует мозг» and «больше слева» tell more of what was said before. */
export const goesOnBy = (words: readonly string[]): boolean =>
  beginsWithVerb(words) ||
  /^(?:больше|меньше|более|менее|преимущественно|максимально|местами)$/.test(words[0] ?? '') ||
  (/^\d/.test(words[0] ?? '') && /^[мс]м$/.test(words.find((word) => !/^(?:\d|на$)/.test(word)) ?? ''));

/** «Правая задняя соединительная» begins with another one. */
export const beginsWithSide = (words: readonly string[]): boolean =>
  /^(?:лев|прав)(?:ая|ый|ое|ые)$/.test(words[0] ?? '') && words.length > 1;

/** It names the kind of study, and nothing that was seen. */
export const isStudy = (word: string): boolean =>
  /^(?:мрт|мр|кт|мскт|рентгенография|томография|исследование)$/.test(word);
