/** A thread that reads, de-identifies and writes the files of one export, so that the windows go on answering. */
import type { DicomExportOptions } from '../../base/records/exports.ts';
import { serveTasks, tell } from '../../dicom/main/serveTasks.ts';
import type { Tasks } from '../../dicom/main/workerPool.ts';
import { saveStudyZip } from '../../shell/main/output/storedZip.ts';
import { exportDicomFiles, intoFolder, type Report } from './exportFiles.ts';
import { writeMedia } from './media/writeMedia.ts';
import { refuseStopped } from './stopped.ts';

/** Between two files a stopped export ends. */
const telling =
  (stopped: Int32Array): Report =>
  (progress) => {
    refuseStopped(stopped);
    tell(progress);
  };

const tasks = {
  toFolder: (folder: string, list: string[], options: DicomExportOptions, stopped: Int32Array) =>
    intoFolder(folder, (write) => exportDicomFiles(list, options, write, telling(stopped))),
  toZip: (archive: string, list: string[], options: DicomExportOptions, stopped: Int32Array) =>
    saveStudyZip(archive, async (write) => {
      const put = (name: string, parts: Uint8Array[]) => write(name, Buffer.concat(parts));
      const result = await exportDicomFiles(list, options, put, telling(stopped));
      // An empty archive must not take the place of a file that the doctor had.
      if (!result.written && !result.failed) throw new Error('УЗИ, снимки экрана и документы не записываются');
      return result;
    }),
  toMedium: (folder: string, list: string[], options: DicomExportOptions, stopped: Int32Array) =>
    intoFolder(folder, (write) => writeMedia(write, list, options, telling(stopped))),
} satisfies Tasks;
export type ExportTasks = typeof tasks;

serveTasks(tasks);
