/** What a page or a file gives may be anything; here it gets its form and its limits. */
import { isRecord } from '../../base/isRecord.ts';
import type { ReportParts } from '../../base/records/report.ts';

export const fieldsOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {});
export const listOf = (value: unknown, most: number): unknown[] => (Array.isArray(value) ? value.slice(0, most) : []);
export const cut = (value: unknown, length: number): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value).slice(0, length) : '';

/** Of a section's text. */
export const LONGEST_TEXT = 20_000;

export function cleanParts(parts: unknown): ReportParts {
  const { head, desc, concl, rec } = fieldsOf(parts);
  return {
    head: cut(head, 2000),
    desc: listOf(desc, 200)
      .map(fieldsOf)
      .map(({ t, text }) => ({ t: cut(t, 200), text: cut(text, LONGEST_TEXT) })),
    concl: cut(concl, LONGEST_TEXT),
    rec: cut(rec, LONGEST_TEXT),
  };
}
