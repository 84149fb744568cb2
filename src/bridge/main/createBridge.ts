/*
 * Declares the factory through which a `Program` gets its `Bridge`.
 */
import type { Program } from '../../shell/main/program.ts';
import type { Bridge } from './bridge.ts';

export function createBridge(_program: Program): Bridge {
  return {} as Bridge;
}
