/** What pages ask of DICOM files that they can't or shouldn't read themselves. */
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import type { FrameInfo } from '../../records/images.ts';
import type { Program } from '../../shell/main/program.ts';
import { COMPRESSED } from '../file/syntaxes.ts';
import type { DicomTasks } from './dicom.worker.ts';
import type { SeriesFacts } from './tags/readProtocol.ts';
import { openWorkerPool } from './workerPool.ts';

const LONGEST_FRAME = 512_000_000;
const LONGEST_SIDE = 16384;
const DEPTHS: unknown[] = [8, 16, 32];
/** Far above what the slowest codec takes on a slow computer: only damage takes longer. */
const FRAME_LIMIT_MS = 30_000;
const LIMIT_MS_PER_MEGASAMPLE = 2000;

/** Reading a file from a slow disc included. */
const HEADER_LIMIT_MS = 120_000;
const MOST_B_VALUES = 40;

export function answerDicomRequests({ bridge, files, platform }: Program): void {
  const pool = openWorkerPool<DicomTasks>(
    join(platform.paths.resources, 'main/dicom.worker.js'),
    // One processor is left to the pages and the main process.
    Math.max(1, availableParallelism() - 1),
  );

  bridge.handle('decodeFrame', async (_source, syntax, bytes, info) => {
    if (typeof syntax !== 'string' || !(bytes instanceof Uint8Array) || bytes.length > LONGEST_FRAME)
      throw new Error('bad frame');
    if (!isFrameInfo(info)) throw new Error('bad frame info');
    if (!COMPRESSED.has(syntax)) throw new Error(`Unsupported transfer syntax ${syntax}`);
    // A buffer of its own, since the one around it belongs to the connection.
    const frame = new Uint8Array(bytes);
    const samples = info.rows * info.cols * info.samples;
    return pool.run('decodeFrame', [syntax, frame, info], {
      limitMs: FRAME_LIMIT_MS + (samples / 1e6) * LIMIT_MS_PER_MEGASAMPLE,
      transfer: [frame.buffer],
    });
  });

  bridge.handle('imageHeaders', async (_source, paths) => {
    if (!Array.isArray(paths) || !paths.every(files.has)) throw new Error('not an opened file');
    return pool.run('imageHeaders', [paths], { limitMs: HEADER_LIMIT_MS });
  });
  bridge.handle('dicomTags', async (_source, path) => {
    if (!files.has(path)) return null;
    return pool.run('listElements', [path], { limitMs: HEADER_LIMIT_MS }).catch(failure);
  });
  bridge.handle('dicomProtocol', async (_source, path, series) => {
    if (!files.has(path)) return null;
    return pool.run('readProtocol', [path, seriesFacts(series)], { limitMs: HEADER_LIMIT_MS }).catch(failure);
  });
}

const failure = (error: Error) => ({ error: error.message });

function seriesFacts(series: unknown): SeriesFacts {
  const { slices, bValues } = (series ?? {}) as Record<string, unknown>;
  const numbers = Array.isArray(bValues) ? bValues.map(Number).filter(Number.isFinite) : [];
  return { slices: Number(slices) || 0, bValues: numbers.slice(0, MOST_B_VALUES) };
}

function isFrameInfo(info: unknown): info is FrameInfo {
  const { rows, cols, bitsAllocated, samples } = (info ?? {}) as Record<string, unknown>;
  const isSide = (side: unknown) => Number.isInteger(side) && (side as number) >= 1 && (side as number) <= LONGEST_SIDE;
  return isSide(rows) && isSide(cols) && DEPTHS.includes(bitsAllocated) && (samples === 1 || samples === 3);
}
