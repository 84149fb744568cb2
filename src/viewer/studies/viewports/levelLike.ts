import type { ImageRecord } from '../../../base/records/images.ts';
import { sharedSliceSpace, sliceAtSourceCenter } from '../../display/spaces.ts';
import type { Viewport } from '../../display/viewport.ts';

/** Puts a newly filled viewport on the slice where another image lies; other planes stay where they opened. */
export function levelLike(viewport: Viewport, reference: ImageRecord | null | undefined): void {
  const { image } = viewport;
  if (!reference?.position || !image?.position || !sharedSliceSpace(reference, image)) return;
  viewport.index = sliceAtSourceCenter(viewport, reference);
}
