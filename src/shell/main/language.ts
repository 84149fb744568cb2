import type { Language, Program } from './program.ts';

export function createLanguage(_program: Program): Language {
  return {} as Language;
}
