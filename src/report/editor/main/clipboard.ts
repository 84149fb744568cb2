import type { ReportParts } from '../../../base/records/report.ts';
import { createQueue } from '../../../shell/main/files/wholeFile.ts';
import type { Program } from '../../../shell/main/program.ts';
import { cleanParts } from '../../main/cleanParts.ts';
import { xmlText } from '../../main/xmlText.ts';
import { type PlainParagraph, paragraphText, plainParas } from '../../plainReport.ts';

const htmlText = (text: string) => xmlText(text).replace(/\r?\n/g, '<br>');

function paragraphHtml({ title, text, bold }: PlainParagraph): string {
  if (bold) return `<p><b>${htmlText(text)}</b></p>`;
  return `<p>${title ? `<b>${htmlText(title)}:</b> ` : ''}${htmlText(text)}</p>`;
}

/** Systems differ in the line ends and spaces that they give back. */
const plain = (text: string) => text.replace(/\s+/g, ' ').trim();

/** Reports on the clipboard. None stays there once the doctor has asked for another one. */
export function createReportClipboard({ bridge, platform: { clipboard } }: Program) {
  let copied = '';
  /** Taking a report away looks at the clipboard first, and must not take the next one. */
  const inTurn = createQueue();

  /** As plain text and, for programs that take it, with bold headings. */
  const copy = (paragraphs: PlainParagraph[]) =>
    inTurn(async () => {
      const text = paragraphs.map(paragraphText).join('\n');
      await clipboard.writeText(text, paragraphs.map(paragraphHtml).join(''));
      copied = plain(text);
    });

  const copyReport = (parts: ReportParts) => copy(plainParas(parts));
  /** What the doctor has copied elsewhere since stays. */
  const takeAway = () =>
    inTurn(async () => {
      if (copied && plain(await clipboard.readText()) === copied) await clipboard.writeText('');
      copied = '';
    });

  bridge.handle('report.copy', async (_source, parts) => {
    await (parts === null ? takeAway() : copyReport(cleanParts(parts)));
    return true;
  });
  return { copyReport, copyConclusion: ({ concl }: ReportParts) => copy([{ text: concl }]), takeAway };
}

export type ReportClipboard = ReturnType<typeof createReportClipboard>;
