/** One long-axis frame with the lines of the slices, and of base and apex. */
import type { PlacedImage } from '../../../../base/geometry/imagePlane.ts';
import { dot } from '../../../../base/geometry/vectors.ts';
import { fitView, type SliceView, sizeInMm, toCanvas } from '../../shared/view.ts';
import { apexDirection, counted, imageAt, type PhaseBounds, upTo } from '../state/analysis.ts';
import type { Session } from '../state/session.ts';
import { type Context, drawPicture, fillGround, greyPicture, HIGHLIGHT, strokePath } from '../view/painting.ts';
import { cutAt, type Segment } from './paneGeometry.ts';

export type Bound = 'base' | 'apex';

/** What a pane shows, for the mouse on it. Ends are canvas pixels. */
export interface PaneLines {
  /**
   * The phase that was drawn. The mouse ignores the lines once the session has moved to another
   * phase.
   */
  t: number;
  image: PlacedImage;
  view: SliceView;
  slices: { z: number; ends: Segment }[];
  bounds: { bound: Bound; ends: Segment }[];
}

/**
 * Keyed weakly by image, so a picture is made once and can be freed together with its image.
 */
const pictures = new WeakMap<PlacedImage, HTMLCanvasElement>();

function pictureOf(image: PlacedImage): HTMLCanvasElement {
  if (!pictures.has(image)) {
    const pixels = image.pixels!;
    // Every seventh pixel is enough for the grey range: 70,000 pixels give 10,000 sorted samples,
    // and the range runs from sample 200 to sample 9,950. A few extreme values therefore do not
    // flatten the contrast. The pixels must be loaded before this.
    const sample = Float32Array.from({ length: Math.ceil(pixels.length / 7) }, (_, i) => pixels[7 * i]!).sort();
    const at = (share: number) => sample[Math.floor(share * sample.length)]!;
    pictures.set(image, greyPicture(image, pixels, at(0.02), at(0.995)));
  }
  return pictures.get(image)!;
}

/**
 * The returned view has to be used for the lines and the mouse too, or they would not fit the
 * picture.
 */
export function drawPaneImage(context: Context, image: PlacedImage): SliceView {
  const view = fitView(context.canvas, sizeInMm(image));
  fillGround(context);
  drawPicture(context, pictureOf(image), image, view);
  return view;
}

export function drawPaneLines(
  context: Context,
  s: Session,
  { image, view }: Pick<PaneLines, 'image' | 'view'>,
  levels: PhaseBounds | undefined,
): PaneLines {
  const { a, t } = s;
  const axis = apexDirection(a);
  const endsAt = (level: number) => cutAt(image, axis, level)?.map((end) => toCanvas(view, end)) as Segment | undefined;
  // A slice without an image in this phase, or whose plane misses the pane's image, gets no entry
  // and so cannot be clicked.
  const slices = upTo(a.nz).flatMap((z) => {
    const slice = imageAt(a, t, z);
    const ends = slice && endsAt(dot(slice.position, axis));
    return ends ? [{ z, ends }] : [];
  });
  const bounds = (['base', 'apex'] as const).flatMap((bound) => {
    const ends = levels && endsAt(levels[bound]);
    return ends ? [{ bound, ends }] : [];
  });

  for (const { z, ends } of slices) {
    // Until the phase has labels, all slices have the colour of counted ones; after that the
    // uncounted turn grey. The current slice is highlighted in either case.
    const colour = !a.labels[t] || counted(a, t, z) ? 'rgb(150 205 120 / 60%)' : 'rgb(170 170 170 / 35%)';
    strokePath(context, ends, z === s.z ? HIGHLIGHT : colour, z === s.z ? 2.4 : 1.2);
  }
  for (const { bound, ends } of bounds) {
    context.setLineDash(bound === 'apex' ? [8, 6] : []);
    strokePath(context, ends, 'rgb(106 168 232)', 2.4);
  }
  // The dashes set for the apex would otherwise carry over to later strokes on this context.
  context.setLineDash([]);
  return { t, image, view, slices, bounds };
}
