/** Subtractions come in many parts. They are staged in a hidden folder, which takes its name once all are there. */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { DerivedSeriesRecord } from '../../../base/records/derived.ts';
import { uid } from '../../../dicom/main/writing/elements.ts';
import { putFolderInPlace } from '../../../shell/main/files/lastingFiles.ts';
import type { Program } from '../../../shell/main/program.ts';
import { BAD_REQUEST, readSeriesList } from './request.ts';
import type { Saved, SaveRequest } from './saveSeries.ts';
import { NO_SOURCES, sliceEncoder, sliceFileName } from './sliceFiles.ts';

/**
 * The id becomes part of a folder name, so nothing but hex digits and hyphens may pass.
 */
const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

/** One series of a batch. */
interface Group extends Pick<DerivedSeriesRecord, 'desc' | 'number' | 'phases'> {
  uid: string;
  /**
   * Slices written so far over all phases and parts; the next instance must be one more.
   */
  count: number;
  /**
   * 0 until the first phase has come.
   */
  lastPhase: number;
}

interface Batch {
  key: string;
  studyUid: string;
  folder: string;
  /**
   * Set while a part is written. It refuses a second part and leaves the clean-up of a closed
   * window to the running one.
   */
  busy: boolean;
  /** Its window is gone. */
  closed: boolean;
  staging?: string;
  groups: Map<string, Group>;
  /** Below the staging folder. */
  files: string[];
  stopWatching(): void;
}

export function createBatchWriter({ files, log }: Program): (request: SaveRequest, id: string) => Promise<Saved> {
  const batches = new Map<string, Batch>();

  function open(key: string, { owner, studyUid, folder }: SaveRequest): Batch {
    // With a part running, the folder can't be removed under it: the mark makes the part fail, and
    // its failure discards the batch. Otherwise the batch goes at once.
    const stopWatching = owner.on('closed', () => {
      batch.closed = true;
      if (!batch.busy) discard(batch).catch((error) => log.record('derived', String(error)));
    });
    // A window that is already destroyed sends no more `closed`, so its state is read here.
    const closed = owner.destroyed;
    const batch: Batch = { key, studyUid, folder, busy: false, closed, groups: new Map(), files: [], stopWatching };
    batches.set(key, batch);
    return batch;
  }

  // Ends the batch but leaves its files; `discard` removes them too.
  function forget(batch: Batch): void {
    batches.delete(batch.key);
    batch.stopWatching();
  }

  async function discard(batch: Batch): Promise<void> {
    forget(batch);
    if (batch.staging) await rm(batch.staging, { recursive: true, force: true });
  }

  async function writePart(batch: Batch, list: DerivedSeriesRecord[]): Promise<void> {
    if (!list.length) throw new Error('Нет серий для записи');
    await mkdir(batch.folder, { recursive: true });
    // The first part makes the folder, and later parts go on in it.
    batch.staging ??= await mkdtemp(join(batch.folder, '.subtract-'));
    // The study UID makes the encoder refuse a mask of another study.
    const encode = sliceEncoder(batch.studyUid);
    for (const series of list) {
      const group = groupOf(batch, series);
      await mkdir(join(batch.staging, String(series.group)), { recursive: true });
      for (const slice of series.slices) {
        // Tested before each slice, because the window can close during the writes in between.
        if (batch.closed || !files.has(slice.src) || !files.has(slice.mask)) throw new Error(NO_SOURCES);
        // Slices must come without a gap or repeat: after one slice, instance 3 is refused, as 2
        // is due.
        if (slice.instance !== group.count + 1 || slice.pixels.length !== slice.rows * slice.cols)
          throw new Error('Неполный срез субтракции');
        const file = join(String(series.group), sliceFileName(slice.instance));
        const bytes = await encode(series, slice, group.uid, slice.instance);
        // `wx` fails when the file exists instead of writing over it.
        await writeFile(join(batch.staging, file), bytes, { flag: 'wx' });
        batch.files.push(file);
        group.count++;
      }
    }
    // Catches a window that closed during the last write, so that `finish` is not reached.
    if (batch.closed) throw new Error('Окно субтракции закрыто');
  }

  async function finish(batch: Batch, id: string): Promise<Saved> {
    // With `phases` 3 and `lastPhase` 2 the batch is incomplete; a group without phases passes.
    if ([...batch.groups.values()].some(({ phases, lastPhase }) => phases && lastPhase !== phases))
      throw new Error('Записаны не все фазы субтракции');
    const visible = join(batch.folder, `quillora-subtract-${id}`);
    // `staging` is set, since `writePart` has run before. The batch is forgotten after the move
    // has succeeded; until then a failure can still discard it.
    await putFolderInPlace(batch.staging!, visible, batch.files);
    forget(batch);
    return { files: batch.files.map((file) => join(visible, file)) };
  }

  return async (request, id) => {
    if (!UUID.test(id)) throw new Error(BAD_REQUEST);
    // The window's id is part of the key, so another window can't continue or abort this batch.
    const key = `${request.owner.id}|${id}`;
    const known = batches.get(key);
    // Parts have to be sent one after another, and an abort is refused too while one runs. Nothing
    // is awaited between this test and the setting of `busy`, so two requests can't both pass.
    if (known && (known.busy || known.folder !== request.folder || known.studyUid !== request.studyUid))
      throw new Error('Запись уже выполняется');
    if (request.part.abort) {
      if (known) await discard(known);
      return {};
    }
    const batch = known ?? open(key, request);
    batch.busy = true;
    try {
      await writePart(batch, readSeriesList(request.list));
      return request.part.end ? await finish(batch, id) : {};
    } catch (error) {
      // One failed part costs the whole batch, with all parts before it; the page has to begin
      // again.
      await discard(batch);
      throw error;
    } finally {
      batch.busy = false;
    }
  };
}

/** Finds or begins the series' group and moves it on to the series' phase. */
function groupOf({ groups }: Batch, series: DerivedSeriesRecord): Group {
  const { desc, number, phase = Number.NaN, phases } = series;
  const name = String(series.group);
  // The group names a folder, so it must be one to six digits. A missing group becomes the text
  // `undefined` and fails.
  if (!/^\d{1,6}$/.test(name) || !series.slices.length) throw new Error('Неверная группа субтракции');
  // A missing phase is NaN here, which fails each comparison.
  const isPhase = phases !== undefined && Number.isInteger(phases) && phases >= 2 && phase >= 1 && phase <= phases;
  // Phase and number of phases go together: one without the other is refused, and so is phase 4 of
  // 3. With neither, the group has no phases.
  if ((series.phase ?? phases) !== undefined && !(isPhase && Number.isInteger(phase)))
    throw new Error('Неверный номер фазы субтракции');
  // A new group takes its values from this series, so the comparison below matters from its second
  // part on.
  const group = groups.get(name) ?? { uid: uid(), count: 0, desc, number, phases, lastPhase: 0 };
  groups.set(name, group);
  if (group.desc !== desc || group.number !== number || group.phases !== phases)
    throw new Error('Изменились параметры серии');
  if (phases === undefined) return group;
  // A phase may go on or move by one: 1, 2, 2, 3 passes, 1 then 3 doesn't. As `lastPhase` begins
  // at 0, the first phase must be 1.
  if (phase !== group.lastPhase && phase !== group.lastPhase + 1) throw new Error('Нарушен порядок фаз субтракции');
  group.lastPhase = phase;
  return group;
}
