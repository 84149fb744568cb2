/** Finds the shift and the slice at which the overlay best matches the viewport's picture. No turn, no scaling. */
import type { ImageRecord } from '../../base/records/images.ts';
import type { SliceStack } from '../../base/records/volumes.ts';
import type { Step } from '../../kit/progress/progress.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { showStatus } from '../../kit/status/status.ts';
import { ensurePixels } from '../../viewer/display/pixels/pixelCache.ts';
import { offsetText, refreshTexts, shiftInMm } from './bar/texts.ts';
import { greyPicture, sample, windowFor } from './pictures.ts';
import { mapping, matchingIndex, shifted, sliceAt } from './placing.ts';
import { bestAround, bestShift, type Grid, type Match, ncc } from './similarity.ts';
import { type FusionOverlay, isCurrent } from './state.ts';

const GRID_COLUMNS = 112;
const FEWEST_GRID_ROWS = 16;
/**
 * The nearest come first, since the first of equal ones stays: at an end of the stack several offsets give one slice,
 * and the farthest of them would put every other slice in the wrong place.
 */
const OFFSETS = [0, -1, 1, -2, 2, -3, 3, -4, 4];

/** Its shift is in pixels of the base image. */
interface Candidate extends Match {
  offset: number;
  gridAt(dx: number, dy: number): Grid;
}

/** From the grid's coarse points down to the image's own pixels: the rest would show as red rims in the change map. */
function refined(candidate: Candidate, baseGrid: Grid, k: number): Match {
  const scoreAt = (dx: number, dy: number) => ncc(baseGrid, candidate.gridAt(dx, dy), 0, 0);
  let best: Match = { ...candidate, score: scoreAt(candidate.x, candidate.y) };
  for (let step = 2 ** Math.max(0, Math.floor(Math.log2(0.5 / k))); step >= 1; step /= 2)
    best = bestAround(best, { x: Math.round(best.x), y: Math.round(best.y) }, step, step, scoreAt);
  return best.score > candidate.score ? best : candidate;
}

/** Null when no slice resembles the base at any shift. */
async function search(overlay: FusionOverlay, stack: SliceStack, step: Step) {
  const { vp, offset: centre } = overlay;
  const base: ImageRecord | null = vp.image;
  if (!base) return null;
  const matched = matchingIndex(stack, base, vp);
  if (!(await ensurePixels(base)).pixels) return null;
  const k = GRID_COLUMNS / base.cols;
  const rows = Math.max(FEWEST_GRID_ROWS, Math.round(base.rows * k));
  const baseGrid = sample(greyPicture(base, vp.view), [k, 0, 0, k, 0, 0], GRID_COLUMNS, rows);
  let best: Candidate | undefined;
  for (const [done, by] of OFFSETS.entries()) {
    await step(done, OFFSETS.length);
    if (!isCurrent(overlay)) return null;
    const offset = centre + by;
    const slice = await ensurePixels(sliceAt(stack, matched + offset));
    if (!slice?.pixels) continue;
    const picture = greyPicture(slice, overlay.win ?? windowFor(slice));
    const place = mapping(base, slice);
    const gridAt = (dx: number, dy: number) => sample(picture, shifted(place, dx, dy, k), GRID_COLUMNS, rows);
    const { score, x, y } = bestShift(baseGrid, gridAt(0, 0));
    // A correlation of 0 or less is no resemblance, however it ranks among the others.
    if (score > (best?.score ?? 0)) best = { score, x: x / k, y: y / k, offset, gridAt };
  }
  return best ? { ...refined(best, baseGrid, k), offset: best.offset } : null;
}

async function alignNow(overlay: FusionOverlay, step: Step): Promise<void> {
  const { stack, vp } = overlay;
  if (!stack || !isCurrent(overlay)) return;
  showStatus('Совмещение…');
  const found = await search(overlay, stack, step);
  if (!isCurrent(overlay)) return;
  // The viewport turned to another plane meanwhile, where the result means nothing.
  if (overlay.stack !== stack) return alignNow(overlay, step);
  if (!found) {
    showStatus('Наложение: совместить снимки не удалось, положение осталось прежним');
    return;
  }
  Object.assign(overlay, { dx: found.x, dy: found.y, offset: found.offset });
  vp.draw();
  refreshTexts(overlay);
  const [x, y] = shiftInMm(overlay);
  const percent = Math.round(found.score * 100);
  showStatus(
    `Совмещено: сдвиг ${x}, ${y} мм, срез ${offsetText(overlay)} · сходство снимков после совмещения ${percent}%`,
  );
}

/** One search at a time; it replaces a shift made by hand. */
export async function autoAlign(overlay: FusionOverlay): Promise<void> {
  if (overlay.aligning) return;
  overlay.aligning = true;
  try {
    await Progress.run('align', 'Совмещение серий', (step) => alignNow(overlay, step));
  } finally {
    overlay.aligning = false;
  }
}
