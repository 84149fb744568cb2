import { readdirSync, readFileSync } from 'node:fs';
import { join, posix, sep } from 'node:path';
import { expect, test } from 'vitest';

const ROOT = join(import.meta.dirname, '..');
const TABLE = 'the table "Where is what" in docs/architecture.md';

/** The folders that each row of the table names, from the top layer to the lowest. */
const layers = readFileSync(join(ROOT, 'docs/architecture.md'), 'utf8')
  .split(/^## /m)
  .find((section) => section.startsWith('Where is what'))!
  .match(/^\| `[^|]+/gm)!
  .map((cell) => Array.from(cell.matchAll(/`(.+?)`/g), ([, folder]) => `src/${folder}`));

const layerOf = (file: string) => layers.findIndex((folders) => folders.some((folder) => file.startsWith(folder)));

// Tests may import from anywhere.
const files = readdirSync(join(ROOT, 'src'), { recursive: true, encoding: 'utf8' })
  .filter((file) => /(?<!\.test)\.(ts|css)$/.test(file))
  .map((file) => `src/${file.replaceAll(sep, '/')}`);

/** Every quoted relative path counts, so that types, `import()` and styles are found like any other import. */
const importsOf = (file: string) =>
  Array.from(readFileSync(join(ROOT, file), 'utf8').matchAll(/(['"`])(\.\.?\/.+?)\1/g), ([, , path]) =>
    posix.join(posix.dirname(file), path!),
  );

test('every source file lies in a layer', () => {
  expect(
    files.filter((file) => layerOf(file) < 0),
    `Their folders are missing in ${TABLE}`,
  ).toEqual([]);
});

test('no file imports from a layer above its own', () => {
  const upward = files.flatMap((file) =>
    importsOf(file)
      .filter((imported) => layerOf(imported) >= 0 && layerOf(imported) < layerOf(file))
      .map((imported) => `${file} imports ${imported}`),
  );
  expect(upward, `Imports may only go down ${TABLE}`).toEqual([]);
});
