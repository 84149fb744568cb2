import { collectTexts } from './collect.mjs';
import { LANGUAGES, readDictionary } from './dictionaries.mjs';

/** The texts that are still shown in Russian in some language, with their places, as lines to print. */
export function listUntranslated(places = collectTexts()) {
  const dictionaries = Object.keys(LANGUAGES).map((code) => [LANGUAGES[code], readDictionary(code)]);
  const lines = [...places].flatMap(([text, place]) => {
    const missing = dictionaries.filter(([, texts]) => !texts.get(text)).map(([language]) => language);
    return missing.length ? [`  ${place} (${missing.join(', ')}): ${text}`] : [];
  });
  return lines.length
    ? [`${lines.length} of ${places.size} texts wait for a translation and are shown in Russian:`, ...lines].join('\n')
    : `All ${places.size} texts are translated.`;
}
