/** Maps saved in one request, or one series in several. A series lies in a hidden folder until it is whole. */
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { DerivedSavePart, DerivedSeriesRecord, StartedSeries } from '../../../base/records/derived.ts';
import { uid } from '../../../dicom/main/writing/elements.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import { putFolderInPlace } from '../../../shell/main/files/lastingFiles.ts';
import { fileSafe } from '../../../shell/main/files/safeNames.ts';
import type { AllowedFiles } from '../../../shell/main/program.ts';
import { BAD_REQUEST, readSeriesList } from './request.ts';
import { NO_SOURCES, sliceEncoder, sliceFileName } from './sliceFiles.ts';

export interface SaveRequest {
  owner: ProgramWindow;
  studyUid: string;
  /** Where the study's computed series lie. */
  folder: string;
  /** As the page sent it. */
  list: unknown[];
  /**
   * Here `keep` alone decides whether the series stays open; `end` belongs to batches.
   */
  part: DerivedSavePart;
}

/** Files come with the finished save only. */
export interface Saved {
  files?: string[];
  series?: StartedSeries;
}

interface OpenSeries {
  owner: ProgramWindow;
  studyUid: string;
  uid: string;
  folder: string;
  /** Their names only. */
  files: Set<string>;
}

/**
 * The hidden twin beside the final folder: `/a/quillora-adc-17` is staged in
 * `/a/.quillora-adc-17`.
 */
const stagingOf = (folder: string) => join(dirname(folder), `.${basename(folder)}`);

export function createSeriesWriter(allowed: AllowedFiles): (request: SaveRequest) => Promise<Saved> {
  /** Series that wait for more parts, by their UID. */
  const unfinished = new Map<string, OpenSeries>();
  // Makes the times in folder names unique: two series begun in the same millisecond 1000 get 1000
  // and 1001.
  let lastTime = 0;

  // Makes just the hidden folder; the final one appears when the series is put in place. An empty
  // `dirKind` falls back to `kind`.
  async function begin({ owner, studyUid, folder }: SaveRequest, record: DerivedSeriesRecord): Promise<OpenSeries> {
    lastTime = Math.max(Date.now(), lastTime + 1);
    const own = join(folder, `quillora-${fileSafe((record.dirKind || record.kind).toLowerCase())}-${lastTime}`);
    await mkdir(stagingOf(own), { recursive: true });
    return { owner, studyUid, uid: uid(), folder: own, files: new Set() };
  }

  /** A failed part removes the folder, so a page can't name just any. */
  function resume({ owner, studyUid }: SaveRequest, named: StartedSeries): OpenSeries {
    const series = unfinished.get(named.uid);
    // An unknown UID fails here as well, since undefined is no owner.
    if (series?.owner !== owner || series.studyUid !== studyUid || basename(series.folder) !== named.dir)
      throw new Error(BAD_REQUEST);
    // Taken out while its part is written, so a second part sent meanwhile is refused. It is put
    // back after success; after a failure it stays out, as its folder is gone.
    unfinished.delete(named.uid);
    return series;
  }

  // Slices without an instance are numbered by the files so far: after two files the next is
  // 0003.dcm. One encoder serves the whole record, so slices in a row from one file read its
  // header once.
  async function write(series: OpenSeries, record: DerivedSeriesRecord): Promise<void> {
    const encode = sliceEncoder();
    for (const slice of record.slices) {
      if (!allowed.has(slice.src) || (slice.mask && !allowed.has(slice.mask))) throw new Error(NO_SOURCES);
      if (slice.pixels.length !== slice.rows * slice.cols) throw new Error('Неполный срез карты');
      const instance = slice.instance ?? series.files.size + 1;
      const file = sliceFileName(instance);
      await writeFile(join(stagingOf(series.folder), file), await encode(record, slice, series.uid, instance));
      series.files.add(file);
    }
  }

  return async (request) => {
    // Stands outside the `try`: a request that may not continue a series must not reach the
    // removal below.
    const continued = request.part.series && resume(request, request.part.series);
    const written = continued ? [continued] : [];
    try {
      for (const record of readSeriesList(request.list)) {
        // In a continued series each record adds to that one series; otherwise each begins its
        // own.
        if (!continued) written.push(await begin(request, record));
        await write(written.at(-1)!, record);
      }
      // A continued series may be finished with an empty list, because it has files from before.
      if (!written.length || written.some(({ files }) => !files.size)) throw new Error('Нет серий для записи');
      if (!request.part.keep)
        for (const { folder, files } of written) await putFolderInPlace(stagingOf(folder), folder, [...files]);
    } catch (error) {
      // Both names are removed, since with several series some may already be in place when a
      // later one fails. For a continued series this takes the earlier parts too.
      for (const folder of written.flatMap(({ folder }) => [folder, stagingOf(folder)]))
        await rm(folder, { recursive: true, force: true });
      throw error;
    }
    if (!request.part.keep)
      return { files: written.flatMap(({ folder, files }) => [...files].map((file) => join(folder, file))) };
    // The next part has to name this UID and folder in `part.series`, from the same window and
    // study.
    const first = written[0]!;
    unfinished.set(first.uid, first);
    return { series: { uid: first.uid, dir: basename(first.folder) } };
  };
}
