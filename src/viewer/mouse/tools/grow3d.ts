/** The automatic contour through the slices: it grows from the press, and dragging sideways widens or narrows it. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { GrownRegion } from '../../../base/records/measurements.ts';
import type { SliceStack } from '../../../base/records/volumes.ts';
import { T } from '../../../i18n/language.ts';
import { showStatus } from '../../../kit/status/status.ts';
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
function boundAt({ viewport, point }: Press): Bound | undefined {
  const ellipsoid = ellShown(viewport).find(({ section }) => section.inside(point[0], point[1]))?.ellipsoid;
  if (!ellipsoid) return undefined;
  const sections = new Map<number, EllipseSection | null>();
  return (slice, x, y) => {
    if (!sections.has(slice)) {
      const image = imageOfSlice(viewport, slice);
      sections.set(slice, image ? Ell3d.section(ellipsoid, image, 0) : null);
    }
    return sections.get(slice)?.inside(x, y) ?? false;
  };
}

const hintOf = ({ ran, taken, share }: Grow3dResult) =>
  ran
    ? RAN_OUT
    : `Автоконтур 3D: ${taken.size} срез., похожая яркость ±${Math.round(share * 100)} % окна. Тяните вправо — шире, влево — уже`;

/** One region from the press to the release. */
function growthOf(press: Press, stack: SliceStack, draft: GrownRegion) {
  const { viewport, point, index, view } = press;
  const bound = boundAt(press);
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
    const result = grow(stack, index, point, view.ww, dx, bound);
    if (!result) {
      drop('Автоконтур 3D: здесь нет пикселей снимка');
      return;
    }
    grown = result;
    draft.sl = [...result.taken.keys()];
    draft.cs = Object.fromEntries([...result.taken].map(([slice, own]) => [slice, contours(own, result, !result.ran)]));
    if (result.incomplete) draft.incomplete = true;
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
const storedImages = (stack: SliceStack): ImageRecord[] =>
  stack.plane ? [] : Array.from({ length: stack.count }, (_, i) => stack.get(i) ?? []).flat();

export function startGrow3d(press: Press): Claim {
  const { viewport, index: slice } = press;
  const { stack } = viewport;
  const pending = viewport.draft && reading.get(viewport.draft);
  if (pending) return pending(press);
  if (!stack) return 'done';

  const draft: GrownRegion = { type: 'grow3d', slice, pts: [], sl: [], cs: {}, auto: true };
  viewport.draft = draft;
  const { growTo, finish } = growthOf(press, stack, draft);
  const images = storedImages(stack);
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
