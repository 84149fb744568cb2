import { basename } from 'node:path';
import type { Program } from '../../shell/main/program.ts';
import { filesIn } from './files/folderHeaders.ts';
import { isSavedMaps } from './files/places.ts';
import { foldersOf, isToldAlike } from './index/entries.ts';

/** Files of a study that were written just now, and those of them that took the place of images with other data. */
export interface WrittenFiles {
  files: string[];
  renewed: string[];
}

/** Computed series that were saved with the study would go on under the old name. Gives those that were written anew. */
async function correctSavedMaps({ intake, studies, studyFiles }: Program, studyUid: string, [file]: string[]) {
  const study = studies.get(studyUid);
  if (!study || !file) return [];
  const folders = (await Promise.all(foldersOf(study).map(studyFiles.foldersIn))).flat();
  const maps = await Promise.all(
    folders.filter((path) => isSavedMaps(basename(path))).map((path) => filesIn(intake, path)),
  );
  if (!maps.length) return [];
  const [header] = await studyFiles.readHeaders([file]);
  return header && isToldAlike(header, study) ? studyFiles.correctMaps(maps.flat(), file) : [];
}

/** An image that windows show may have come again with other data: a corrected name, say, or another side. */
export async function tellRenewed(program: Program, studyUid: string, written: WrittenFiles): Promise<void> {
  const { bridge, files, windows } = program;
  const maps = await correctSavedMaps(program, studyUid, written.files);
  // It may be open from another place, or have been deleted since.
  const isShown = [...windows.viewers].some((viewer) => windows.studiesOf(viewer).includes(studyUid));
  const renewed = [...(isShown ? written.files : written.renewed), ...maps];
  if (!renewed.length) return;
  files.allow(renewed);
  for (const window of windows.own()) bridge.send(window, 'db.onRenewed', studyUid, renewed);
}
