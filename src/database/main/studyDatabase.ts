import { isDeepStrictEqual } from 'node:util';
import { likelySamePatient } from '../../dicom/recognising/samePatient.ts';
import type { Program, StudyDatabase } from '../../shell/main/program.ts';
import { createFolderReader } from './files/folderHeaders.ts';
import { createFolderIndexing } from './index/indexFolders.ts';
import { listStudies } from './index/listStudies.ts';
import { createOpenedStudies } from './index/openedStudies.ts';
import { removeStudy } from './index/removeStudy.ts';
import { createStudyIndex } from './index/studyIndex.ts';
import { openStudyOwners } from './index/studyOwners.ts';

/** The studies that the program knows, and the folders that it keeps for them. */
export function createStudyDatabase(program: Program): StudyDatabase {
  const index = createStudyIndex(program);
  const readFolder = createFolderReader(program);
  const folders = createFolderIndexing(program, index, readFolder);
  const { open, noteOpened } = createOpenedStudies(program, index, readFolder, folders);
  let isSynced = false;
  return {
    get folder() {
      return index.folder;
    },
    init: index.open,
    list: () => listStudies(index, program.studyFiles),
    ofPatient: (person) => listStudies(index, program.studyFiles, (entry) => likelySamePatient(person, entry)),
    get: index.get,
    apart: openStudyOwners(program, index.get),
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
        isSynced = true;
      }
    },
    findReturned: folders.findReturned,
    get isSynced() {
      return isSynced;
    },
    derivedFolder: folders.derivedFolder,
    addDerived: folders.addDerived,
    setTransfer: index.setTransfer,
    setIncomplete(studyUid, incomplete) {
      if (Boolean(index.get(studyUid)?.partialFiles) !== incomplete)
        index.change(studyUid, { partialFiles: incomplete });
    },
    noteRefused(studyUid, count) {
      const before = index.get(studyUid)?.refused ?? 0;
      if (count > before) index.change(studyUid, { refused: count });
    },
    async setSummary(studyUid, summary) {
      await index.read;
      const entry = index.get(studyUid);
      if (!entry || isDeepStrictEqual(entry.summary, summary)) return;
      index.change(studyUid, { summary });
      program.bridge.broadcast('db.onChanged');
    },
  };
}
