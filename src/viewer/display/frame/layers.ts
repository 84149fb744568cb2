/**
 * What is drawn over the picture, from the bottom to the top. A layer whose part of the program isn't loaded draws
 * nothing.
 */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { ViewTransform } from '../../../base/records/views.ts';
import type { Viewport } from '../viewport.ts';

/** Draws in logical pixels and leaves the context as it found it. */
export type Layer = (
  viewport: Viewport,
  context: CanvasRenderingContext2D,
  image: ImageRecord,
  transform: ViewTransform,
) => void;

const ORDER = [
  'fusion',
  'lungHighlight',
  'grid',
  'planeLines',
  'vertebrae',
  'cursor',
  'mpr3dMarks',
  'measurements',
  'curve',
  'scaleBar',
  'miniLocalizer',
  'colourScale',
  'perfusionMarks',
  'selectionFrame',
] as const;

export type LayerName = (typeof ORDER)[number];

const layers = new Map<LayerName, Layer>();

export function setLayer(name: LayerName, layer: Layer): void {
  layers.set(name, layer);
}

export const drawLayers: Layer = (viewport, context, image, transform) => {
  for (const name of ORDER) layers.get(name)?.(viewport, context, image, transform);
};
