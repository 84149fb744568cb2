/*
 * Returns an empty object under the Windows type, reading nothing from its argument.
 */
import type { Program, Windows } from './program.ts';

export function createWindows(_program: Program): Windows {
  return {} as Windows;
}
