import type { ReportParts } from '../../../base/records/report.ts';
import type { Clipboard } from '../../../platform/types.ts';
import type { Program } from '../../../shell/main/program.ts';
import { cleanParts } from '../../main/cleanParts.ts';
import { xmlText } from '../../main/xmlText.ts';
import { type PlainParagraph, paragraphText, plainParas } from '../../plainReport.ts';

const htmlText = (text: string) => xmlText(text).replace(/\r?\n/g, '<br>');

function paragraphHtml({ title, text, bold }: PlainParagraph): string {
  if (bold) return `<p><b>${htmlText(text)}</b></p>`;
  return `<p>${title ? `<b>${htmlText(title)}:</b> ` : ''}${htmlText(text)}</p>`;
}

/** As plain text and, for programs that take it, with bold headings. */
const copy = (clipboard: Clipboard, paragraphs: PlainParagraph[]) =>
  clipboard.writeText(paragraphs.map(paragraphText).join('\n'), paragraphs.map(paragraphHtml).join(''));

export const copyReport = (clipboard: Clipboard, parts: ReportParts) => copy(clipboard, plainParas(parts));
export const copyConclusion = (clipboard: Clipboard, { concl }: ReportParts) => copy(clipboard, [{ text: concl }]);

export function answerCopy({ bridge, platform }: Program): void {
  bridge.handle('report.copy', async (_source, parts) => {
    await copyReport(platform.clipboard, cleanParts(parts));
    return true;
  });
}
