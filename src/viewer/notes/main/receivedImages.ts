import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { isUid } from '../../../dicom/file/uids.ts';
import type { Program } from '../../../shell/main/program.ts';

/**
 * Whether a window has loaded every image that was received for a study. Marks from a window that lacks some would
 * point at other slices as soon as the study is opened whole. `basis` holds what the window has, as series "/" image.
 */
export async function hasEveryReceivedImage(
  { receiver, studyFiles }: Program,
  studyUid: string,
  basis: unknown,
): Promise<boolean> {
  if (!receiver.inbox || !isUid(studyUid)) return true;
  const loaded = new Set(Array.isArray(basis) ? basis : []);
  const folder = join(receiver.inbox, studyUid);
  const missing: string[] = [];
  for (const series of await entries(folder)) {
    if (!series.isDirectory() || !isUid(series.name)) continue;
    for (const image of await entries(join(folder, series.name))) {
      const uid = image.name.replace(/\.dcm$/, '');
      if (image.isFile() && uid !== image.name && isUid(uid) && !loaded.has(`${series.name}/${uid}`))
        missing.push(join(folder, series.name, image.name));
    }
  }
  // Reports, spectra and damaged images are received too. What no window can show doesn't stand in the way.
  return !(await studyFiles.anyPicture(missing));
}

function entries(folder: string) {
  return readdir(folder, { withFileTypes: true }).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return [];
    throw error;
  });
}
