/*
 * Hands out an empty object under the MonitorPairs type.
 */
import type { MonitorPairs, Program } from './program.ts';

export function createMonitorPairs(_program: Program): MonitorPairs {
  return {} as MonitorPairs;
}
