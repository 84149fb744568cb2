/** Goes through the files of an export. Runs in the thread of `export.worker.ts`, which may wait for the disc. */
import { closeSync, fstatSync, mkdirSync, openSync, readSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { DataSet } from 'dicom-parser';
import { memoizeByText } from '../../base/memoizeByText.ts';
import type {
  DicomExportOptions,
  DicomExportResult,
  ExportedStudy,
  ExportProgress,
} from '../../base/records/exports.ts';
import { openDataSet } from '../../dicom/file/dataSet.ts';
import { integer } from '../../dicom/file/fields.ts';
import { anonymize, ScreenRefusal, session } from '../../dicom/main/anonymize/anonymize.ts';
import { failureText } from '../../shell/main/files/failureText.ts';
import { flushedGroup } from '../../shell/main/files/lastingFiles.ts';

const FILES_PER_NOTICE = 10;
const MOST_REASONS = 3;
const LONGEST_REASON = 80;

export type Report = (progress: ExportProgress) => void;
/** `name` has "/" after each folder. The parts are good only until it is done. */
export type WriteFile = (name: string, parts: Uint8Array[]) => void | Promise<void>;

/** The folder takes no more files: its disk is full, or gone. */
class TargetFailure extends Error {}

/** Counts what became of each file; one that can't be read or de-identified stops no other. */
export async function eachFile(
  list: string[],
  report: Report,
  work: (path: string) => Promise<void>,
): Promise<DicomExportResult> {
  const counts = { written: 0, failed: 0, screens: 0 };
  const reasons = new Set<string>();
  const lost: string[] = [];
  for (const [i, path] of list.entries()) {
    try {
      await work(path);
      counts.written++;
    } catch (error) {
      if (error instanceof TargetFailure) throw error.cause;
      if (error instanceof ScreenRefusal) counts.screens++;
      else {
        counts.failed++;
        lost.push(path);
        reasons.add(failureText(error).slice(0, LONGEST_REASON));
      }
    }
    if (i % FILES_PER_NOTICE === 0 || i === list.length - 1) report({ done: i + 1, total: list.length });
  }
  return { ...counts, reasons: [...reasons].slice(0, MOST_REASONS), lost };
}

/** Fails for a file that is cut short too: passed on, it would look like a whole study. */
export async function readHeader(bytes: Uint8Array): Promise<DataSet> {
  try {
    return await openDataSet(bytes);
  } catch (error) {
    // The reader throws plain texts as well.
    throw new Error(`файл не разобран: ${error instanceof Error ? error.message : error}`);
  }
}

type Convert = (bytes: Uint8Array, path: string) => Uint8Array[];

/** The studies of an export of several, by their files. */
export const byFile = ({ studies = [] }: DicomExportOptions): Map<string, ExportedStudy> =>
  new Map(studies.flatMap((study) => study.files.map((file) => [file, study])));

/** What makes the bytes that are written, for all files of one export. */
export function converter({ anonymize: wanted, ...options }: DicomExportOptions): Convert {
  const studies = byFile({ anonymize: wanted, ...options });
  // Two people's files may bear the same UIDs.
  const mapperOf = memoizeByText(() => session());
  return (bytes, path) => {
    const id = studies.get(path)?.id ?? options.id;
    return wanted ? anonymize(bytes, { ...options, id }, mapperOf(id)) : [bytes];
  };
}

function withFile<T>(file: string, flags: string, work: (descriptor: number) => T): T {
  const descriptor = openSync(file, flags);
  try {
    return work(descriptor);
  } finally {
    closeSync(descriptor);
  }
}

/** Each file is read over the one before: fresh memory would cost as much as the reading itself. */
export function fileReader(): (file: string) => Buffer {
  let memory = Buffer.alloc(0);
  return (file) =>
    withFile(file, 'r', (descriptor) => {
      const { size } = fstatSync(descriptor);
      if (size > memory.length) memory = Buffer.allocUnsafeSlow(size);
      for (let at = 0; at < size; ) {
        const count = readSync(descriptor, memory, at, size - at, at);
        if (!count) return memory.subarray(0, at);
        at += count;
      }
      return memory.subarray(0, size);
    });
}

/** Writes files below a folder. The stick may be pulled out as soon as `work` has settled. */
export async function intoFolder<R>(folder: string, work: (write: WriteFile) => Promise<R>): Promise<R> {
  const made = new Set<string>();
  const flushed = flushedGroup(folder);
  const result = await work(async (name, parts) => {
    const file = join(folder, name);
    try {
      if (!made.has(dirname(file))) mkdirSync(dirname(file), { recursive: true });
      made.add(dirname(file));
      withFile(file, 'w', (descriptor) => {
        for (const part of parts) writeFileSync(descriptor, part);
      });
      await flushed.add(file);
    } catch (cause) {
      throw new TargetFailure('The folder takes no more', { cause });
    }
  });
  await flushed.end();
  return result;
}

const fourDigits = (number: number) => String(number).padStart(4, '0');

export function exportDicomFiles(
  list: string[],
  options: DicomExportOptions,
  write: WriteFile,
  report: Report,
): Promise<DicomExportResult> {
  const convert = converter(options);
  const read = fileReader();
  const studies = byFile(options);
  const counts = new Map<string, number>();
  return eachFile(list, report, async (path) => {
    const bytes = read(path);
    const number = `S${fourDigits(integer(await readHeader(bytes), 'x00200011') ?? 0)}`;
    const study = studies.get(path);
    const series = study ? `${study.folder}/${number}` : number;
    const count = (counts.get(series) ?? 0) + 1;
    counts.set(series, count);
    await write(`${series}/IM${fourDigits(count)}.dcm`, convert(bytes, path));
  });
}
