// no-i18n-file: words of Russian reports
import { low } from '../../base/wordEdges.ts';
import { allMatches } from '../language/forms.ts';
import { CLARIFICATION, draftSpeech, INDEX_CLAIM, withoutStrayMarks } from './spokenOrders.ts';

const SENTENCE = /(?:[^.!?;\n]|\.(?=\d))+[.!?;]?/g;

const wordingOf = (sentence: string): string =>
  low(sentence)
    .trim()
    .replace(/\s+/g, ' ')
    .replace(/^(?:рекомендации|показания|клинический вопрос)\s*:?\s*/, '')
    .replace(/\.$/, '');

/**
 * The model's text without spoken orders, and without a spleen index or a question to the doctor unless the
 * doctor said it or had written it in `prior`.
 */
export function editorText(text: string, said: string, prior = ''): string {
  const source = `${said}\n${prior}`;
  const claimed = (claim: string) =>
    allMatches(source, INDEX_CLAIM).some((own) => low(own).trim() === low(claim).trim());
  const spoken = (sentence: string) => allMatches(source, SENTENCE).map(wordingOf).includes(wordingOf(sentence));
  const asks = (sentence: string) => sentence.endsWith('?') || CLARIFICATION.test(sentence.trim());
  return withoutStrayMarks(
    draftSpeech(text)
      .text.replace(INDEX_CLAIM, (claim) => (claimed(claim) ? claim : ''))
      .replace(SENTENCE, (sentence) => (asks(sentence) && !spoken(sentence) ? '' : sentence)),
  );
}
