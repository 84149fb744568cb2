// no-i18n-file: Cyrillic letters
/** Which character set a value is really in: scanners write others than they declare, above all in private elements. */
import { decode, ESCAPES, TWO_BYTES, UNREAD } from '../../file/dicomText.ts';

/** Letters and whatever stands between them outside ASCII, as a wrong character set puts signs into words. */
const WORD = /[A-Za-z\u0080-\u{10ffff}]+/gu;
const SIGNS_AROUND = /^[\s«»„“”‘’–—№°·…±²³]+|[\s«»„“”‘’–—№°·…±²³]+$/gu;
const CYRILLIC = /^(?:[А-ЯЁІЇЄҐ]?[а-яёіїєґ]+|[А-ЯЁІЇЄҐ]+)$/;
const OTHER_SCRIPT = /^[\p{L}\p{M}]+$/u;
const LATIN_OR_CYRILLIC = /[\p{Script=Latin}\p{Script=Cyrillic}µªº]/u;
const LATIN = /^[\p{Script=Latin}\p{M}]+$/u;

function isNatural(word: string): boolean {
  if (LATIN.test(word)) return word.replace(/[A-Za-z]/g, '').length <= word.length / 2;
  return CYRILLIC.test(word) || (OTHER_SCRIPT.test(word) && !LATIN_OR_CYRILLIC.test(word));
}

/** How much of a text no language writes so. */
function oddity(text: string): number {
  const odd = (text.replace(ESCAPES, ' ').match(WORD) ?? [])
    .map((word) => word.replace(SIGNS_AROUND, ''))
    .filter((word) => word && !isNatural(word));
  const unread = text.split(UNREAD).length + text.split(TWO_BYTES).length;
  return odd.join('').length + unread * 2;
}

/** The first of the decodings under which the value reads best. */
export function likelyDecoding(value: Buffer, decodings: Iterable<string>): string {
  let best = { decoding: 'utf-8', oddity: Number.POSITIVE_INFINITY };
  for (const decoding of decodings) {
    const one = { decoding, oddity: oddity(decode(value, decoding)) };
    if (one.oddity < best.oddity) best = one;
  }
  return best.decoding;
}
