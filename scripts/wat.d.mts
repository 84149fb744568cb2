/*
 * Types the two plugins; `load` gives undefined for other files.
 */
import type { Plugin } from 'esbuild';

export const watForBuild: Plugin;
export const watForTests: { name: string; load(path: string): Promise<string | undefined> };
