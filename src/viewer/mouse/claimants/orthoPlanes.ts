/** The lines of the orthogonal planes: their crossing, each line and its turning handles. */

import type { ImagePoint } from '../../../base/records/points.ts';
import { use } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import { crossAt } from '../cursor3d.ts';
import type { Claim, Press, PressDrag } from '../press.ts';

export function orthoPlanes({ viewport, event, point, x, y }: Press): Claim {
  // Alt, planes switched off or an absent part of the program all end in null, and the press goes
  // on to the next claimant.
  const grabbed = app.ortho && !event.altKey ? use('orthoGrab')?.(viewport, x, y) : null;
  if (!grabbed) return null;
  if (grabbed === 'ring') {
    // The crossing jumps to the press at once, without waiting for a movement.
    crossAt(viewport, point);
    return following((to) => crossAt(viewport, to));
  }
  if ('line' in grabbed) return following((to) => use('orthoSlide')?.(viewport, grabbed.line, to));
  const turn = use('obliqueBegin')?.(viewport, point);
  // If no turn can begin, the press is still used up, so that no tool starts drawing on the
  // handle.
  return turn ? following((to) => use('obliqueTurn')?.(viewport, turn, to)) : 'done';
}

/**
 * Wraps a callback as a drag that skips motions without an image point. The curve tools use it as
 * well.
 */
export const following = (follow: (to: ImagePoint) => void): PressDrag => ({
  move: ({ point }) => point && follow(point),
});
