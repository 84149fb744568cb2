import { dirname } from 'node:path';
import type { StudyIndexEntry, StudyListEntry } from '../../../base/records/studies.ts';
import type { StudyFiles } from '../../../base/records/studyFiles.ts';
import { foldersOf } from './entries.ts';
import type { StudyIndex } from './studyIndex.ts';

/** The studies that can be opened now, as pages see them. The others stay in the index. */
export async function listStudies(
  index: StudyIndex,
  studyFiles: StudyFiles,
  isAsked: (entry: StudyIndexEntry) => boolean = () => true,
): Promise<StudyListEntry[]> {
  await index.read;
  const entries = index.all().filter(isAsked);
  const folders = await existingFolders(entries.flatMap(foldersOf), studyFiles);
  const hasFolder = (entry: StudyIndexEntry) => foldersOf(entry).some((folder) => folders.has(folder));
  const others = entries.filter((entry) => entry.files?.length && !hasFolder(entry));
  const reachable = await studyFiles.anyReachable(others.map((entry) => entry.files ?? []));
  const present = new Set(others.filter((_, i) => reachable[i]));
  return entries.filter((entry) => hasFolder(entry) || present.has(entry)).map(withoutFiles);
}

/** Each entry is shown in one form, which is made once. */
const shownForms = new WeakMap<StudyIndexEntry, StudyListEntry>();

/** Pages ask for the files when they need them. */
function withoutFiles(entry: StudyIndexEntry): StudyListEntry {
  if (entry.folder && !entry.files && !entry.awaited) return entry as StudyListEntry;
  const known = shownForms.get(entry);
  if (known) return known;
  const { files: _files, fileImages: _images, awaited, partialFiles = false, ...rest } = entry;
  const shown = { ...rest, partialFiles: partialFiles || awaited !== undefined };
  shownForms.set(entry, shown);
  return shown;
}

/** One look into each folder above them: tens of thousands of studies lie in two or three. */
async function existingFolders(folders: string[], studyFiles: StudyFiles): Promise<Set<string>> {
  const above = [...new Set(folders.map((folder) => dirname(folder)))];
  return new Set((await Promise.all(above.map(studyFiles.foldersIn))).flat());
}
