/** What lies in the inbox: its own list of studies, and their images. */

import { readFile } from 'node:fs/promises';
import { basename, join, relative, sep } from 'node:path';
import * as v from 'valibot';
import type { InboxEntry } from '../../../base/records/network.ts';
import { isSavedMaps } from '../../../database/main/files/places.ts';
import { writeWhole } from '../../../shell/main/files/wholeFile.ts';
import { walk } from '../../../shell/main/intake/walk.ts';

const MOST_ENTRIES = 500;

const Text = v.fallback(v.string(), '');
const Count = v.fallback(v.number(), 0);
const Entry = v.object({
  folder: v.string(),
  patient: Text,
  desc: Text,
  date: Text,
  from: Text,
  received: Count,
  count: Count,
});

const listFile = (inbox: string) => join(inbox, 'received.json');

/** Newest first. A list that is missing or damaged is empty; one that was moved with its inbox names the folders there. */
export async function readInboxList(inbox: string): Promise<InboxEntry[]> {
  try {
    const list = v.parse(
      v.array(v.fallback(v.nullable(Entry), null)),
      JSON.parse(await readFile(listFile(inbox), 'utf8')),
    );
    return list.flatMap((entry) => (entry ? { ...entry, folder: join(inbox, basename(entry.folder)) } : []));
  } catch {
    return [];
  }
}

export async function putFirstInInboxList(inbox: string, entry: InboxEntry): Promise<void> {
  const others = (await readInboxList(inbox)).filter(({ folder }) => folder !== entry.folder);
  await writeWhole(listFile(inbox), JSON.stringify([entry, ...others].slice(0, MOST_ENTRIES), null, 1));
}

export const dicomFilesIn = async (folder: string): Promise<string[]> =>
  (await walk(folder)).filter((file) => file.endsWith('.dcm'));

/** The images that came over the network, in the folder of a study or of a series. Saved maps don't make up for any. */
export const receivedImagesIn = async (folder: string): Promise<string[]> =>
  (await dicomFilesIn(folder)).filter((file) => !isSavedMaps(relative(folder, file).split(sep)[0]!));
