/*
 * Makes a new object on each call and hands it out typed as a SupportLog.
 */
import type { SupportLog } from '../../shell/main/program.ts';

export function createSupportLog(): SupportLog {
  return {} as SupportLog;
}
