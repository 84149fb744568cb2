/** The body's mask on the GPU, which MinIP needs: made when it is first shown, and anew after each edit. */
import { Progress } from '../../kit/progress/progress.ts';
import { rayCaster } from './gpu/context.ts';
import { bodyMask } from './scene/bodyMask.ts';
import { isCt } from './scene/sampledVolume.ts';
import { type Edit, view } from './state.ts';

/** The list of edits is a new one for each volume and after each edit. */
let sought: readonly Edit[] | null = null;

export const isBodyKnown = (): boolean => rayCaster()?.textures.bodyOf === view.ops;

/** True when the mask has come, and false when somebody else waits for it or it is out of date by now. */
export async function findBody(): Promise<boolean> {
  const { vol, ops, series } = view;
  if (!vol || sought === ops) return false;
  sought = ops;
  try {
    const seeking = bodyMask(vol, isCt(series), ops.length > 0);
    const mask = await Progress.track('view3d', 'Подготовка 3D', seeking).catch((error) => {
      console.warn(error);
      return null;
    });
    const textures = rayCaster()?.textures;
    if (view.ops !== ops || textures?.volume !== vol) return false;
    textures.setBody(mask, ops);
    return true;
  } finally {
    if (sought === ops) sought = null;
  }
}
