import type { Program } from './program.ts';

export async function startUp(_program: Program): Promise<void> {}
