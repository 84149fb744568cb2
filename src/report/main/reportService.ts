/*
 * Connects the report's parts to one program and returns the few functions that its owner calls
 * later. Requests are answered by handlers registered while the service is created; the Word
 * exporter is imported when an export is asked for, and its work is tracked by the program.
 * Dictation has to exist before the drafts, which are given its recordings.
 */
import type { Program, ReportService } from '../../shell/main/program.ts';
import { answerCloudRequests, cloudClientOf } from '../cloud/main/cloudClient.ts';
import { createDictation } from '../dictation/main/dictation.ts';
import { answerDraftRequests } from '../drafting/main/draftRequests.ts';
import { createReportClipboard } from '../editor/main/clipboard.ts';
import { createPasteKey } from '../editor/main/pasteKey.ts';
import { answerReportFiles } from '../editor/main/reportFiles.ts';
import { answerTemplateRequests } from '../templates/main/templateRequests.ts';

/** The main process's side of the report: files, templates, Word, the paste key, dictation and drafts. */
export function createReportService(program: Program): ReportService {
  const files = answerReportFiles(program);
  answerTemplateRequests(program);
  program.bridge.handle('report.word', async (_source, ...order) => {
    const { exportWord } = await import('../word/main/exportWord.ts');
    return program.work.track(exportWord(program, ...order));
  });
  const pasteKey = createPasteKey(program, createReportClipboard(program));
  answerCloudRequests(program);
  const dictation = createDictation(program);
  const drafts = answerDraftRequests(program, { client: cloudClientOf(program), recordings: dictation.recordings });

  return {
    ...files,
    micAllowed: dictation.micAllowed,
    isDictating: dictation.isDictating,
    start: pasteKey.start,
    // The three calls run in turn and nothing is awaited; if one throws, those behind it are not
    // reached.
    endShift() {
      pasteKey.forget();
      dictation.endShift();
      drafts.endShift();
    },
  };
}
