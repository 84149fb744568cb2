/**
 * Thick slabs of a turned plane take too long to compute while the doctor scrolls. They are projected in the
 * background; until one is there the viewport shows no image, since a thin slice would pass for the slab.
 */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { ReformattedImage, SlabRequest, SliceStack } from '../../../base/records/volumes.ts';
import { app } from '../app.ts';
import { refreshUi } from '../redraw.ts';
import type { Viewport } from '../viewport.ts';

/** A stack that can also compute a slice piece by piece; null when it was cancelled. */
export interface PatientStack extends SliceStack {
  getAsync(index: number, slab: SlabRequest | null, cancelled: () => boolean): Promise<ReformattedImage | null>;
}

export interface BackgroundStack extends SliceStack {
  /** A projection is being computed. */
  pending: boolean;
  /** A projection failed; the stack asks for no more. */
  failed: boolean;
  /** The projection of the shown slice, once it is there. */
  ready(index: number): Promise<ImageRecord | null>;
  /** Any slice, for export; the display's own request goes on. */
  readFrame(index: number): Promise<ImageRecord | null>;
}

const KEPT = 5;

export function backgroundSlab(viewport: Viewport, source: PatientStack, request: SlabRequest): BackgroundStack {
  const kept = new Map<number, ReformattedImage>();
  let serial = 0;
  let running: { index: number; result: Promise<ImageRecord | null> } | null = null;

  // Pictures are drawn from viewports that are on no screen.
  const onScreen = app.viewports.includes(viewport);
  const active = () => viewport.stack === stack && app.viewports.includes(viewport) === onScreen;

  function keep(index: number, image: ReformattedImage): void {
    kept.set(index, image);
    if (kept.size > KEPT) kept.delete(kept.keys().next().value!);
  }

  async function project(index: number, own: number): Promise<ImageRecord | null> {
    const cancelled = () => own !== serial || !active() || viewport.index !== index;
    const end = () => {
      if (own !== serial) return;
      running = null;
      stack.pending = false;
    };
    try {
      const image = await source.getAsync(index, request, cancelled);
      const wanted = !cancelled();
      end();
      if (!image || !wanted) return null;
      keep(index, image);
      if (viewport.pendingPreset) viewport.applyPreset(viewport.pendingPreset);
      viewport.draw();
      refreshUi();
      return image;
    } catch (error) {
      const wanted = !cancelled();
      end();
      if (!wanted) return null;
      console.warn(error);
      stack.failed = true;
      viewport.draw();
      return null;
    }
  }

  const stack: BackgroundStack = {
    ...source,
    pending: false,
    failed: false,
    get(index) {
      const image = kept.get(index);
      if (!image && !stack.failed && index === viewport.index && active()) void stack.ready(index);
      return image ?? null;
    },
    ready(index) {
      if (!active() || index !== viewport.index) return Promise.resolve(null);
      const image = kept.get(index);
      if (image) return Promise.resolve(image);
      if (running?.index === index) return running.result;
      stack.pending = true;
      // The request is known before its work begins, since drawing asks again at once.
      const own = ++serial;
      const result = Promise.resolve().then(() => project(index, own));
      running = { index, result };
      return result;
    },
    async readFrame(index) {
      if (!active()) return null;
      return kept.get(index) ?? source.getAsync(index, request, () => !active());
    },
  };
  return stack;
}
