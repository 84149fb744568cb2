// no-i18n-file: Cyrillic letters
/** Which character set a value is really in: scanners write others than they declare, above all in private elements. */
import { decode, ESCAPES, TWO_BYTES, UNREAD } from './decode.ts';

/** Letters and whatever stands between them outside ASCII, as a wrong character set puts signs into words. */
const WORD = /[A-Za-z\u0080-\u{10ffff}]+/gu;
const SIGNS_AROUND = /^[\s«»„“”‘’–—№°·…±×÷²³]+|[\s«»„“”‘’–—№°·…±×÷²³]+$/gu;
/** The last ones are Kazakh and Tatar, which no wrong character set makes. */
const CYRILLIC = /^(?:[А-ЯЁІЇЄҐ\u0492-\u04ff]?[а-яёіїєґ\u0492-\u04ff]+|[А-ЯЁІЇЄҐ\u0492-\u04ff]+)$/;
const OTHER_SCRIPT = /^[\p{L}\p{M}]+$/u;
const LATIN_OR_CYRILLIC = /[\p{Script=Latin}\p{Script=Cyrillic}µªº]/u;
const LATIN = /^[\p{Script=Latin}\p{M}]+$/u;

function isNatural(word: string): boolean {
  if (LATIN.test(word)) return word.length === 1 || word.replace(/[A-Za-z]/g, '').length <= word.length / 2;
  return CYRILLIC.test(word) || (OTHER_SCRIPT.test(word) && !LATIN_OR_CYRILLIC.test(word));
}

/** How much of a text no language writes so. */
function oddity(text: string): number {
  const odd = (text.replace(ESCAPES, ' ').match(WORD) ?? [])
    .map((word) => word.replace(SIGNS_AROUND, ''))
    .filter((word) => word && !isNatural(word));
  const unread = text.split(UNREAD).length - 1;
  // All that follows it may be in letters of two bytes.
  return odd.join('').length + unread * 2 + (text.includes(TWO_BYTES) ? text.length : 0);
}

/** Whether a text was read in the right character set, as far as its letters tell. */
export const isWellRead = (text: string): boolean => oddity(text) === 0;

/** The first of the decodings under which the value reads best. */
export function likelyDecoding(value: Uint8Array, decodings: Iterable<string>): string {
  let best = { decoding: 'utf-8', oddity: Number.POSITIVE_INFINITY };
  for (const decoding of decodings) {
    const one = { decoding, oddity: oddity(decode(value, decoding)) };
    if (one.oddity < best.oddity) best = one;
    if (!best.oddity) break;
  }
  return best.decoding;
}
