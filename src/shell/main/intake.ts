/*
 * Returns an empty object under the intake's type, reading nothing from the program.
 */
import type { Intake, Program } from './program.ts';

export function createIntake(_program: Program): Intake {
  return {} as Intake;
}
