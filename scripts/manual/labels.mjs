// Interface labels stand in Russian in the sources of every language; the program's dictionaries translate them.
import { readDictionary } from '../texts/dictionaries.mjs';

export const LABEL = /\*\*(.+?)\*\*/g;

/** A label without the signs around it on screen, such as a colon or a menu's arrow. */
export const bareLabel = (text) => text.replace(/^[^\p{L}\p{N}«“„"(]+|[\s:…▾▸›→.]+$/gu, '');

/** Gives the function that turns the labels in a text into those of `language`. */
export function labelsIn(language) {
  if (language === 'ru') return (text) => text;
  const exact = readDictionary(language);
  const bare = new Map([...exact].map(([russian, translation]) => [bareLabel(russian), bareLabel(translation)]));
  return (text) => text.replace(LABEL, (_, label) => `**${exact.get(label) || bare.get(bareLabel(label)) || label}**`);
}
