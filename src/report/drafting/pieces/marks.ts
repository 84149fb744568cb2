// no-i18n-file: spoken Russian, and the labels of doubts
/** The places inside an accepted piece that the doctor is still asked to look at. */
import { escapePattern, low, wholeWord } from '../../../base/wordEdges.ts';
import { dWords } from '../../language/forms.ts';
import type { AnchoredPiece } from './anchoring.ts';
import { type Evidence, looseText, type Verdict } from './judgePiece.ts';
import { far, GLUE, stem, stemsOf } from './words.ts';

export interface Mark {
  text: string;
  maybe: string;
  why: string;
}

const COMMON_NOUN = /^(?:признак|узел|диск|оболоч|лимфат|сустав|связк|кост|канал|сочлен|разме|сегм)/;
const PARTICIPLE = wholeWord('(не )?([а-яё]{4,}(?:[её]н[аоы]?|ан[аыо]))', 'gi');

/** Whether a text holds a word that sounds like nothing in any transcript. */
function isGuessed(text: string, heard: string, { alt }: Evidence): boolean {
  const stems = [...stemsOf(heard), ...(alt?.stems ?? [])];
  return dWords(text).some(
    (word) =>
      word.length >= 5 &&
      !GLUE.test(word) &&
      !COMMON_NOUN.test(word) &&
      stems.every((other) => far(other, stem(word)) > 0.55),
  );
}

/** «12.5мм» as the text may write it, and «t12» as «Th12». */
const valuePattern = (value: string): RegExp =>
  new RegExp(
    escapePattern(value)
      .replace('\\.', '[.,]')
      .replace(/(?<=\d)(?=[мс%°])/, '\\s?')
      .replace(/^t/, 'th?'),
    'i',
  );

/** Every other transcript has «не» where this one has none, or the other way round. */
function* oppositeNegations(text: string, heard: string, altWords: string[]): Generator<Mark> {
  for (const [phrase, not, word] of text.matchAll(PARTICIPLE)) {
    const isSame = (other: string) => other.length >= 6 && stem(other) === stem(low(word!));
    const negated = altWords.flatMap((other, i) => (isSame(other) ? [altWords[i - 1] === 'не'] : []));
    if (dWords(heard).some(isSame) && negated.length > 0 && negated.every((there) => there !== Boolean(not)))
      yield { text: phrase, maybe: (not ? word! : `не ${word}`).toLowerCase(), why: 'отрицание' };
  }
}

/** `text` is the piece as it stands in its section; `doubt` lists the words that the model itself is not sure of. */
export function* marksOf(
  { piece: { maybe }, heard }: AnchoredPiece,
  text: string,
  { odd, fromElsewhere }: Verdict,
  doubt: string[],
  evidence: Evidence,
): Generator<Mark> {
  function* marked(pattern: RegExp, why: string, other = ''): Generator<Mark> {
    const found = pattern.exec(text)?.[0];
    if (found) yield { text: found, maybe: other, why };
  }

  const garbledAbbreviation = /[а-яё][A-Z]|[A-Z][а-яё]/.test(heard) && !/[A-ZА-ЯЁ]{2}/.test(text);
  if (garbledAbbreviation) yield { text, maybe: '', why: 'пропущено слово' };
  for (const word of odd)
    if (isGuessed(word.text, heard, evidence)) yield* marked(wholeWord(looseText(word.text), 'i'), 'слово', word.heard);
  for (const value of fromElsewhere) {
    const pattern = valuePattern(value);
    // A value that is written in words has no place of its own to mark.
    if (pattern.test(text)) yield* marked(pattern, 'второе распознавание');
    else yield { text, maybe: '', why: 'второе распознавание' };
  }
  for (const word of doubt) {
    const pattern = new RegExp(looseText(word), 'i');
    if (pattern.test(text) && isGuessed(word, heard, evidence)) yield* marked(pattern, 'слово');
  }
  if (evidence.alt) yield* oppositeNegations(text, heard, evidence.alt.words);

  if (!maybe) return;
  if (text.includes(maybe.text)) yield { text: maybe.text, maybe: maybe.now, why: 'возможно' };
  else if (maybe.now && heard.includes(maybe.text) && text.includes(maybe.now))
    yield { text: maybe.now, maybe: maybe.text, why: 'уровень' };
}
