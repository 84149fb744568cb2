// Whether the examples of reports agree with each other: the program reads all but some of them and is asked about these.
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

const REPORT = fileURLToPath(new URL('../../src/report/', import.meta.url));
const read = (path) => JSON.parse(readFileSync(`${REPORT}${path}`, 'utf8'));
const TEMPLATES = read('templates/templates.json');

const inTurn = (bank) =>
  Object.entries(bank).flatMap(([title, phrases]) => phrases.map((phrase) => ({ title, phrase })));

/** The program's own judgement, without some phrases, whatever titles they stand under. */
async function judgement(leftOut) {
  const banks = {
    name: 'fewer examples',
    setup: ({ onLoad }) =>
      onLoad({ filter: /-examples\.json$/ }, ({ path }) => {
        const bank = Object.entries(JSON.parse(readFileSync(path, 'utf8')));
        const kept = bank.map(([title, phrases]) => [title, phrases.filter((phrase) => !leftOut.has(phrase))]);
        return { contents: JSON.stringify(Object.fromEntries(kept)), loader: 'json' };
      }),
  };
  const entry = ['sectionFits', 'normal'].map((name) => `export * from './${name}.ts';`).join('\n');
  const { outputFiles } = await build({
    stdin: { contents: entry, resolveDir: `${REPORT}placing` },
    bundle: true,
    write: false,
    format: 'esm',
    platform: 'node',
    plugins: [banks],
  });
  const source = Buffer.from(outputFiles[0].contents).toString('base64');
  return import(/* @vite-ignore */ `data:text/javascript;base64,${source}`);
}

const SEGMENT = 'Сегмент ';

/**
 * The first built-in template that has the section of a phrase, and where. A phrase under two titles is asked for where the
 * other one is missing. A segment of the spine is told by its level.
 */
function placesIn(sectionFits, bank) {
  const reports = TEMPLATES.map(({ sections }) => ({
    titles: sections.map(({ t }) => t),
    fitsOf: sectionFits(sections),
  }));
  const placeOf = (isWanted, without = []) => {
    for (const { titles, fitsOf } of reports) {
      const to = titles.findIndex(isWanted);
      if (to >= 0 && !without.some((title) => titles.includes(title))) return { titles, fitsOf, to };
    }
    return undefined;
  };
  return ({ title, phrase }) => {
    const isOfLevel = (t) => t.startsWith(SEGMENT) && phrase.includes(t.slice(SEGMENT.length).toLowerCase());
    const others = Object.keys(bank).filter((other) => other !== title && bank[other].includes(phrase));
    const isOwn = (t) => t === title;
    return (title.startsWith(SEGMENT) && placeOf(isOfLevel)) || placeOf(isOwn, others) || placeOf(isOwn);
  };
}

/** A phrase stays in its part whatever others are added, so that a sample changes no more than the examples do. */
const partOf = (phrase, parts) =>
  [...phrase].reduce((sum, letter) => (31 * sum + letter.charCodeAt(0)) % 65521, 0) % parts;

/**
 * Leaves out one of so many parts of the examples. Gives how many were asked for and those that were judged otherwise, for
 * the sections of findings and for whether a phrase is normal.
 */
export async function judgeLeftOut(part, parts) {
  const isAsked = ({ phrase }) => partOf(phrase, parts) === part;
  const bank = read('placing/routing-examples.json');
  const findings = inTurn(bank).filter(isAsked);
  const normal = inTurn(read('placing/normal-examples.json')).filter(isAsked);
  const { sectionFits, saysNormal } = await judgement(new Set([...findings, ...normal].map(({ phrase }) => phrase)));

  const placeOf = placesIn(sectionFits, bank);
  const sections = { asked: findings.length, wrong: [] };
  for (const { title, phrase } of findings) {
    const place = placeOf({ title, phrase });
    const best = place?.fitsOf(phrase, place.fitsOf.segments[place.to]).fits[0];
    if (!best || best.to !== place.to)
      sections.wrong.push({ title, phrase, went: place?.titles[best?.to] ?? 'nowhere' });
  }
  const quality = { asked: findings.length + normal.length, wrong: [] };
  for (const [phrases, isNormal] of [
    [findings, false],
    [normal, true],
  ])
    for (const { title, phrase } of phrases)
      if (saysNormal(phrase) !== isNormal) quality.wrong.push({ title, phrase, went: isNormal ? 'finding' : 'normal' });
  return { sections, quality };
}
