// no-i18n-file: spoken Russian
import { factText } from '../../language/factText.ts';
import { allMatches, asSentence, sameLists } from '../../language/forms.ts';
import { inCyrillic } from '../../language/nearWords.ts';
import { standsFor } from '../ordinaryWords.ts';

const TOKEN = /[a-zа-я]+|[-−+]?\d+(?:\.\d+)?|[%°²³<>≤≥]/g;
const FILLER = /^(?:ну|ээ|аа|значит|дальше|пишем|смотрим|итак|вот|ладно)$/;

const tokensOf = (text: string): string[] =>
  allMatches(factText(text), TOKEN)
    .filter((token) => !FILLER.test(token))
    .map(inCyrillic);

/** One changed letter in these is another statement. */
const isExact = (token: string): boolean => token.length < 4 || /^(?:с?лев|с?прав|отсутств)|\d/.test(token);

/** The model's version of a dictated conclusion where it only mended slips, word for word; otherwise the dictated one. */
export function conclusionEdit(dictated: string, edited: unknown): string {
  const text = typeof edited === 'string' ? edited.replace(/[{}]/g, '').replace(/\s+/g, ' ').trim() : '';
  const isMended = sameLists(
    tokensOf(dictated),
    tokensOf(text),
    (heard, written) => heard === written || (![heard, written].some(isExact) && standsFor(heard, written)),
  );
  return text && dictated && isMended ? asSentence(text) : dictated;
}
