import type { Program, Services } from '../../shell/main/program.ts';

export function createServices(_program: Program): Services {
  return {} as Services;
}
