// Dictations in which an editor marked which commas and full stops may stand.
import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { aligned } from './aligned.mjs';
import { asWritten, tokensOf } from './material.mjs';

const HERE = fileURLToPath(new URL('./marks/', import.meta.url));

/** As bits: nothing, a comma, a full stop. */
export const [NONE, COMMA, STOP] = [1, 2, 4];
const ALLOWED = { '': NONE, '?': NONE | COMMA, ',': COMMA, ';': COMMA | STOP, '.': STOP, '*': NONE | COMMA | STOP };

const wordsOf = (written) => tokensOf(written).map(({ word }) => word);

/** The words of a breath as the program reads them, and which marks may stand behind each; 0 where nobody can tell. */
export function breathOf(line, isAside, write) {
  // «34 %.»: a sign is no word, and leaves its mark to the one before.
  const said = line
    .replace(/\s+(?=[%°])/g, '')
    .split(/\s+/)
    .flatMap((one) => {
      const [, word, mark] = /^(.*?)([.;,?*]?)$/.exec(one.replace(/[{}]/g, ''));
      isAside ||= one.includes('{');
      const allowed = isAside ? 0 : ALLOWED[mark];
      if (one.includes('}')) isAside = false;
      return wordsOf(write(word)).map((word, i, all) => ({ word, allowed: i === all.length - 1 ? allowed : NONE }));
    });
  const text = line.replace(/[{}]|[.;,?*](?=[\s}]|$)/g, '');
  const words = wordsOf(write(text));
  const places = aligned(
    words,
    said.map(({ word }) => word),
  );
  // Behind several words that are written as one stands the mark of the last.
  const behind = words.map((_, i) => said[(i + 1 < words.length ? places[i + 1] : said.length) - 1]?.allowed ?? 0);
  return { text, words, behind, isAside, begins: line.startsWith('{нет') };
}

/** «=== id | MR | Lumbar spine | F», and a line for each breath. */
function markedIn(file, write) {
  return readFileSync(`${HERE}${file}`, 'utf8')
    .split(/^=== /m)
    .slice(1)
    .map((dictation) => {
      const [head, ...lines] = dictation.trim().split('\n');
      let isAside = false;
      const breaths = lines.filter(Boolean).map((line) => {
        const breath = breathOf(line.trim(), isAside, write);
        isAside = breath.isAside;
        return breath;
      });
      const words = breaths.flatMap(({ words }) => words);
      const behind = breaths.flatMap(({ behind }) => behind);
      // «Мышца истончена · нет, частичный разрыв»
      const anew = breaths.flatMap(({ words, begins }, n) => words.map((_, i) => n > 0 && i === 0 && begins));
      return {
        head: head.split('|').map((part) => part.trim()),
        said: breaths.map(({ text }) => text).join('\n'),
        words,
        /** Which marks may stand before each word. «Заключение» begins what the program knows to be one. */
        allowed: words.map((_, i) => (anew[i] ? STOP : i && words[i - 1] !== 'заключение' ? behind[i - 1] : 0)),
        paused: breaths.flatMap(({ words }) => words.map((_, i) => i === 0)),
      };
    });
}

/** Nothing is learned from this one. */
const HELD_BACK = 'held-back.txt';
const files = readdirSync(HERE)
  .filter((name) => name.endsWith('.txt') && name !== HELD_BACK)
  .sort();
/** `write` gives each breath, and each word by itself, as reports have it. */
export const marked = (write = asWritten) => files.flatMap((file) => markedIn(file, write));
export const markedHeldBack = () => markedIn(HELD_BACK, asWritten);
