// npm run words: collects the words that findings are written with from the report's templates and texts and from the
// user interface, so that taking a patient's name out of a text spares them.
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const TEXTS = ['src/report', 'src/i18n'];
const TARGET = 'src/dicom/patient/findingWords.json';
/** A capital marks a name, so only words in lower case count. */
const WORD = /(?<![\p{L}\p{N}_])(?:[а-я]{3,}|[a-z]{3,}|[ა-ჰ]{3,})(?![\p{L}\p{N}_])/gu;

const files = TEXTS.flatMap((folder) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.json$|^(?:en|ka)\.ts$|ordinaryWords\.ts$/.test(file))
    .map((file) => join(folder, file)),
);
const texts = files.map((file) => readFileSync(file, 'utf8').replaceAll('ё', 'е')).join('\n');
const words = [...new Set(texts.match(WORD))].sort();
writeFileSync(TARGET, `${JSON.stringify(words.join(' '))}\n`);
console.log(`${words.length} words in ${TARGET}`);
