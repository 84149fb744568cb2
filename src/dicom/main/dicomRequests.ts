/** What pages ask of DICOM files that they can't or shouldn't read themselves. */
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import type { DecodableImage } from '../../base/records/images.ts';
import type { Program } from '../../shell/main/program.ts';
import { COMPRESSED } from '../file/syntaxes.ts';
import type { DicomTasks } from './dicom.worker.ts';
import { isFrameInfo } from './frames/frameInfo.ts';
import type { SeriesFacts } from './tags/readProtocol.ts';
import { openWorkerPool } from './workerPool.ts';

/**
 * In bytes of the compressed frame; a longer one is refused before it is copied.
 */
const LONGEST_FRAME = 512_000_000;
/** Far above what the slowest codec takes on a slow computer: only damage takes longer. */
const FRAME_LIMIT_MS = 30_000;
/**
 * Added to FRAME_LIMIT_MS for each million samples of the decoded frame.
 */
const LIMIT_MS_PER_MEGASAMPLE = 2000;

/** Reading a file from a slow disc included. */
const READ_LIMIT_MS = 120_000;
const MOST_B_VALUES = 40;

export function answerDicomRequests({ bridge, files, platform, studies }: Program): void {
  const pool = openWorkerPool<DicomTasks>(
    join(platform.paths.resources, 'main/dicom.worker.js'),
    // One processor is left to the pages and the main process.
    Math.max(1, availableParallelism() - 1),
  );

  bridge.handle('decodeFrame', async (_source, syntax, bytes, info) => {
    if (typeof syntax !== 'string' || !(bytes instanceof Uint8Array) || bytes.length > LONGEST_FRAME)
      throw new Error('bad frame');
    // This also bounds the sides, and so the time limit worked out from them below.
    if (!isFrameInfo(info)) throw new Error('bad frame info');
    if (!COMPRESSED.has(syntax)) throw new Error(`Unsupported transfer syntax ${syntax}`);
    // A buffer of its own, since the one around it belongs to the connection.
    const frame = new Uint8Array(bytes);
    // The buffer moves to the thread, so `frame` can't be used here afterwards.
    return pool.run('decodeFrame', [syntax, frame, info], { limitMs: limitFor(info), transfer: [frame.buffer] });
  });

  bridge.handle('imageHeaders', async (_source, paths) => {
    // One path that isn't opened refuses the whole list, where the requests for a single file
    // answer null. An empty list passes.
    if (!Array.isArray(paths) || !paths.every(files.has)) throw new Error('not an opened file');
    const found = await pool.run('imageHeaders', [paths], { limitMs: READ_LIMIT_MS });
    // Only lists of images go through `studies.apart`; a kind of document, 'damaged' or null
    // passes as it is. The answers keep the order of the paths.
    return Promise.all(found.map((images) => (Array.isArray(images) ? studies.apart(images) : images)));
  });
  bridge.handle('imagePixels', async (_source, path, image, awaited) => {
    if (!files.has(path)) return null;
    const asked = (image ?? {}) as DecodableImage;
    const limitMs = READ_LIMIT_MS + limitFor(asked);
    return pool.run('imagePixels', [path, asked], { limitMs, first: awaited === true });
  });
  bridge.handle('dicomTags', async (_source, path) => {
    if (!files.has(path)) return null;
    // The page gets the reason as an answer, not as a rejection.
    return pool.run('listElements', [path], { limitMs: READ_LIMIT_MS }).catch(failure);
  });
  bridge.handle('dicomProtocol', async (_source, path, series) => {
    if (!files.has(path)) return null;
    return pool.run('readProtocol', [path, seriesFacts(series)], { limitMs: READ_LIMIT_MS }).catch(failure);
  });
}

/**
 * A 512 × 512 grey frame has 0.26 million samples and gets about 30,500 ms. The image in
 * 'imagePixels' comes here unchecked: a missing size makes the product NaN, which `|| 0` turns
 * into no extra time.
 */
const limitFor = ({ rows, cols, samples }: Pick<DecodableImage, 'rows' | 'cols' | 'samples'>) =>
  FRAME_LIMIT_MS + ((rows * cols * samples) / 1e6 || 0) * LIMIT_MS_PER_MEGASAMPLE;

const failure = (error: Error) => ({ error: error.message });

function seriesFacts(series: unknown): SeriesFacts {
  const { slices, bValues } = (series ?? {}) as Record<string, unknown>;
  // Filtered before the cut to MOST_B_VALUES, so what is no number takes no place: [0, 'x', 1000]
  // gives [0, 1000].
  const numbers = Array.isArray(bValues) ? bValues.map(Number).filter(Number.isFinite) : [];
  return { slices: Number(slices) || 0, bValues: numbers.slice(0, MOST_B_VALUES) };
}
