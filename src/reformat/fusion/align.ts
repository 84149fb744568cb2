/** Aligns an overlay with the viewport's picture, and tells how sure that is. No turn, no scaling. */
import { isCt } from '../../dicom/header/imageTypes.ts';
import type { Step } from '../../kit/progress/progress.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { offsetText, refreshTexts, shiftInMm } from './bar/texts.ts';
import { type Alignment, search } from './search.ts';
import { type FusionOverlay, isCurrent } from './state.ts';
import { tellOf } from './stop.ts';

/**
 * Two series of one body that lie right are more alike than this. Another patient's chest is as like as a half; MRI with
 * another contrast may be less.
 */
const LIKELY = { ct: 0.75, other: 0.35 };

const FAILED = 'Наложение: совместить снимки не удалось, положение осталось прежним';

function isLikely({ vp, series }: FusionOverlay, { score }: Alignment): boolean {
  const both = [vp.image, series.images[0]].every((image) => image && isCt(image));
  return score >= (both ? LIKELY.ct : LIKELY.other);
}

function outcome(overlay: FusionOverlay, { score, here, turn }: Alignment): string {
  if (!here) return 'Наложение: во второй серии нет среза этого уровня. Пролистайте туда, где есть обе';
  if (turn) return `Наложение: снимки повёрнуты друг к другу примерно на ${turn}°, сдвигом их не совместить`;
  const [x, y] = shiftInMm(overlay);
  const percent = Math.round(score * 100);
  return `Совмещено: сдвиг ${x}, ${y} мм, срез ${offsetText(overlay)} · сходство снимков после совмещения ${percent}%`;
}

async function alignNow(overlay: FusionOverlay, step: Step): Promise<void> {
  const { stack, vp } = overlay;
  if (!stack || !isCurrent(overlay)) return;
  tellOf(overlay, 'Совмещение…');
  const found = await search(overlay, stack, step);
  if (!isCurrent(overlay)) return;
  // The viewport turned to another plane meanwhile, where the result means nothing.
  if (overlay.stack !== stack) return alignNow(overlay, step);
  if (!found || !isLikely(overlay, found)) {
    overlay.unaligned = true;
    vp.draw();
    tellOf(overlay, FAILED);
    return;
  }
  Object.assign(overlay, { dx: found.x, dy: found.y, offset: found.offset, unaligned: found.turn > 0 });
  vp.draw();
  refreshTexts(overlay);
  tellOf(overlay, outcome(overlay, found));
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
