/*
 * Returns an empty object under the ViewerOpening type, reading nothing from its argument.
 */
import type { Program, ViewerOpening } from './program.ts';

export function createViewerOpening(_program: Program): ViewerOpening {
  return {} as ViewerOpening;
}
