/** A long-axis cine with its pixels and its marks, as the long-axis window works on it. */
import type { ImageRecord } from '../../../base/records/images.ts';
import { withPinned } from '../../../viewer/display/pixels/pixelCache.ts';
import type { Point } from '../shared/view.ts';
import type { ViewedCine } from './longAxisCines.ts';

/** The marks of one phase. Points are image pixels; masks have one byte a pixel, row by row. */
export interface LaxPhaseRecord {
  /** Up to two points of the mitral annulus. */
  ann: Point[];
  lv: Uint8Array | null;
  la: Uint8Array | null;
  lvSeed: Point | null;
  laSeed: Point | null;
  /** The tricuspid annulus at the free wall. */
  tv: Point | null;
  /** The growing threshold, between the surroundings (0) and the blood (1). */
  frac: number;
  lvEdited: boolean;
  laEdited: boolean;
  /** 2 for an atrium grown by the current rule. */
  laContourVersion: number;
}

export interface LongAxisCine extends ViewedCine {
  w: number;
  h: number;
  /** Row and column spacing; NaN when the file has none. */
  rs: number;
  cs: number;
  nt: number;
  times: number[];
  /** Zeros for a frame that can't be read. */
  pixels: Float32Array[];
  /** The signal that is shown white. */
  top: number;
  /** In the cardiac results store. */
  key: string;
  ph: { ed: LaxPhaseRecord; es: LaxPhaseRecord };
  edT: number;
  esT: number | null;
  /** `esT` is the program's proposal. */
  esGuess: boolean;
}

export const emptyPhase = (): LaxPhaseRecord => ({
  ann: [],
  lv: null,
  la: null,
  lvSeed: null,
  laSeed: null,
  tv: null,
  frac: 0.5,
  lvEdited: false,
  laEdited: false,
  laContourVersion: 0,
});

export async function prepareCine(cine: ViewedCine): Promise<LongAxisCine> {
  const { images } = cine;
  const { cols: w, rows: h, rowSpacing, colSpacing, studyUid, seriesUid, seriesNumber } = images[0]!;
  const copy = ({ pixels }: ImageRecord) =>
    pixels?.length === w * h ? new Float32Array(pixels) : new Float32Array(w * h);
  // Unpinned, the first frames could leave the cache while the last ones are read.
  const pixels = await withPinned(images, () => images.map(copy));
  return {
    ...cine,
    w,
    h,
    rs: rowSpacing || Number.NaN,
    cs: colSpacing || Number.NaN,
    nt: images.length,
    times: images.map(({ triggerTime }) => triggerTime!),
    pixels,
    top: pixels[images.length >> 1]!.toSorted()[Math.floor(0.995 * w * h)] || 1,
    key: ['lax', studyUid, seriesUid, seriesNumber, images.length, w, h].join('|'),
    ph: { ed: emptyPhase(), es: emptyPhase() },
    edT: 0,
    esT: null,
    esGuess: false,
  };
}
