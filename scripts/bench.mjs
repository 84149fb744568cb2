// npm run bench: how long the program takes for something against the plainest way to do it.
// `npm run bench -- <part of a file's name>` measures only that.
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { ensureBuild, ensureModules, ensureTools, root } from './machine.mjs';

ensureModules();
await ensureBuild();
process.env.QUILLORA_BROWSER = await ensureTools(['libarchive-tools', 'zenity', 'dcmtk']);

const wanted = process.argv[2] ?? '';
const names = readdirSync(join(root, 'bench'))
  .filter((file) => file.endsWith('.bench.ts') && file.includes(wanted))
  .map((file) => file.slice(0, -'.ts'.length));
const { buildForNode } = await import('./build.mjs');
await Promise.all([
  // Beside the program's own files, where it looks for the rest of itself.
  buildForNode({ benchProgram: 'bench/programProcess.ts' }, { outdir: 'dist/main', splitting: true }),
  buildForNode(
    names.map((name) => `bench/${name}.ts`),
    { outdir: 'dist/bench' },
  ),
]);

/** Of a slice's two milliseconds, the tenths count. */
const rounded = (value) => value.toFixed(value < 10 ? 1 : 0);

const median = (values) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];

for (const name of names) {
  const { default: measurement } = await import(pathToFileURL(join(root, `dist/bench/${name}.js`)).href);
  const sides = await measurement.prepare();
  const times = { program: [], plain: [] };
  try {
    // The first round fills the caches and doesn't count; then the sides take turns at being first.
    for (let round = 0; round <= measurement.rounds; round++) {
      const order = round % 2 ? ['program', 'plain'] : ['plain', 'program'];
      for (const side of order) {
        const time = await sides[side]();
        if (round) times[side].push(time);
      }
    }
  } finally {
    await sides.end();
  }
  const [program, plain] = [median(times.program), median(times.plain)];
  const ratio = program / plain;
  const { unit = 'ms' } = measurement;
  console.log(measurement.name);
  console.log(
    `  ${rounded(program)} ${unit} / ${rounded(plain)} ${unit} = ${ratio.toFixed(2)}` +
      ` (aim: under ${measurement.aim}${ratio < measurement.aim ? '' : ', MISSED'})`,
  );
}
