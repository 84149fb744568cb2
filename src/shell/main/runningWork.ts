import type { RunningWork } from './program.ts';

export function createRunningWork(): RunningWork {
  return {} as RunningWork;
}
