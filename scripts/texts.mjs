// npm run texts: gives the dictionaries the texts that the sources have now, and lists those without a translation.
import { collectTexts } from './texts/collect.mjs';
import { LANGUAGES, readDictionary, writeDictionary } from './texts/dictionaries.mjs';
import { listUntranslated } from './texts/untranslated.mjs';

/**
 * Maps each text to the place where it was found first; this one map serves all languages.
 */
const places = collectTexts();
for (const code of Object.keys(LANGUAGES)) {
  const contradictions = [];
  // Reading also fills `contradictions`, which are printed below.
  const known = readDictionary(code, contradictions);
  // A new text enters with an empty translation, which counts as untranslated. A text that has
  // left the sources is dropped together with its translation.
  writeDictionary(code, new Map([...places.keys()].map((text) => [text, known.get(text) ?? ''])));

  // Compared with `known`, read before the file was rewritten, so the differences still show.
  const added = [...places.keys()].filter((text) => !known.has(text));
  const dropped = [...known.keys()].filter((text) => !places.has(text));
  console.log(`${LANGUAGES[code]}: ${places.size} texts, ${added.length} new, ${dropped.length} dropped`);
  for (const text of dropped) console.log(`  dropped: ${text}`);
  for (const { russian, known, translation } of contradictions)
    console.log(`  two translations of "${russian}", the second was kept:\n    ${known}\n    ${translation}`);
}
// Reads the dictionaries again from disk, so it has to follow the writing.
console.log(listUntranslated(places));
