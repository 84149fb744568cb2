import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/**
 * One benchmark: the program's way of doing something against the plainest way, both measured in one run, so
 * that the ratio means the same on every computer. Each file `bench/*.bench.ts` exports one as its default, and
 * `npm run bench` finds it there.
 */
export interface Measurement {
  /** Such as "Reading 1,000 files: a viewer page / Node.js". */
  name: string;
  /** The ratio should stay below this. */
  aim: number;
  /** Of both sides' figures; milliseconds when absent. */
  unit?: string;
  rounds: number;
  prepare(): Promise<Sides>;
}

export interface Sides {
  /** Each does its work once and gives its figure. */
  program(): Promise<number>;
  plain(): Promise<number>;
  end(): Promise<void>;
}

export async function timed(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** The plainest way to copy a folder so that it outlasts a power cut. */
export async function copyAndFlush(from: string, to: string): Promise<void> {
  await promisify(execFile)('cp', ['-r', from, to]);
  await promisify(execFile)('find', [to, '-exec', 'sync', '{}', '+']);
}
