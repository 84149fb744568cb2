import { use } from '../../../kit/registry.ts';
import type { Claim, Press } from '../press.ts';

/** The artery that the perfusion maps are computed from. */
export function perfusionArtery({ viewport, point }: Press): Claim {
  const perfusion = use('Perf');
  return perfusion?.picking && perfusion.pick(viewport, point) ? 'done' : null;
}
