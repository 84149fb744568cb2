/** A thread that reads, de-identifies and writes the files of one export, so that the windows go on answering. */
import type { DicomExportOptions } from '../../base/records/exports.ts';
import { serveTasks, tell } from '../../dicom/main/serveTasks.ts';
import type { Tasks } from '../../dicom/main/workerPool.ts';
import { saveStudyZip } from '../../shell/main/output/storedZip.ts';
import { exportDicomFiles, intoFolder } from './exportFiles.ts';
import { writeMedia } from './media/writeMedia.ts';

const tasks = {
  toFolder: (folder: string, list: string[], options: DicomExportOptions) =>
    intoFolder(folder, (write) => exportDicomFiles(list, options, write, tell)),
  toZip: (archive: string, list: string[], options: DicomExportOptions) =>
    saveStudyZip(archive, async (write) => {
      const result = await exportDicomFiles(list, options, (name, parts) => write(name, Buffer.concat(parts)), tell);
      // An empty archive must not take the place of a file that the doctor had.
      if (!result.written && !result.failed) throw new Error('УЗИ, снимки экрана и документы не записываются');
      return result;
    }),
  toMedium: (folder: string, list: string[], options: DicomExportOptions) =>
    intoFolder(folder, (write) => writeMedia(write, list, options, tell)),
} satisfies Tasks;
export type ExportTasks = typeof tasks;

serveTasks(tasks);
