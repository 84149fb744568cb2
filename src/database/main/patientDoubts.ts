/** Studies that came again with a patient who may be the same, corrected, or somebody else. */
import type { FolderSource, PatientDoubt, StudyIndexEntry } from '../../base/records/studies.ts';
import type { Program, StudyDatabase } from '../../shell/main/program.ts';
import { filesIn, type ReadFolder } from './files/folderHeaders.ts';
import { foldersOf } from './index/entries.ts';
import type { FolderIndexing } from './index/indexFolders.ts';
import type { StudyIndex } from './index/studyIndex.ts';
import type { StudyOwners } from './index/studyOwners.ts';
import { tellRenewed } from './tellRenewed.ts';

/**
 * `doubts` settles by itself what the pictures can decide and hands on the rest; `settleDoubt`
 * carries out the doctor's answer.
 */
export function createPatientDoubts(
  program: Program,
  index: StudyIndex,
  readFolder: ReadFolder,
  folders: FolderIndexing,
  owners: StudyOwners,
): Pick<StudyDatabase, 'doubts' | 'settleDoubt'> {
  const imagesOf = async (study: StudyIndexEntry | undefined) =>
    (await Promise.all((study ? foldersOf(study) : []).map((folder) => readFolder(folder)))).flatMap(
      ({ headers }) => headers,
    );

  /** Discs with made-up UIDs hold other pictures under the same names. */
  async function isSurelyOther(came: StudyIndexEntry, ownUid: string): Promise<boolean> {
    // An `ownUid` that the index doesn't know gives an empty map, hence no common image and no
    // verdict.
    const known = new Map((await imagesOf(index.get(ownUid))).map((image) => [image.sopUid, image]));
    const common = (await imagesOf(came)).filter(({ sopUid, isPicture }) => isPicture && known.has(sopUid));
    // One comparison stands for the study: of five common images the third is taken, of none
    // `undefined`, which leaves the question to the doctor.
    const image = common[Math.floor(common.length / 2)];
    return (
      image !== undefined && !(await program.studyFiles.holdSamePicture(image.file, known.get(image.sopUid)!.file))
    );
  }

  /** The doctor's work would be lost with the study's UID. */
  async function isWorkedOn({ studyUid, summary }: StudyIndexEntry): Promise<boolean> {
    return Boolean(summary?.note || summary?.keys || summary?.measures) || program.report.hasReport(studyUid);
  }

  /** Work that a viewer hasn't saved yet would be lost, too. */
  const isOpen = (studyUid: string) =>
    [...program.windows.viewers].some((viewer) => program.windows.studiesOf(viewer).includes(studyUid));

  return {
    async doubts() {
      const open: PatientDoubt[] = [];
      for (const { ownUid, ...doubt } of await owners.doubts()) {
        const came = index.get(doubt.studyUid);
        if (!came || (await isWorkedOn(came))) continue;
        // Files that can't be read prove nothing, so a failure keeps the doubt open instead of
        // settling it.
        if (await isSurelyOther(came, ownUid).catch(() => false)) await owners.settle(doubt.studyUid, false);
        else open.push(doubt);
      }
      return open;
    },
    async settleDoubt(studyUid, isCorrected) {
      // Fetched before the entry is deleted, since its folders and source are needed afterwards.
      const came = index.get(studyUid);
      // It was asked a while ago.
      if (isCorrected && isOpen(studyUid)) return 'open';
      // Both refusals have to come before `owners.settle`, which writes the answer down.
      if (isCorrected && came && (await isWorkedOn(came))) return 'worked on';
      const ownUid = await owners.settle(studyUid, isCorrected);
      // The UID changes only for a corrected patient; without a change, or without a folder to
      // index, the list stays as it is.
      if (!came?.folder || ownUid === studyUid) return 'settled';
      readFolder.forget();
      index.delete(studyUid);
      for (const folder of foldersOf(came)) {
        const files = await filesIn(program.intake, folder);
        // The same folders are indexed again so that their images are listed under `ownUid`.
        await folders.indexFolder(folder, came.source as FolderSource, { renewed: files });
        await tellRenewed(program, ownUid, { files, renewed: files });
      }
      // `index.delete` changed only the memory; this also notes that the former UID stays gone.
      await index.saveRemoval(studyUid);
      return 'settled';
    },
  };
}
