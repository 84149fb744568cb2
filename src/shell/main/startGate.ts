/*
 * Returns an empty object under the StartGate type, reading nothing from its argument.
 */
import type { Program, StartGate } from './program.ts';

export function createStartGate(_program: Program): StartGate {
  return {} as StartGate;
}
