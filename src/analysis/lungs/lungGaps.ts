/** What a scan lacks of the lungs although every slice of it was read. */
import { timeSlicer } from '../../base/yielding.ts';
import { FLAG } from './bodyAir.ts';
import type { LungMask } from './lungMask.ts';
import { gapsOf } from './sliceStep.ts';

/** In mm². A lung that the scan's end cuts; the trachea alone is smaller. */
const CUT_END = 1000;
/** A lung that is whole in one slice and lost in the next. */
const CUT_SIDE = 3000;
/** One that is lost in all slices: clothes, blankets and the table's padding amount to less of the lungs. */
const MOST_PADDING = 0.3;
/** Neither air and gas, nor the body's rim, which is a voxel or two wide. */
const LUNG_HU = { least: -930, most: -600 };
const BEYOND_RIM = 2;

/** In mm². */
interface SliceAreas {
  lung: number;
  /** As dense as a lung, but open to the air around: also what the image's edge has cut. */
  open: number;
}

function areasOf({ flag, hu, w, h, vox, step }: LungMask, z: number): SliceAreas {
  const isOpen = (at: number) => flag[at] === FLAG.none && hu[at]! >= LUNG_HU.least && hu[at]! <= LUNG_HU.most;
  const around = [-BEYOND_RIM, BEYOND_RIM, -BEYOND_RIM * w, BEYOND_RIM * w];
  let [lung, open] = [0, 0];
  for (let y = 0; y < h; y++) {
    const isInner = y >= BEYOND_RIM && y < h - BEYOND_RIM;
    for (let x = 0; x < w; x++) {
      const at = (z * h + y) * w + x;
      if (flag[at] === FLAG.lung) lung++;
      else if (isInner && x >= BEYOND_RIM && x < w - BEYOND_RIM && isOpen(at) && around.every((by) => isOpen(at + by)))
        open++;
    }
  }
  return { lung: (lung * vox) / step, open: (open * vox) / step };
}

/** From one slice to the next a lung has gone, and as much of its density lies open to the air. */
const losesLung = (whole: SliceAreas, cut: SliceAreas): boolean =>
  whole.lung - cut.lung > CUT_SIDE && cut.open - whole.open > CUT_SIDE / 2;

export interface LungGaps {
  /** The scan or its field of view ends within the lungs. */
  cut: boolean;
  /** Slices that are missing between others. */
  missing: number;
}

export async function lungGaps(mask: LungMask): Promise<LungGaps> {
  const { n, images, step } = mask;
  const pause = timeSlicer();
  const areas: SliceAreas[] = [];
  for (let z = 0; z < n; z++) {
    areas.push(areasOf(mask, z));
    await pause();
  }
  const total = (kind: keyof SliceAreas) => areas.reduce((sum, slice) => sum + slice[kind], 0);
  const atEnd = Math.max(areas[0]!.lung, areas.at(-1)!.lung) > CUT_END;
  const atSide = areas.some(
    (slice, z) => z > 0 && (losesLung(areas[z - 1]!, slice) || losesLung(slice, areas[z - 1]!)),
  );
  const missing = gapsOf(images).reduce((sum, gap) => sum + Math.max(0, Math.round(gap / step) - 1), 0);
  return { cut: atEnd || atSide || total('open') > MOST_PADDING * total('lung'), missing };
}
