/*
 * Zips the model files, serves the archive from a local server whatever is asked for, and enters
 * its digest and size in the program's own tables of published files.
 */
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import { PUBLISHED_DIGESTS, PUBLISHED_SIZES } from '../../src/services/main/maker.ts';
import { localServer } from '../localServer.ts';
import { testFolder } from '../programRig.ts';
import { writeZip } from '../zips.ts';
import type { ModelFiles } from './toneModels.ts';

/** Serves the first speech model as the maker would; `extra` and `digestOf` spoil the archive. */
export async function publishModel(files: ModelFiles, { extra = '', digestOf = '' } = {}) {
  const name = 'quillora-speech-ru-1.zip';
  const archive = readFileSync(await writeZip(join(testFolder(), name), files));
  // `extra` goes out behind the archive but counts in neither size nor digest, so the download is
  // longer than announced.
  const server = await localServer((_request, response) => response.end(Buffer.concat([archive, Buffer.from(extra)])));
  vi.stubEnv('OSTV_UPDATE_URL', server.url);
  // A `digestOf` that is not empty is hashed instead of the archive, which then fails the
  // comparison.
  PUBLISHED_DIGESTS[name] = createHash('sha256')
    .update(digestOf || archive)
    .digest('hex');
  PUBLISHED_SIZES[name] = archive.length;
  onTestFinished(() => void delete PUBLISHED_DIGESTS[name]);
  return { ...server, size: archive.length };
}
