/** The automatic contour through the slices: it grows from the press, and dragging sideways widens or narrows it. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { GrownRegion } from '../../../base/records/measurements.ts';
import type { SliceStack } from '../../../base/records/volumes.ts';
import { T } from '../../../i18n/language.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { measuredSeries } from '../../../volumes/measuredSeries.ts';
import { showToolHint } from '../../display/hints.ts';
import { isLoaded, withPinned } from '../../display/pixels/pixelCache.ts';
import { drawAll } from '../../display/redraw.ts';
import { commit } from '../../measurements/commit.ts';
import type { Draft } from '../../measurements/draft.ts';
import { GrowCore } from '../../measurements/shapes/growCore.ts';
import { imageOfSlice } from '../../measurements/slicePlanes.ts';
import { Ell3d, type EllipseSection } from '../../measurements/spatial/ellipsoid.ts';
import { ellShown } from '../../measurements/spatial/ellipsoids.ts';
import { type Bound, contours, type Grow3dResult, grow } from '../../measurements/spatial/grow3d.ts';
import type { Claim, Press, PressDrag } from '../press.ts';
import { RAN_OUT, RAN_OUT_DROPPED } from './grow.ts';

/** What the button did while the slices of a draft are being read. A second press goes on with the first. */
const reading = new WeakMap<Draft, (press: Press) => PressDrag>();

/** A press inside an ellipsoid keeps the region inside it. */
function boundAt({ viewport, point }: Press, slices: readonly number[]): Bound | undefined {
  const ellipsoid = ellShown(viewport).find(({ section }) => section.inside(point[0], point[1]))?.ellipsoid;
  if (!ellipsoid) return undefined;
  const sections = new Map<number, EllipseSection | null>();
  return (place, x, y) => {
    if (!sections.has(place)) {
      const image = imageOfSlice(viewport, slices[place]!);
      sections.set(place, image ? Ell3d.section(ellipsoid, image, 0) : null);
    }
    return sections.get(place)?.inside(x, y) ?? false;
  };
}

/**
 * The slices that the region may take. Neighbours in a joined scroll may come from blocks that show one place twice or
 * have other pixels, so it stays in the pressed slice's own.
 */
function slicesAround({ viewport: { series }, image }: Press, stack: SliceStack): number[] {
  const all = Array.from({ length: stack.count }, (_, slice) => slice);
  if (stack.plane || !series) return all;
  const { images } = measuredSeries(series, image);
  return images === series.images ? all : all.filter((slice) => images.includes(stack.get(slice)!));
}

const hintOf = ({ ran, taken, share }: Grow3dResult) =>
  ran
    ? RAN_OUT
    : `Автоконтур 3D: ${taken.size} срез., похожая яркость ±${Math.round(share * 100)} % окна. Тяните вправо — шире, влево — уже`;

/** One region from the press to the release. */
function growthOf(press: Press, stack: SliceStack, slices: readonly number[], draft: GrownRegion) {
  const { viewport, point, index, view } = press;
  const bound = boundAt(press, slices);
  const own = { count: slices.length, get: (place: number) => stack.get(slices[place]!) };
  /** The scroll goes on where the region's own slices end, and so may the structure. */
  const isCutOff = ({ taken }: Grow3dResult) =>
    (slices[0]! > 0 && taken.has(0)) || (slices.at(-1)! < stack.count - 1 && taken.has(slices.length - 1));
  if (bound) draft.inEll = 1;
  let grown: Grow3dResult | null = null;

  function drop(why: string): void {
    viewport.draft = null;
    if (why) showStatus(T(why));
    drawAll();
  }

  /** Esc, another shape or another plane have ended it. */
  function isOver(): boolean {
    if (viewport.draft === draft && viewport.stack !== stack) drop('');
    return viewport.draft !== draft;
  }

  function growTo(dx: number): void {
    if (isOver() || GrowCore.share(dx) === grown?.share) return;
    const result = grow(own, slices.indexOf(index), point, view.ww, dx, bound);
    if (!result) {
      drop('Автоконтур 3D: здесь нет пикселей снимка');
      return;
    }
    grown = result;
    const taken = [...result.taken].map(([place, pixels]) => [slices[place]!, pixels] as const);
    draft.sl = taken.map(([slice]) => slice);
    draft.cs = Object.fromEntries(taken.map(([slice, pixels]) => [slice, contours(pixels, result, !result.ran)]));
    if (result.incomplete || isCutOff(result)) draft.incomplete = true;
    else delete draft.incomplete;
    showToolHint(T(hintOf(result)));
    viewport.draw();
  }

  function finish(): void {
    if (isOver()) return;
    if (grown?.ran) drop(RAN_OUT_DROPPED);
    else commit(viewport, draft);
  }

  return { growTo, finish };
}

/** Computed slices come from a volume that is in memory. */
const storedImages = (stack: SliceStack, slices: readonly number[]): ImageRecord[] =>
  stack.plane ? [] : slices.flatMap((slice) => stack.get(slice) ?? []);

export function startGrow3d(press: Press): Claim {
  const { viewport, index: slice } = press;
  const { stack } = viewport;
  const pending = viewport.draft && reading.get(viewport.draft);
  if (pending) return pending(press);
  if (!stack) return 'done';

  const draft: GrownRegion = { type: 'grow3d', slice, pts: [], sl: [], cs: {}, auto: true };
  viewport.draft = draft;
  const slices = slicesAround(press, stack);
  const { growTo, finish } = growthOf(press, stack, slices, draft);
  const images = storedImages(stack, slices);
  const missing = images.filter((image) => image.supported && !isLoaded(image)).length;
  let unpin = () => {};
  const held = new Promise<void>((resolve) => {
    unpin = resolve;
  });
  let [dx, released] = [0, false];

  function advance(): void {
    if (reading.has(draft)) return;
    try {
      growTo(dx);
      if (released) finish();
    } finally {
      if (released) unpin();
    }
  }

  function follow(latest: Press): PressDrag {
    released = false;
    return {
      move(motion) {
        if (latest.moved) dx = motion.dx;
        advance();
      },
      release() {
        released = true;
        advance();
      },
    };
  }

  if (missing) {
    reading.set(draft, follow);
    showStatus(T(`Автоконтур 3D: читаю срезы (${missing})…`));
  }
  // Until the release no slice may leave the cache: the region would end there as if the structure did.
  void withPinned(images, () => {
    if (reading.delete(draft)) advance();
    return held;
  });
  advance();
  return follow(press);
}
