/*
 * Asks for the knowledge base through the program's api, over region files written into the rig's
 * resources folder. One program serves both requests, so the second succeeds only if the failed
 * load was not kept.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openProgramRig } from '../../../../test/programRig.ts';
import { regionOf } from '../lookups.ts';

test('a broken region file fails the request, and the next request reads the folder again', async () => {
  const { api, platform } = openProgramRig();
  const folder = join(platform.paths.resources, 'report/ai');
  mkdirSync(folder, { recursive: true });
  const write = (name: string, fields: object) =>
    writeFileSync(join(folder, name), JSON.stringify({ name, groups: ['Суставы'], pathologies: [], ...fields }));
  write('any.json', { region: 'any' });
  // The misspelt field must be an error that names the file and the field.
  write('hip.json', { region: 'hip', matches: ['тазобедренн'] });
  writeFileSync(join(folder, 'slang.json'), '{');
  await expect(api.report.aiKb()).rejects.toThrow('hip.json, matches');

  write('hip.json', { region: 'hip', match: ['бедренн'] });
  const kb = await api.report.aiKb();
  expect(kb?.slang).toEqual({});
  // The title has ё where the stem has е, and the two must still match.
  expect(regionOf(kb, 'Суставы', 'Тазобёдренные суставы')?.region).toBe('hip');
  expect(regionOf(kb, 'Суставы', 'Плечо')?.region).toBe('any');
  expect(regionOf(kb, 'Сосуды', 'Бедренная артерия')).toBeNull();
});
