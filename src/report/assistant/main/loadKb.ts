import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import * as v from 'valibot';
import type { KbRegion, KnowledgeBase } from '../../../base/records/knowledgeBase.ts';
import { regionSchema, slangSchema } from './regionSchema.ts';

export const SLANG_FILE = 'slang.json';

/** Fails with the file's name and the path of the first field that is wrong. */
async function readChecked<T>(folder: string, name: string, schema: v.GenericSchema<T>): Promise<T> {
  const text = await readFile(join(folder, name), 'utf8');
  const result = v.safeParse(v.pipe(v.string(), v.parseJson(), schema), text);
  if (result.success) return result.output;
  const [issue] = result.issues;
  throw new Error(`${name}, ${v.getDotPath(issue) ?? 'whole file'}: ${issue.message}`);
}

export const regionFiles = async (folder: string): Promise<string[]> =>
  (await readdir(folder)).filter((name) => name.endsWith('.json') && name !== SLANG_FILE).sort();

export const readRegion = (folder: string, name: string): Promise<KbRegion> => readChecked(folder, name, regionSchema);

export const readSlang = (folder: string): Promise<KnowledgeBase['slang']> =>
  readChecked(folder, SLANG_FILE, slangSchema);

/** Fails when a region file is unreadable. The slang only helps the model, so the base does without it. */
export async function loadKb(folder: string): Promise<KnowledgeBase> {
  const regions = await Promise.all((await regionFiles(folder)).map((name) => readRegion(folder, name)));
  return {
    regions: Object.fromEntries(regions.map((region) => [region.region, region])),
    slang: await readSlang(folder).catch(() => ({})),
  };
}
