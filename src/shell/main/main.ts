/*
 * Opens the platform, builds the program on it and awaits its start.
 */
import { openPlatform } from '../../platform/browser/openPlatform.ts';
import { createProgram } from './createProgram.ts';
import { startUp } from './startUp.ts';

await startUp(createProgram(openPlatform()));
