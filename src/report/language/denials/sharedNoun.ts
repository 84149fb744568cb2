// no-i18n-file: forms of Russian words
/** «Верхнего сагиттального и правого поперечного синусов» names two sinuses, though the noun stands only once. */

const ADJECTIVE = '[а-я-]+(?:ый|(?:[дхжнт]н|[кгхшщт])ий|ой|ая|яя|ое|ее|ого|его|ую|юю|ому|ему|ым|им|ом|ней)';
const SEVERAL = '[а-я-]+(?:ые|ие|ых|их|ым|им|ыми|ими)';
const ONE = `${ADJECTIVE}(?: ${ADJECTIVE})*`;
/** «Боковые и третий желудочки» */
const FIRST = `(?:${ADJECTIVE}|${SEVERAL})(?: (?:${ADJECTIVE}|${SEVERAL}))*`;
/** What all of them have in common: «мозговых артерий», «крестообразные связки». */
const SHARED = `(?:${SEVERAL} )*(?!${ADJECTIVE}(?![а-я])|${SEVERAL}(?![а-я]))[а-я]{4,}`;
const LIST = new RegExp(`(?<![а-я-])(${FIRST})(,| и| или|, а также) (${ONE}) (${SHARED})(?![а-я-])`, 'g');
const FURTHER = new RegExp(`(?<![а-я-])(${FIRST}), (${ONE}) (${SHARED})(?= (?:и|или) )`, 'g');

/** Each of them with its noun. */
export function withSharedNoun(text: string): string {
  if (!/ и | или /.test(text)) return text;
  return text.replace(LIST, '$1 $4$2 $3 $4').replace(FURTHER, '$1 $3, $2 $3');
}
