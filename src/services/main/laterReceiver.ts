import type { Program, Receiver } from '../../shell/main/program.ts';

export function createReceiver(_program: Program): Receiver {
  return {} as Receiver;
}
