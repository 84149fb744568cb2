// The dictionaries as files: one text a line, in the order of the characters, so that Git merges what several people
// have added by keeping all their lines (see .gitattributes).
import { readFileSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

export const LANGUAGES = { en: 'English', ka: 'Georgian' };

const pathOf = (code) => fileURLToPath(new URL(`../../src/i18n/${code}.ts`, import.meta.url));
const LINE = /^ *(\["(?:[^"\\]|\\.)*", "(?:[^"\\]|\\.)*"\]),$/;

/** Translations by their Russian texts. Lines that say different things about one text go to `contradictions`. */
export function readDictionary(code, contradictions = []) {
  const texts = new Map();
  const lines = readFileSync(pathOf(code), 'utf8').split('\n');
  const first = lines.findIndex((line) => line.endsWith('dictionary([')) + 1;
  for (const line of lines.slice(first, lines.lastIndexOf(']);'))) {
    const [, entry] = LINE.exec(line) ?? [];
    if (!entry) throw new Error(`src/i18n/${code}.ts: not a line of the form ["Russian", "translation"],\n${line}`);
    const [russian, translation] = JSON.parse(entry);
    const known = texts.get(russian);
    if (known && translation && known !== translation) contradictions.push({ code, russian, known, translation });
    texts.set(russian, translation || known || '');
  }
  return texts;
}

export function writeDictionary(code, texts) {
  const lines = [...texts]
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map((entry) => `  [${entry.map((text) => JSON.stringify(text)).join(', ')}],`);
  writeFileSync(
    pathOf(code),
    `import { dictionary } from './dictionary.ts';

/** ${LANGUAGES[code]} texts by their Russian ones. \`npm run texts\` adds new texts and drops those no longer used. */
// biome-ignore format: one text a line, so that the lines of several people merge by themselves
export const ${code} = dictionary([
${lines.join('\n')}
]);
`,
  );
}
