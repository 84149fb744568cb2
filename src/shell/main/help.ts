/*
 * Gives an empty object as `Help`, whatever program it gets.
 */
import type { Help, Program } from './program.ts';

export function createHelp(_program: Program): Help {
  return {} as Help;
}
