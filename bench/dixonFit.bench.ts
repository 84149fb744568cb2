/*
 * Checks how well the Dixon fit spreads over workers in the viewer page. Both sides run the same
 * script, once with four workers and once with one, and the second time is divided by four to give
 * the ideal.
 */
import { join } from 'node:path';
import { fitters } from '../src/analysis/liver/maps/fitters.ts';
import { SIX_ECHOES, signalOf } from '../test/studies/dixon.ts';
import type { Measurement } from './measurement.ts';
import { startProgram, workFolder } from './runningProgram.ts';

const WORKERS = 4;
/** Enough work that the start of the workers counts as little as it does in a liver. */
const SLICES = 16;
const SIDE = 160;

/**
 * The text of `fitters` is put into the script and called there with the number of workers. The
 * clock starts before the pool is made, so starting the workers counts.
 */
const fitWith = (count: number) => `(async () => {
  const echoes = ${JSON.stringify(signalOf(SIX_ECHOES, 1.5, 20, 50))}.map((s) => new Float32Array(${SIDE ** 2}).fill(s));
  const start = performance.now();
  const pool = (${fitters})(${count});
  const fit = () => pool.fit(echoes, ${JSON.stringify(SIX_ECHOES)}, 1.5, ${SIDE}, ${SIDE});
  await Promise.all(Array.from({ length: ${SLICES} }, fit));
  pool.close();
  return performance.now() - start;
})()`;

export default {
  name: `The Dixon fit of ${SLICES} slices: ${WORKERS} workers / a ${WORKERS}th of the time of one`,
  aim: 1 / 0.65,
  rounds: 3,
  async prepare() {
    const folder = await workFolder();
    const program = await startProgram(join(folder.path, 'user'));
    return {
      program: async () => Number(await program.evaluateInViewer(fitWith(WORKERS))),
      // If one worker takes 8 s, this gives 2 s, and the aim of about 1.54 allows four workers
      // some 3.1 s.
      plain: async () => Number(await program.evaluateInViewer(fitWith(1))) / WORKERS,
      end: async () => {
        await program.end();
        await folder.remove();
      },
    };
  },
} satisfies Measurement;
