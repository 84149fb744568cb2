// Which words reports write with capitals inside sentences: «МРХПГ», «B27», «Kellgren», and which with a hyphen: «ЛОР-врач». A
// recogniser gives them in small letters, and with a blank.
import { reportCode } from './code.mjs';
import { reports } from './sources.mjs';

const { withoutEnding } = await reportCode("export { withoutEnding } from './language/nearWords.ts'");

/** Once is enough for Russian names and abbreviations, but neither for «Гр», «PHASES» nor «плечо-то». */
const TIMES = 2;
const ONCE = /^[а-яё]{3,}$/i;
/** «Под» stands there now and then as an abbreviation. */
const MOSTLY = 0.8;
/** Levels and stages depend on what stands around them. */
const LETTER = /^.\d?$/;

/** A capital of the first one tells nothing. */
const wordsIn = (line) =>
  line
    .split(/^#.*|\[[^\]]*\]|(?<=[.!?])\s/)
    .flatMap((sentence) => (sentence.match(/[A-Za-zА-ЯЁа-яё]+\d*/g) ?? []).slice(1));

/** «Лор-врач», «киста почк», «внутри- и внепеченочн»; and «таранно-», whatever comes next. */
function* pairsIn(line) {
  const said = line
    .replace(/^#.*|\[[^\]]*\]|\/ /g, '')
    .toLowerCase()
    .replaceAll('ё', 'е');
  for (const [, word, gap, next] of said.matchAll(/([а-яa-z]+)([^а-яa-z\d]+(?:и )?)(?=([а-яa-z]+))/g)) {
    const mark = /^[-–](?: и )?$/.test(gap) ? '-' : ' ';
    yield word + mark + (gap.endsWith('и ') ? ' и ' : '') + withoutEnding(next);
    if (word.endsWith('о')) yield word + mark;
  }
}

/** What `src/report/language/written-words.json` holds. */
export function writtenWords(lines = reports()) {
  const [counts, all] = [new Map(), new Map()];
  const count = (words, word) => words.set(word, (words.get(word) ?? 0) + 1);
  const said = (word) => word.toLowerCase().replace('-', ' ');
  for (const line of lines)
    for (const word of [...wordsIn(line), ...pairsIn(line)]) {
      count(counts, word);
      count(all, said(word));
    }
  const isKnown = (word, times) =>
    (times >= TIMES || ONCE.test(word)) &&
    times > MOSTLY * all.get(said(word)) &&
    (word.includes('-') || (word !== word.toLowerCase() && !LETTER.test(word)));
  return [...counts].flatMap(([word, times]) => (isKnown(word, times) ? word : [])).sort();
}
