import type { Program, ReportService } from '../../shell/main/program.ts';
import { answerCopy } from '../editor/main/clipboard.ts';
import { createPasteKey } from '../editor/main/pasteKey.ts';
import { answerReportFiles } from '../editor/main/reportFiles.ts';
import { answerTemplateRequests } from '../templates/main/templateRequests.ts';

/** The main process's side of the report: its files, templates, Word documents, the clipboard and the paste key. */
export function createReportService(program: Program): ReportService {
  answerReportFiles(program);
  answerTemplateRequests(program);
  answerCopy(program);
  program.bridge.handle('report.word', async (_source, ...order) => {
    const { exportWord } = await import('../word/main/exportWord.ts');
    return program.work.track(exportWord(program, ...order));
  });
  const pasteKey = createPasteKey(program);

  return {
    micAllowed: () => false,
    isDictating: () => false,
    start: pasteKey.start,
    endShift: pasteKey.forget,
  };
}
