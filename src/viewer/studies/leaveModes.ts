import { use } from '../../kit/registry.ts';
import { app } from '../display/app.ts';
import { stopCompare } from './compare/comparison.ts';

/** Ends what belongs to the windows as they are, before others take their place. */
export function leaveModes(): void {
  if (app.compare) stopCompare();
  use('leaveOrtho')?.();
}
