import { STOPPED } from '../../base/records/exports.ts';

export const isStopped = (stopped: Int32Array): boolean => Atomics.load(stopped, 0) === 1;

/** Fails once the doctor has stopped the export. */
export function refuseStopped(stopped: Int32Array): void {
  if (isStopped(stopped)) throw new Error(STOPPED);
}
