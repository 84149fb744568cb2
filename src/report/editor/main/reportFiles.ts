import { access, mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { UNKNOWN_UID } from '../../../base/records/images.ts';
import type { ReportFile } from '../../../base/records/report.ts';
import { uidName } from '../../../dicom/file/uids.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import { createQueue, readRecord, setAside, writeWhole } from '../../../shell/main/files/wholeFile.ts';
import type { Program, ReportService } from '../../../shell/main/program.ts';
import { fieldsOf } from '../../main/cleanParts.ts';

/** Characters of JSON. */
const LONGEST = 2_000_000;
/** The doctor has opened the panel again by then, and the disk still fails. */
const GIVEN_UP_MS = 60_000;

/** Studies of different patients share the stand-in for a missing UID. */
const isStudyUid = (uid: unknown): uid is string => typeof uid === 'string' && uid !== '' && uid !== UNKNOWN_UID;

/** The saved reports: one file for each study. */
export function answerReportFiles(program: Program): Pick<ReportService, 'hasReport'> {
  const { bridge, platform } = program;
  const folder = join(platform.paths.userData, 'reports');
  const fileOf = (uid: string) => join(folder, `${uidName(uid)}.json`);
  /** Who saved a study's report last, and when. */
  const latest = new Map<string, { by: ProgramWindow; updated: unknown }>();
  // Reading takes its turn too, so that it sees every save that was sent before it.
  const inTurn = createQueue();

  /** Since when a report can't be read. */
  const unreadable = new Map<string, number>();

  /**
   * Fails while the disk does, and when an unreadable file can't be moved either: a new report would then be saved over
   * it. One that stays unreadable gives way, so that the doctor can write.
   */
  async function load(file: string): Promise<ReportFile | { setAside: true } | null> {
    const stored = await readRecord(file).catch((error) => {
      const since = unreadable.get(file) ?? Date.now();
      unreadable.set(file, since);
      if (Date.now() - since < GIVEN_UP_MS) throw error;
      return null;
    });
    unreadable.delete(file);
    if (stored === undefined) return null;
    if (Array.isArray(stored?.sections)) return stored as unknown as ReportFile;
    await setAside(file);
    return { setAside: true };
  }

  async function write(file: string, text: string | null): Promise<void> {
    if (text === null) return rm(file, { force: true });
    await mkdir(folder, { recursive: true });
    await writeWhole(file, text);
  }

  bridge.handle('report.load', (_source, uid) => (isStudyUid(uid) ? inTurn(() => load(fileOf(uid))) : null));

  bridge.handle('report.save', async ({ window }, uid, report, seen) => {
    const text = report === null || report === undefined ? null : JSON.stringify(report);
    if (!isStudyUid(uid) || (text?.length ?? 0) > LONGEST) return false;
    const job = async () => {
      const last = latest.get(uid);
      if (typeof seen === 'number' && last && last.by !== window && last.updated !== seen) return 'behind';
      await write(fileOf(uid), text);
      latest.set(uid, { by: window, updated: fieldsOf(report).updated });
      return true;
    };
    if ((await program.work.track(inTurn(job))) === 'behind') return 'behind';
    for (const viewer of program.windows.viewers) if (viewer !== window) bridge.send(viewer, 'report.onSaved', uid);
    return true;
  });

  return {
    hasReport: (uid) =>
      inTurn(() => access(fileOf(uid))).then(
        () => true,
        () => false,
      ),
  };
}
