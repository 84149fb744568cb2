import { existsSync } from 'node:fs';
import { join } from 'node:path';

/** Folder names of earlier versions, whose studies stay where they are. */
const EARLIER_NAMES = ['Ostrevin', 'Kvt'];

/** The folder in Documents that holds the program's study files; looked up anew at every call. */
export function dataRoot(documents: string): string {
  const earlier = EARLIER_NAMES.map((name) => join(documents, name)).find((folder) => existsSync(folder));
  return earlier ?? join(documents, 'Quillora');
}
