import type { Program, StudyDatabase } from '../../shell/main/program.ts';

/** The place of the study index until it is built: it knows its folder and holds no studies. */
export function createStudyDatabase(_program: Program): StudyDatabase {
  let folder = '';
  return {
    get folder() {
      return folder;
    },
    async init(_userData, storage) {
      folder = storage;
    },
    syncFolders: async () => 0,
    get: () => undefined,
    setSummary() {},
  };
}
