import type { ImageRecord } from '../../../base/records/images.ts';
import type { SliceStack } from '../../../base/records/volumes.ts';
import { nearestSlice } from '../spaces.ts';
import type { Viewport } from '../viewport.ts';

interface WaitingStack extends SliceStack {
  pending: true;
  before: ImageRecord | null;
}

/**
 * The series of a reformatted viewport has grown. Until its plane is built anew there is no picture: marks would lie on
 * the old one in other places, and so would what is drawn now.
 */
export async function rebuildPlane(viewport: Viewport): Promise<void> {
  const { stack, image } = viewport;
  if (!stack) return;
  const before = image ?? (stack as Partial<WaitingStack>).before ?? null;
  const waiting: WaitingStack = { ...stack, pending: true, before, get: () => null };
  viewport.stack = waiting;
  viewport.draw();
  if (!(await viewport.updateStack(true))) return;
  if (before) viewport.index = nearestSlice(viewport.stack, before);
  viewport.draw();
}
