import type { ImageRecord } from '../../base/records/images.ts';
import type { ViewTransform } from '../../base/records/views.ts';
import { use } from '../../kit/registry.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';

/** The part of the image that a viewport shows, and what lies over it. */
export interface ShownFrame {
  /** Picture pixels for each logical pixel of the viewport. */
  scale: number;
  frame: { w: number; h: number; t: ViewTransform };
  over(context: CanvasRenderingContext2D): Promise<void>;
}

export function scaledTransform({ a, b, c, d, e, f, scale, fit }: ViewTransform, k: number): ViewTransform {
  return { a: a * k, b: b * k, c: c * k, d: d * k, e: e * k, f: f * k, scale: scale * k, fit: fit * k };
}

export function asShown(viewport: Viewport, image: ImageRecord, scale: number): ShownFrame {
  const [w, h] = viewport.size.map((length) => Math.round(length * scale)) as [number, number];
  return {
    scale,
    frame: { w, h, t: scaledTransform(viewport.transform(image), scale) },
    async over(context) {
      context.scale(scale, scale);
      await use('Fusion')?.drawOnPicture(viewport, context);
      context.resetTransform();
    },
  };
}
