import { join } from 'node:path';
import { openProgramRig } from './programRig.ts';
import { addStudyThreads } from './studyThreads.ts';

/** The program with its study database open. Another rig on the same `root` is the next start of the program. */
export async function openDatabaseRig(root?: string) {
  const rig = openProgramRig({ root });
  addStudyThreads(rig.root);
  const { program, platform } = rig;
  const base = join(rig.root, 'База');
  const receiver = await program.receiver.settings();
  const inbox = receiver.folder;
  await program.studies.init(platform.paths.userData, base);
  await program.receiver.start(receiver);
  const sync = () =>
    program.studies.syncFolders([
      { root: base, source: 'import' },
      { root: inbox, source: 'received' },
    ]);
  return { ...rig, base, inbox, sync, indexFile: join(platform.paths.userData, 'database.json') };
}
