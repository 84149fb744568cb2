/*
 * Compares scrolling through compressed slices in the viewer with decoding the same files in a
 * worker pool of this process. `prepare` opens the series and fetches the image headers once, and
 * both timings then work on them.
 */
import { availableParallelism } from 'node:os';
import { fileURLToPath } from 'node:url';
import { DECODED_BY, type DecodableImage } from '../src/base/records/images.ts';
import type { DicomTasks } from '../src/dicom/main/dicom.worker.ts';
import { openWorkerPool } from '../src/dicom/main/workerPool.ts';
import { type Measurement, timed } from './measurement.ts';
import { openSlices, SCROLL } from './scrolling.ts';

const SLICES = 100;

/**
 * Runs in the page, so the key list is pasted in as JSON and each image comes back as a small
 * object with just those keys.
 */
const HEADERS = `app.images.map((image) =>
  Object.fromEntries(${JSON.stringify(DECODED_BY)}.map((key) => [key, image[key]])))`;

export default {
  name: `Scrolling through ${SLICES} JPEG 2000 slices that are not in memory / only decoding them, in all threads at once`,
  aim: 1.3,
  rounds: 5,
  async prepare() {
    const { program, files, end } = await openSlices(SLICES, 'JPEG 2000 lossless');
    const headers = (await program.evaluateInViewer(HEADERS)) as DecodableImage[];
    const worker = fileURLToPath(new URL('../main/dicom.worker.js', import.meta.url));
    // 8 threads give a pool of 7, and a single thread still gives max(1, 0) = 1.
    const pool = openWorkerPool<DicomTasks>(worker, Math.max(1, availableParallelism() - 1));
    const decode = async (file: string, i: number) => {
      // File and header are matched by position, so `app.images` must stand in the order of
      // `files`.
      const found = await pool.run('imagePixels', [file, headers[i]!], { limitMs: 60_000 });
      if (!found?.pixels) throw new Error('A slice has no pixels');
    };
    return {
      program: async () => Number(await program.evaluateInViewer(SCROLL)),
      plain: () => timed(() => Promise.all(files.map(decode))),
      async end() {
        await pool.end();
        await end();
      },
    };
  },
} satisfies Measurement;
