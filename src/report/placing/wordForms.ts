// no-i18n-file: Russian prepositions and endings
/** What the form of a lower-case Russian word tells, whatever it means. */

/** Behind these stands where something is. */
export const OF_PLACE =
  /^(?:во?|на|по|под|над|у|около|вокруг|между|вдоль|за|при|позади|выше|ниже|вблизи|кпереди|кзади|кнутри|кнаружи|внутри|из|от|до|через)$/;
const LINKS = /^(?:со?|без|и|или|а|но|не|ни|нет|для|об?|ко?|после|также|как|что|это)$/;
export const isPreposition = (word: string): boolean => OF_PLACE.test(word) || LINKS.test(word);

const ADVERB =
  /^(?:[а-я]{3,}(?:енно|ично|льно|ивно|узно|ерно|ярно|урно)|больше|меньше|слегка|резко|вероятно|частично|чуть|очень)$/;
/** In the nominative, as its noun: «умеренный выпот», but neither «образование» nor «образований». */
const ADJECTIVE =
  /^(?!край|слой|[а-я]+[нтлрвс]ие$|[а-я]+[аея]ний$)[а-я-]{2,}(?:ый|[гкхжшщчн]ий|[ая]я|[ое]е|[ыи]е|ово)$|^(?:верх|ниж|зад|перед|внутрен|сред|край)ние$/;
const OBLIQUE = /[а-я]{2}(?:ого|его|[ое]й|[ыи]м|ому|ему|[ыи]ми)$/;
/** «Увеличенных», «плеврального»: an adjective in another case. */
export const isOblique = (word: string): boolean => OBLIQUE.test(word) || /[а-я]{3}[ыи]х$/.test(word);
/** A short participle, a short adjective or a verb: it says something of a subject. */
const PREDICATE =
  /^(?:не|норм[аеы]|цел[аоы]?|чист[аоы]?|есть|[а-я]{2,}(?:[еая]н[аоы]?|(?:[яу]|жа)т[аоы]?|[еи]тся|[уюая]тся|[аяиеу][ею]т|[уюя]т|(?:ж|од)ит)|[а-я]{3,}(?:[чшщждврмн]н|льн)[аоы]|[а-я]+(?:од|ич|ид)им[аоы]?|(?:из|раз|об|за)вит[аоы]?|видн[аоы]|[а-я]+шл[аио]|[а-я]{2,}л(?:ась|ись|ось|ся))$/;

export const isAdjective = (word: string): boolean => ADJECTIVE.test(word);
export const isAdverb = (word: string): boolean => ADVERB.test(word);
export const isPredicate = (word: string): boolean => PREDICATE.test(word) && !isAdverb(word);
