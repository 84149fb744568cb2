import type { AllowedFiles } from './program.ts';

export function createAllowedFiles(): AllowedFiles {
  return {} as AllowedFiles;
}
