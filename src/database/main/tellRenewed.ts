import type { Program } from '../../shell/main/program.ts';

/** Files of a study that were written just now, and those of them that took the place of images with other data. */
export interface WrittenFiles {
  files: string[];
  renewed: string[];
}

/** An image that windows show may have come again with other data: a corrected name, say, or another side. */
export function tellRenewed({ bridge, files, windows }: Program, studyUid: string, written: WrittenFiles): void {
  // It may be open from another place, or have been deleted since.
  const isShown = [...windows.viewers].some((viewer) => windows.studiesOf(viewer).includes(studyUid));
  const renewed = isShown ? written.files : written.renewed;
  if (!renewed.length) return;
  files.allow(renewed);
  for (const window of windows.own()) bridge.send(window, 'db.onRenewed', studyUid, renewed);
}
