// no-i18n-file: Russian prepositions and endings
/** Words that only tell where something is. */
import { isNoun } from './learned.ts';

const OBLIQUE = '(?:[а-я]+о )?[а-я]+(?:[оеыи]м|[ое]й|[ое]го|[ое]му|[ыи]х|[ыи]ми)(?: и)?';
/** A noun with its preposition can't be what the remark speaks of: neither «в кармане» nor «с медиального края». */
const PLACES = [
  `(?:во?|на|при|по) (?:${OBLIQUE} )*(?:[а-я]+(?:[еую]|ии|[ая]х|[ао]сти|ком)|s?§+)`,
  `(?:под|над|между|со?) (?:${OBLIQUE} )*[а-я]+(?:[ое]м|[ое]й|ью|[ая]ми)`,
  '(?:со?|у|от|вдоль|вокруг) (?:[а-я]+[ое]го )+[а-я]+[ая]',
].join('|');
const ONLY_WHERE = new RegExp(
  `^(?:(?:и )?(?:${PLACES})(?: [а-я]+(?:ции|[ая]))?(?:(?: (?!(?:не)?много)${OBLIQUE})+ (?:[а-я]+(?:[аяыи]|[ое]в|ей)|легк[а-я]+))?(?: |$))+$`,
);

/** «В латеральном кармане», but not «в правой почке киста» */
export const tellsWhere = (words: readonly string[]): boolean =>
  ONLY_WHERE.test(words.join(' ')) && !words.some(isNoun);
