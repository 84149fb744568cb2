/*
 * Compares decoding 200 compressed slices on a pool of worker threads with the same work on a pool
 * of one. Ten noisy slices are made and compressed before any timing, and both pools stay open
 * over all rounds. Each round hands all its tasks to the pool at once and waits for the last.
 */
import { availableParallelism } from 'node:os';
import { fileURLToPath } from 'node:url';
import type { DicomTasks } from '../src/dicom/main/dicom.worker.ts';
import { openWorkerPool, type WorkerPool } from '../src/dicom/main/workerPool.ts';
import { compressFrames } from '../test/studies/compress.ts';
import { type Measurement, timed } from './measurement.ts';

const SLICES = 200;
const SIDE = 512;
const SYNTAX = '1.2.840.10008.1.2.4.90';
const cores = availableParallelism();

/** A head with the noise of a real scan, which is most of what a codec works on. */
function slice(): Uint8Array {
  const words = new Uint16Array(SIDE * SIDE);
  for (let i = 0; i < words.length; i++) {
    const fromCentre = Math.hypot((i % SIDE) - SIDE / 2, Math.floor(i / SIDE) - SIDE / 2);
    // The highest value is below 900 + 200 + 30 = 1130, so it fits the 12 stored bits given in
    // `layout`.
    words[i] = (fromCentre < 200 ? 900 + 200 * Math.sin(fromCentre / 20) : 20) + Math.random() * 30;
  }
  return new Uint8Array(words.buffer);
}

/**
 * The aim depends on the computer: with 8 cores, 7 threads could at best reach 1/7, about 0.14,
 * and the aim is 2/8 = 0.25.
 */
export default {
  name: `Decoding ${SLICES} JPEG 2000 slices: all threads / one`,
  aim: 2 / cores,
  rounds: 3,
  async prepare() {
    const layout = { rows: SIDE, cols: SIDE, samples: 1, bitsAllocated: 16, bitsStored: 12, signed: false } as const;
    const { frames } = await compressFrames('JPEG 2000 lossless', Array.from({ length: 10 }, slice), layout);
    const worker = new URL('../main/dicom.worker.js', import.meta.url);
    // One core is left for the main thread; `Math.max` keeps one worker on a computer with a
    // single core.
    const all = openWorkerPool<DicomTasks>(fileURLToPath(worker), Math.max(1, cores - 1));
    const one = openWorkerPool<DicomTasks>(fileURLToPath(worker), 1);
    const decodeWith = (pool: WorkerPool<DicomTasks>) => () =>
      timed(() =>
        Promise.all(
          Array.from({ length: SLICES }, (_, i) =>
            pool.run('decodeFrame', [SYNTAX, frames[i % frames.length]!, layout], { limitMs: 60_000 }),
          ),
        ),
      );
    return {
      program: decodeWith(all),
      plain: decodeWith(one),
      end: async () => {
        await Promise.all([all.end(), one.end()]);
      },
    };
  },
} satisfies Measurement;
