// no-i18n-file: words of Russian reports
/** What doctors say and what reports write for it. An editor may change the one into the other. */
import { low, WORD_START, wholeWord } from '../../base/wordEdges.ts';
import slang from '../ai/slang.json';
import { dWords } from './forms.ts';
import { isFormOf } from './nearWords.ts';
import sayings from './sayings.json';

const beginning = (stems: string): RegExp => new RegExp(`${WORD_START}(?:${stems})[а-яё]*`, 'i');

const SAME = sayings.same.map(beginning);

/** A noun that the adjective before it names as well: «надостной» is «надостной мышцы». */
const IMPLIED = sayings.implied.map(({ adjective, noun }) => [beginning(adjective), beginning(noun)] as const);

const SHORT = Object.entries(slang).map(([short, full]): [RegExp, string] => [wholeWord(short, 'i'), full]);

/** The heard text with the words that the written one uses for the same, for comparing only. */
export function wordedLike(heard: string, written: string): string {
  let text = heard;
  for (const [short, full] of SHORT) if (short.test(text) && !short.test(written)) text = text.replace(short, full);
  for (const same of SAME) {
    const put = same.exec(written)?.[0];
    if (put && !low(text).includes(low(put))) text = text.replace(same, low(put));
  }
  for (const [adjective, noun] of IMPLIED) {
    const put = noun.exec(written)?.[0];
    if (put && !noun.test(text)) text = text.replace(adjective, (word) => `${word} ${low(put)}`);
  }
  const words = dWords(written);
  // «спондило артроз»
  return text.replace(/([а-яё]{3,}) (?=([а-яё]{4,}))/gi, (pair, first, second) =>
    words.some((word) => isFormOf(low(first + second), word)) ? first : pair,
  );
}
