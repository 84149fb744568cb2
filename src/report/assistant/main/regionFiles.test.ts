/** The one check over the authored files in `src/report/ai/`. One file alone: `npx vitest run regionFiles -t knee`. */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import type { KbPathology, KbRegion, KnowledgeBase } from '../../../base/records/knowledgeBase.ts';
import type { ReportTemplate } from '../../../base/records/report.ts';
import templates from '../../templates/templates.json';
import { readRegion, readSlang, regionFiles, SLANG_FILE } from './loadKb.ts';
import { regionProblems, slangProblems } from './regionProblems.ts';

/**
 * Resolved from this module's own address, so the tests don't depend on the directory they are
 * started in.
 */
const folder = fileURLToPath(new URL('../../ai', import.meta.url));
/**
 * Awaited at the top level because the loop below needs the names while the tests are being
 * registered.
 */
const files = await regionFiles(folder);
// A broken file fails its own test, not those of the others.
const readable = await Promise.all(files.map((name) => readRegion(folder, name).catch(() => [])));
/**
 * Has the shape that `loadKb` returns, with regions under their own key. Of two regions with one
 * key, the later would win.
 */
const baseOf = (regions: KbRegion[]): KnowledgeBase => ({
  regions: Object.fromEntries(regions.map((region) => [region.region, region])),
  slang: {},
});

for (const name of files)
  test(`${name} is sound`, async () => {
    // Read once more, because the catch above swallowed the error; here it fails the test under
    // the file's name.
    const region = await readRegion(folder, name);
    // File names are unique in a folder, so this also keeps two files from claiming one region
    // key.
    expect(`${region.region}.json`).toBe(name);
    expect(regionProblems(region, baseOf(readable.flat()), templates as ReportTemplate[])).toEqual([]);
  });

// Skipped without the file, since the base loads without slang too.
test.runIf(existsSync(join(folder, SLANG_FILE)))('the slang is sound', async () => {
  expect(slangProblems(await readSlang(folder))).toEqual([]);
});

const TEMPLATES = [
  { id: 'knee', group: 'Суставы', name: 'Коленный сустав', sections: [{ t: 'Мениски', x: 'Мениск расположен.' }] },
];
/**
 * A sound pathology for the template above. Each row below replaces a field or two of it, or of
 * its region.
 */
const TEAR: KbPathology = {
  id: 'tear',
  name: 'Разрыв',
  say: ['разрыв'],
  section: 'Мениски',
  signs: [{ id: 'horn', label: 'Рог', options: [{ c: 'задний', t: 'заднего рога' }], def: 0 }],
  text: 'Разрыв {horn}.',
};

// A row holds changes to the pathology, changes to the region, and a part of the expected message,
// or null for a sound file. The result must hold exactly that one problem, so a change that trips
// a second check fails its row.
test.each<[Partial<KbPathology>, Partial<KbRegion>, string | null]>([
  [{}, {}, null],
  [{ text: 'Разрыв {horn} {horns}.' }, {}, '{horns} names nothing'],
  [{ short: 'Разрыв {horn} {size}.' }, {}, '{size} names nothing'],
  [{ short: 'Разрыв {size}.', measure: { slots: ['длина'], unit: 'мм' } }, {}, 'short loses horn'],
  [{ text: 'Мениск отёчен. Разрыв {horn}.' }, {}, 'would enter the report unconfirmed'],
  [{ remind: [{ if: 'horn=0', t: 'Х' }] }, {}, 'cannot be read'],
  [{ remind: [{ if: 'horn==1', t: 'Х' }] }, {}, 'names no option'],
  [{ conclusion: { base: 'Разрыв {horn}' } }, {}, 'placeholders work only'],
  [{ signs: [{ ...TEAR.signs[0]!, def: 1 }] }, {}, 'def 1 is not an option'],
  [{ conclusion: { base: 'Разрыв в' } }, {}, 'preposition'],
  [{ signs: [{ ...TEAR.signs[0]!, kw: ['рог'] }] }, {}, '"Рог задний" is not understood'],
  [{ section: 'Связки' }, {}, 'section "Связки"'],
  [{ say: ['столлер три'] }, {}, 'write "столлер 3"'],
  [{}, { match: ['колен', 'Менис'] }, 'must be lower case'],
  [{}, { groups: ['Суставы', 'Кости'] }, 'group "Кости"'],
  [
    {},
    {
      pathologies: [
        TEAR,
        { ...TEAR, id: 'other', say: ['большой разрыв'] },
        { ...TEAR, id: 'third', say: ['разрыв большой'] },
      ],
    },
    'opens other',
  ],
  [{}, { pathologies: [{ ...TEAR, say: ['мениск'] }] }, 'of a template opens tear'],
])('the check of %j %j finds: %s', (pathology, changes, problem) => {
  // The changes to the region are spread last, so a row with its own `pathologies` replaces this
  // list.
  const pathologies = [{ ...TEAR, ...pathology }];
  const region = { region: 'knee', name: 'Колено', groups: ['Суставы'], pathologies, ...changes };
  expect(regionProblems(region, baseOf([region]), TEMPLATES)).toEqual(
    problem ? [expect.stringContaining(problem)] : [],
  );
});
