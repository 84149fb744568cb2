/*
 * Builds the one object through which the parts of the main side reach each other. Factories
 * receive it while it is still being filled, and what they return becomes its next field. The
 * request handlers are registered after the last field is set. Everything runs synchronously, and
 * the caller gets the finished object to start it.
 */
import { answerHeartRequests } from '../analysis/cardiac/main/heartEngine.ts';
import { createBridge } from '../bridge/main/createBridge.ts';
import { answerDatabaseRequests } from '../database/main/databaseRequests.ts';
import { openStudyFiles } from '../database/main/files/studyFiles.ts';
import { createStudyDatabase } from '../database/main/studyDatabase.ts';
import { answerDicomRequests } from '../dicom/main/dicomRequests.ts';
import { answerExportRequests } from '../export/main/exportRequests.ts';
import type { Platform } from '../platform/types.ts';
import { createReportService } from '../report/main/reportService.ts';
import { createReceiver } from '../services/main/laterReceiver.ts';
import { createServices } from '../services/main/services.ts';
import { createAllowedFiles } from '../shell/main/files/allowedFiles.ts';
import { createHelp } from '../shell/main/help/help.ts';
import { createIntake } from '../shell/main/intake/intake.ts';
import { createLanguage } from '../shell/main/language.ts';
import { createRunningWork } from '../shell/main/lifecycle/runningWork.ts';
import { createStartGate } from '../shell/main/lifecycle/startGate.ts';
import { createSupportLog } from '../shell/main/log/supportLog.ts';
import { createMedia } from '../shell/main/media/media.ts';
import { registerOutput } from '../shell/main/output/output.ts';
import type { Program } from '../shell/main/program.ts';
import { createMonitorPairs } from '../shell/main/windows/monitorPairs.ts';
import { createViewerOpening } from '../shell/main/windows/viewerOpening.ts';
import { createWindows } from '../shell/main/windows/windows.ts';
import { createNotes } from '../viewer/notes/main/notes.ts';

/** Puts the program together on a desktop; nothing runs yet. */
export function createProgram(platform: Platform): Program {
  // The cast hides that only `platform` and `state` exist yet: reading any other field before its
  // assignment below gives undefined, and the type checker won't object.
  const program = { platform, state: { locked: true, quitting: false } } as {
    /**
     * Lifts readonly for the assignments below; the return type `Program` brings it back for
     * callers.
     */
    -readonly [K in keyof Program]: Program[K];
  };
  program.log = createSupportLog();
  program.work = createRunningWork();
  // From here on factories get this same object, not a copy. What one reads while it is being
  // created must be assigned above it; what it reads later may be assigned below.
  program.bridge = createBridge(program);
  program.files = createAllowedFiles(program);
  program.language = createLanguage(program);
  program.services = createServices(program);
  program.studyFiles = openStudyFiles(platform.paths.resources);
  program.studies = createStudyDatabase(program);
  program.notes = createNotes(program);
  program.receiver = createReceiver(program);
  program.report = createReportService(program);
  program.intake = createIntake(program);
  program.media = createMedia(program);
  program.windows = createWindows(program);
  program.viewerOpening = createViewerOpening(program);
  program.monitors = createMonitorPairs(program);
  program.help = createHelp(program);
  program.gate = createStartGate(program);
  // These calls give back nothing to keep, and at this point every field assigned here can be
  // used.
  registerOutput(program);
  answerDicomRequests(program);
  answerExportRequests(program);
  answerDatabaseRequests(program);
  answerHeartRequests(program);
  return program;
}
