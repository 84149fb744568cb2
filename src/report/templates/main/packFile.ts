/** The file that carries own templates, autotexts and the dictation dictionary to another computer. */
import { readFile, stat } from 'node:fs/promises';
import type { TemplatePack } from '../../../base/records/report.ts';
import { writeWhole } from '../../../shell/main/files/wholeFile.ts';
import { cut, fieldsOf, LONGEST_TEXT, listOf } from '../../main/cleanParts.ts';
import { MOST_OWN_TEMPLATES } from '../limits.ts';
import { cleanTemplates } from './cleanTemplates.ts';

/** Several times what 300 long templates take. */
const MOST_BYTES = 20_000_000;

export function writePack(file: string, pack: unknown): Promise<void> {
  const { templates, autotexts, words } = fieldsOf(pack);
  return writeWhole(file, JSON.stringify({ quilloraReport: 1, templates, autotexts, words }, null, 1));
}

async function readJson(file: string): Promise<unknown> {
  const about = await stat(file);
  if (!about.isFile() || about.size > MOST_BYTES) return null;
  // An editor on Windows may have put a byte order mark in front.
  return JSON.parse((await readFile(file, 'utf8')).replace(/^\uFEFF/, ''));
}

/** Null for a file that is no pack. What the doctor's panel holds without a limit comes back whole. */
export async function readPack(file: string): Promise<(TemplatePack & { skipped: number }) | null> {
  const { quilloraReport, templates, autotexts, words } = fieldsOf(await readJson(file).catch(() => null));
  if (!quilloraReport) return null;
  return {
    templates: cleanTemplates(templates),
    autotexts: listOf(autotexts, Infinity)
      .map(fieldsOf)
      .map(({ p, x }) => ({ p: cut(p, LONGEST_TEXT), x: cut(x, LONGEST_TEXT) }))
      .filter(({ p, x }) => p && x),
    words: cut(words, Infinity),
    skipped: Array.isArray(templates) ? Math.max(0, templates.length - MOST_OWN_TEMPLATES) : 0,
  };
}
