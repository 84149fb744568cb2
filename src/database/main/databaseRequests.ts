/** What pages ask of the study database. They never name a path that they were not given. */
import { isAbsolute } from 'node:path';
import type { OpenedStudy, StudyListEntry } from '../../base/records/studies.ts';
import type { MessageBox, ProgramWindow } from '../../platform/types.ts';
import type { Program } from '../../shell/main/program.ts';
import { offerDemoStudies } from './copying/demoStudies.ts';
import { createImportQueue } from './copying/importQueue.ts';
import { createListDelta } from './listDelta.ts';
import { createSeriesReader } from './seriesOfStudy.ts';
import { trashStudy } from './trashStudy.ts';

/**
 * The answer to a malformed `db.open`, in the same shape as a real one, so the page needs no
 * special case.
 */
const NOTHING: OpenedStudy = { files: [], missing: 0, cutOff: false, refused: 0 };

const MOST_RECENT = 8;
/**
 * A study never opened is ranked by when it was added: with `opened` 0 and `added` 500 it comes
 * before one opened at 400.
 */
const lastUse = ({ opened, added }: StudyListEntry) => opened || added;

const isText = (value: unknown): value is string => typeof value === 'string';

/**
 * Registers the handlers once, all on the same `studies` and one import queue. Arguments from
 * pages arrive untyped, so handlers check them and answer with an empty value instead of throwing.
 * Paths handed to a page are first entered in `files`, which `db.noteOpened` later consults.
 * Handlers that change the database announce it with `db.onChanged`, directly or through the code
 * they call.
 */
export function answerDatabaseRequests(program: Program): void {
  const { bridge, files, platform, studies } = program;
  const queueImport = createImportQueue(program);
  const readSeries = createSeriesReader(program);

  bridge.handle('db.list', () => studies.list());
  // `toSorted` works on a copy, so the array from `studies.list` keeps its order.
  bridge.handle('db.recent', async () =>
    (await studies.list()).toSorted((a, b) => lastUse(b) - lastUse(a)).slice(0, MOST_RECENT),
  );
  // All three fields must be text; if one is missing the answer is an empty list, not a looser
  // match.
  bridge.handle('db.ofPatient', (_source, asked) => {
    const { patientId, patientName, birth } = (asked ?? {}) as Record<string, unknown>;
    return isText(patientId) && isText(patientName) && isText(birth)
      ? studies.ofPatient({ patientId, patientName, birth })
      : [];
  });
  bridge.handle('db.news', createListDelta(studies));
  bridge.handle('db.open', async (_source, uid) => {
    if (!isText(uid)) return NOTHING;
    const opened = await studies.open(uid);
    // Has to happen before the reply, as the page may ask for these files as soon as it knows
    // them.
    files.allow(opened.files);
    return opened;
  });
  bridge.handle('db.series', async (_source, uid) => {
    if (!isText(uid)) return [];
    const list = await readSeries(uid);
    for (const series of list) files.allow(series.files);
    return list;
  });
  bridge.handle('db.noteOpened', async (_source, info) => {
    const { studyUid, files: paths } = (info ?? {}) as Record<string, unknown>;
    if (!isText(studyUid) || !Array.isArray(paths)) return null;
    // Paths not entered in `files` are dropped, and the set removes repeats, so its size can be
    // compared with the number of files in the study.
    const opened = new Set(paths.filter((path) => files.has(path)));
    await studies.noteOpened(studyUid, [...opened]);
    // With 30 of 100 files opened the answer is null; with all 100 it is what `studies.open` tells
    // besides the files.
    const { files: all, ...gaps } = await studies.open(studyUid, true);
    bridge.broadcast('db.onChanged');
    // Whoever opens a part of a study knows that there is more.
    return opened.size < all.length ? null : gaps;
  });

  // Text is taken as a study UID, another value that isn't empty as a reference to a medium, and
  // nothing at all leads to the dialogs. Wrapping in an array and flattening turns one root,
  // several or none into a list.
  async function rootsOf(window: ProgramWindow, what: unknown): Promise<string[]> {
    if (isText(what)) return studies.filesOf(what, true);
    if (what) return [program.media.rootOf((what as { media?: unknown }).media) ?? []].flat();
    return chooseRoots(program, window);
  }
  bridge.handle('db.importPaths', async ({ window }, what) => {
    // An empty list from a medium or a cancelled dialog ends with null. For a study UID it still
    // goes through the queue, so the page gets a result with zero counts.
    const roots = await rootsOf(window, what);
    // The files of a study may be gone, and that is told.
    return roots.length || isText(what) ? queueImport(roots) : null;
  });
  bridge.handle('db.stopImport', () => queueImport.stop());
  bridge.handle('db.importDrop', async (_source, paths) => {
    // A relative path would depend on the program's working folder, so only absolute ones are
    // taken.
    const dropped = Array.isArray(paths) ? paths.filter((path) => isText(path) && isAbsolute(path)) : [];
    return dropped.length ? queueImport([...new Set(dropped)]) : null;
  });
  offerDemoStudies(program);
  bridge.handle('db.doubts', () => studies.doubts());
  bridge.handle('db.settleDoubt', async (_source, uid, isCorrected) => {
    if (!isText(uid)) return null;
    // Only a real `true` counts as corrected; a missing or odd value is passed on as false.
    const outcome = await studies.settleDoubt(uid, isCorrected === true);
    bridge.broadcast('db.onChanged');
    return outcome;
  });

  bridge.handle('db.reveal', (_source, uid) => {
    const entry = isText(uid) ? studies.get(uid) : undefined;
    // Entries without a folder are shown by their first file. If neither is there, nothing is
    // revealed and the answer is the same null.
    const path = entry?.folder ?? entry?.files?.[0];
    if (path) platform.revealFile(path);
    return null;
  });
  bridge.handle('db.remove', async ({ window }, uid) => {
    if (!isText(uid)) return { ok: false };
    // `studies.remove` decides when the callback runs and what it is given; the files are handled
    // by `trashStudy`.
    const result = await studies.remove(uid, (...found) => trashStudy(program, ...found));
    // The window that asked shows the list anew by itself.
    if (result.ok) for (const other of program.windows.own()) if (other !== window) bridge.send(other, 'db.onChanged');
    return result;
  });
}

/** No system has one dialog for folders and files, so the doctor first says which. */
async function chooseRoots({ platform, language: { T } }: Program, window: ProgramWindow): Promise<string[]> {
  const title = T('Что скопировать в базу (папки или файлы)');
  const question: MessageBox = {
    kind: 'question',
    message: title,
    buttons: [T('Папку'), T('Файлы или архив'), T('Отмена')],
    defaultButton: 0,
    cancelButton: 2,
  };
  // Where the question can't be shown, the dialog tells why.
  const kind = await platform.dialogs.message(window, question).catch(() => 0);
  // Answer 0 is also what a failed question gives, so the folder dialog opens then. A cancelled
  // dialog and the third button both end in an empty list, which starts no import.
  if (kind === 0) return [(await platform.dialogs.openFolder(window, { title })) ?? []].flat();
  return kind === 1 ? ((await platform.dialogs.openFiles(window, { title })) ?? []) : [];
}
