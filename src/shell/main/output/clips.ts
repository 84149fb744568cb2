import { lstat, mkdir, readdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Program } from '../program.ts';
import { cutFileName } from './fileNames.ts';

const MOST_BYTES = 300_000_000;
/** The clip on the clipboard and some before it stay where a chat may still be reading them. */
const KEPT_CLIPS = 10;

/** Puts a video clip on the clipboard as a file, so that pasting into a chat attaches it. */
export function registerClips({ platform, bridge, log }: Program): void {
  bridge.handle('copyClip', async (_source, bytes, name) => {
    if (!(bytes instanceof Uint8Array) || bytes.length > MOST_BYTES) return '';
    const clips = await clipsFolder(platform.paths.temp);
    // A folder for each clip keeps the name that the chat shows free of numbers.
    const folder = join(clips, String(Date.now()));
    const path = join(folder, clipName(name));
    await mkdir(folder, { recursive: true, mode: 0o700 });
    await writeFile(path, bytes);
    await platform.clipboard.writeFiles([path]);
    removeOldClips(clips, folder).catch((error) => log.record('clips', String(error)));
    return path;
  });
}

/** All accounts of a Linux computer share the folder for temporary files, and nobody enters that of the first one's clips. */
async function clipsFolder(temp: string): Promise<string> {
  const user = process.getuid?.();
  const folder = join(temp, 'Quillora-clips');
  await mkdir(folder, { recursive: true, mode: 0o700 });
  return user === undefined || (await lstat(folder)).uid === user ? folder : `${folder}-${user}`;
}

function clipName(name: unknown): string {
  const safe = typeof name === 'string' ? name.replace(/[\\/:*?"<>|]+/g, '_') : '';
  return /[^.\s]/.test(safe) ? cutFileName(safe, 90) : 'clip.mp4';
}

/** By its name the newest may be the oldest, if the clock was set back. */
async function removeOldClips(clips: string, newest: string): Promise<void> {
  const byAge = (await readdir(clips)).sort().map((name) => join(clips, name));
  const others = byAge.filter((folder) => folder !== newest);
  for (const folder of others.slice(0, 1 - KEPT_CLIPS)) await rm(folder, { recursive: true, force: true });
}
