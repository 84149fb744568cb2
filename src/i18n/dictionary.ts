/** One line of a dictionary. A text without a translation yet has an empty one and is shown in Russian. */
type Line = readonly [russian: string, translation: string];

/** Two branches may have added the same text; of its lines the translated one counts. */
export function dictionary(lines: readonly Line[]): Record<string, string> {
  const texts: Record<string, string> = {};
  for (const [russian, translation] of lines) texts[russian] = translation || texts[russian] || '';
  return texts;
}
