/*
 * Builds one study index and one folder reader, hands both to the modules that need them, and
 * joins the results into a single object. The index comes first because the other parts take it,
 * or its lookup, as an argument. Many members are passed on as they are; those written out here
 * look up an entry, compare, and change the index only when the value differs. The one piece of
 * state kept here is whether a folder sync has ended.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { uidName } from '../../dicom/file/uids.ts';
import { likelySamePatient } from '../../dicom/recognising/samePatient.ts';
import type { Program, StudyDatabase } from '../../shell/main/program.ts';
import { createFolderReader } from './files/folderHeaders.ts';
import { foldersOf, markOf } from './index/entries.ts';
import { createFolderIndexing } from './index/indexFolders.ts';
import { listStudies } from './index/listStudies.ts';
import { createOpenedStudies } from './index/openedStudies.ts';
import { removeStudy } from './index/removeStudy.ts';
import { createStudyIndex } from './index/studyIndex.ts';
import { openStudyOwners } from './index/studyOwners.ts';
import { createPatientDoubts } from './patientDoubts.ts';

/** The studies that the program knows, and the folders that it keeps for them. */
export function createStudyDatabase(program: Program): StudyDatabase {
  const index = createStudyIndex(program);
  const readFolder = createFolderReader(program);
  const folders = createFolderIndexing(program, index, readFolder);
  const { open, noteOpened } = createOpenedStudies(program, index, readFolder, folders);
  const owners = openStudyOwners(program, index.get);
  let isSynced = false;
  return {
    get folder() {
      return index.folder;
    },
    init: index.open,
    list: () => listStudies(index, program.studyFiles),
    ofPatient: (person) => listStudies(index, program.studyFiles, (entry) => likelySamePatient(person, entry)),
    get: index.get,
    apart: owners.apart,
    correctOwner: owners.correct,
    // The marks in the entry are tried first, so the disk is touched only when they lack the
    // image. An unknown study gives false.
    holds(studyUid, image) {
      const entry = index.get(studyUid);
      const path = join(uidName(image.seriesUid), `${uidName(image.sopUid)}.dcm`);
      return Boolean(
        entry?.fileImages?.includes(markOf(image)) ||
          (entry && foldersOf(entry).some((folder) => existsSync(join(folder, path)))),
      );
    },
    // Paths are compared as plain strings. With folders A and B, asking about A gives true; with A
    // alone, false.
    isScattered(studyUid, folder) {
      const entry = index.get(studyUid);
      return entry !== undefined && foldersOf(entry).some((one) => one !== folder);
    },
    ...createPatientDoubts(program, index, readFolder, folders, owners),
    open,
    filesOf: async (studyUid, quiet) => (await open(studyUid, quiet)).files,
    noteOpened,
    remove: (studyUid, trash) => removeStudy(index, studyUid, trash),
    indexFolder: folders.indexFolder,
    takeFolder: folders.takeFolder,
    save: index.save,
    async syncFolders(roots, tell) {
      try {
        return await folders.syncFolders(roots, tell);
      } finally {
        // Set even when the sync throws, so true means that a pass has ended, not that it
        // succeeded. It never goes back to false.
        isSynced = true;
      }
    },
    findReturned: folders.findReturned,
    // A getter, since a plain property would stay at the initial false.
    get isSynced() {
      return isSynced;
    },
    get hasOwn() {
      return index.all().some(({ folder }) => folder !== null);
    },
    derivedFolder: folders.derivedFolder,
    addDerived: folders.addDerived,
    setTransfer: index.setTransfer,
    // A flag that was never set counts as false, so clearing it again writes nothing.
    setIncomplete(studyUid, incomplete) {
      if (Boolean(index.get(studyUid)?.partialFiles) !== incomplete)
        index.change(studyUid, { partialFiles: incomplete });
    },
    // The count is a total that only grows: after 3, a 2 is ignored and a 5 replaces it.
    noteRefused(studyUid, count) {
      const before = index.get(studyUid)?.refused ?? 0;
      if (count > before) index.change(studyUid, { refused: count });
    },
    // Compared by content, so an equal summary in a new object causes neither a write nor a
    // broadcast.
    async setSummary(studyUid, summary) {
      await index.read;
      const entry = index.get(studyUid);
      if (!entry || isDeepStrictEqual(entry.summary, summary)) return;
      index.change(studyUid, { summary });
      program.bridge.broadcast('db.onChanged');
    },
  };
}
