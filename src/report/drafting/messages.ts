// no-i18n-file: parts of the requests to the model
/** What the requests to the model and the readers of its answers share. */
import { isRecord } from '../../base/isRecord.ts';
import type { ChatMessage } from '../../base/records/drafts.ts';
import type { DraftSection, SectionHeading } from '../../base/records/report.ts';
import { low } from '../../base/wordEdges.ts';
import terms from './terms.json';

/** What the model is told about one dictation. */
export interface DraftSubject {
  tplName: string;
  /** «КТ» or «МРТ». */
  modality: string;
  /** The template's group and name, which choose the dictionary. */
  group: string;
  sections: DraftSection[];
  said: string;
  /** The other transcripts of the same sound. */
  alt?: string;
}

export type Messages = [system: ChatMessage, user: ChatMessage];

export const chat = (system: string, user: string): Messages => [
  { role: 'system', content: system },
  { role: 'user', content: user },
];

/** Joins the blocks that are present with blank lines. */
export const blocks = (...list: (string | undefined)[]): string => list.filter(Boolean).join('\n\n');

export const alternatesBlock = (alt?: string): string | undefined => alt && `ВТОРОЕ РАСПОЗНАВАНИЕ:\n${alt}`;

export const titleWithKind = ({ t, k }: SectionHeading): string =>
  t + (k === 'concl' ? ' (заключение)' : k === 'rec' ? ' (рекомендации)' : '');

/** The dictionary line for a template: the terms of each region that its group and name mention, then the common ones. */
export const termsFor = (group: string): string =>
  Object.entries(terms)
    .filter(([key]) => key && low(group).includes(low(key)))
    .map(([, list]) => list)
    .concat(terms[''])
    .join(', ');

/** Null when the text is not one JSON object: a model may answer anything. */
export function parseObject(
  text: string,
  read?: (key: string, value: unknown) => unknown,
): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text, read);
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}

/** Reports are plain text, whatever marks of Markdown or HTML a model adds. «4*5 мм» is a size. */
const withoutMarkup = (text: string): string =>
  text
    .replace(/<\/?[a-z][^<>\n]{0,80}>/gi, '')
    .replace(/^[ \t]*(?:#{1,6}|[*•–-]|\d{1,2}[.)])[ \t]+(?=[\p{L}*_`])/gmu, '')
    .replace(/`+|(?<!\d)\*+|\*+(?!\d)|(?<![\p{L}\d])_+(?=[\p{L}\d])|(?<=[\p{L}\d.])_+(?![\p{L}\d])/gu, '');

/** The object in an answer, whatever prose or code fence stands around it. */
export const objectInAnswer = (answer: string): Record<string, unknown> | null =>
  parseObject(answer.slice(answer.indexOf('{'), answer.lastIndexOf('}') + 1), (_key, value) =>
    typeof value === 'string' ? withoutMarkup(value) : value,
  );

/** The entries of what should be a list. */
export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
