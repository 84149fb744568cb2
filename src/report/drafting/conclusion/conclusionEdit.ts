// no-i18n-file: spoken Russian
import { wholeWord } from '../../../base/wordEdges.ts';
import { factLevels, factText } from '../../language/factText.ts';
import { allMatches, asSentence, sameLists } from '../../language/forms.ts';
import { cNear, cWords, inCyrillic } from '../../language/nearWords.ts';
import { dNum, numbersOf } from '../../language/numbers.ts';
import { changedSense } from '../../language/opposites.ts';

const TOKEN = /[a-zа-я]+|[-−+]?\d+(?:\.\d+)?|[%°²³<>≤≥]/g;
const TOKEN_FILLER = /^(?:ну|ээ|аа|значит|дальше|пишем|смотрим|итак|вот|ладно)$/;
const WORD_FILLER = /^(?:значит|дальше|следующее|пишем|смотрим|итак|вот|ладно)$/;
const UNIT = wholeWord('мм|см|мл', 'g');
const ROMAN = wholeWord('[IVX]+', 'g');

const conclusionTokens = (text: string): string[] =>
  allMatches(factText(text), TOKEN)
    .filter((token) => !TOKEN_FILLER.test(token))
    .map(inCyrillic);

/** One changed letter in these is another statement. */
const isExact = (token: string): boolean => token.length < 4 || /^(?:с?лев|с?прав|отсутств)|\d/.test(token);

const sameConclusionTokens = (first: string, second: string): boolean =>
  sameLists(
    conclusionTokens(first),
    conclusionTokens(second),
    (a, b) => a === b || (!isExact(a) && !isExact(b) && cNear(a, b)),
  );

function valuesOf(text: string): string {
  const facts = factText(text);
  const digits = dNum(text).replace(/\D/g, '');
  return [digits, numbersOf(facts), allMatches(facts, UNIT), allMatches(text, ROMAN), factLevels(facts)].join('|');
}

const negatedWords = (words: string[]): string[] =>
  words.flatMap((word, i) => (/^(?:не|нет|без)$/.test(word) ? [words[i + 1] ?? ''] : []));

/** Every long word written was heard, in the order said, and none that was heard is missing. */
function sameLongWords(allSaid: string[], allWritten: string[]): boolean {
  const said = allSaid.filter(({ length }) => length >= 4);
  const written = allWritten.filter(({ length }) => length >= 4);
  if (written.length > 1.4 * said.length + 2 || written.length < 0.6 * said.length) return false;

  let position = 0;
  for (const word of written) {
    const next = said.findIndex((heard, i) => i >= position && cNear(heard, word));
    if (next >= 0) position = next;
    else if (said.some((heard) => cNear(heard, word))) return false;
    else if (!allSaid.some((heard, i) => i > 0 && cNear(allSaid[i - 1] + heard, word))) return false;
  }
  return said.every((heard) => WORD_FILLER.test(heard) || written.some((word) => cNear(heard, word)));
}

/** The model's version of a dictated conclusion where it only mended slips; otherwise the dictated one. */
export function conclusionEdit(dictated: string, edited: unknown): string {
  const text = typeof edited === 'string' ? edited.replace(/[{}]/g, '').replace(/\s+/g, ' ').trim() : '';
  if (!text || !dictated || !sameConclusionTokens(dictated, text)) return dictated;
  const [said, written] = [cWords(dictated), cWords(text)];
  const same =
    valuesOf(dictated) === valuesOf(text) &&
    sameLists(negatedWords(said), negatedWords(written), cNear) &&
    sameLongWords(said, written) &&
    changedSense(dictated, text).length === 0;
  return same ? asSentence(text) : dictated;
}
