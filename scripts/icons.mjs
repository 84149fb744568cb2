// Writes both sets of icons, one for each theme: the drawings of an open icon set, and our own where it has none.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';

const STROKE_WIDTH = 1.6;

export function writeIcons(look, target) {
  const { colours, drawings } = JSON.parse(readFileSync(join(look, 'icons.json'), 'utf8'));
  const sets = { line: colours.dark, 'line-light': colours.light };
  const { resolve } = createRequire(import.meta.url);
  for (const set of Object.keys(sets)) mkdirSync(join(target, set), { recursive: true });
  for (const [name, drawing] of Object.entries(drawings)) {
    const file = drawing === 'own' ? join(look, `icons/${name}.svg`) : resolve(`lucide-static/icons/${drawing}.svg`);
    const picture = readFileSync(file, 'utf8').replace(/stroke-width="[^"]*"/, `stroke-width="${STROKE_WIDTH}"`);
    for (const [set, colour] of Object.entries(sets))
      writeFileSync(join(target, set, `${name}.svg`), picture.replaceAll('currentColor', colour));
  }
}
