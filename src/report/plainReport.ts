/** The finished report as paragraphs, alike for the clipboard, the notes and a Word document. */
// no-i18n-file
import type { ReportParts } from '../base/records/report.ts';

/** Titles with a meaning of their own. They are the report's content, and so Russian in every language. */
export const TITLES = {
  method: 'Методика',
  description: 'Описание',
  concl: 'Заключение',
  rec: 'Рекомендации',
  added: 'Новый раздел',
} as const;

export interface PlainParagraph {
  /** Stands before the text, with a colon. */
  title?: string;
  text: string;
  bold?: true;
}

export function plainParas({ head, desc, concl, rec }: ReportParts): PlainParagraph[] {
  const closing = (title: string, text: string): PlainParagraph[] =>
    text ? [{ text: title, bold: true }, { text }] : [];
  return [
    ...(head ? [{ text: head, bold: true as const }] : []),
    ...desc.map(({ t, text }) => ({ title: t, text })),
    ...closing(TITLES.concl, concl),
    ...closing(TITLES.rec, rec),
  ];
}

export const paragraphText = ({ title, text }: PlainParagraph): string => (title ? `${title}: ${text}` : text);

export const plainText = (parts: ReportParts): string =>
  plainParas(parts).map(paragraphText).filter(Boolean).join('\n');
