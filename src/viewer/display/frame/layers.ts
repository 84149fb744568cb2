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

/** What programs show on a slice, beside its measurements. Pictures of it bear that, too. */
const OF_PROGRAMS: readonly LayerName[] = ['lungHighlight', 'curve', 'colourScale', 'perfusionMarks'];

const draws =
  (names: readonly LayerName[]): Layer =>
  (...frame) => {
    for (const name of names) layers.get(name)?.(...frame);
  };

export const drawLayers = draws(ORDER);
export const drawProgramLayers = draws(OF_PROGRAMS);
