/** A series that is laid over the image: its curtain, and with Alt its place. */
import { use } from '../../../kit/registry.ts';
import type { Claim, Press } from '../press.ts';

export function fusion({ viewport, event, x, y }: Press): Claim {
  const module = use('Fusion');
  const { fusion: overlay } = viewport;
  if (!module || !overlay) return null;
  if (module.nearSwipe(viewport, x)) return { move: (motion) => module.moveSwipe(viewport, motion.x) };
  if (!event.altKey) return null;
  const { dx, dy } = overlay;
  return { move: (motion) => module.shiftBy(viewport, [x, y], [motion.x, motion.y], dx, dy) };
}
