/**
 * Aligns the phases of a dynamic series by one shift and turn in the image plane for each phase. The move stays on the
 * image, so that pixels which are read again get it too.
 */
import type { ImageRecord, RigidMove } from '../../base/records/images.ts';
import { timeSlicer } from '../../base/yielding.ts';
import { viewerEvents } from '../../viewer/display/events.ts';
import { Level } from './level.ts';
import { bilinear, blur, type Size } from './pictures.ts';

export type MovableImage = Pick<ImageRecord, 'cols' | 'rows' | 'pixels' | 'rawPixels' | 'motion'>;
/** For each slice its images in phase order, all of one size. */
type PhaseTable = readonly (readonly MovableImage[])[];
type Values = Int16Array | Float32Array;

/** The second pass has a sharper reference: its baseline phases are aligned already. */
const PASSES = 2;

function filePixels({ rawPixels, pixels }: MovableImage): Values {
  const values = rawPixels ?? pixels;
  if (!values) throw new Error('Не удалось прочитать снимки');
  return values;
}

/** What comes from outside the image is 0. */
function moveInto(source: Values, { cols, rows }: Size, { tx, ty, th }: RigidMove, target: Values): Values {
  const [cx, cy, cos, sin] = [(cols - 1) / 2, (rows - 1) / 2, Math.cos(th), Math.sin(th)];
  const whole = target instanceof Int16Array;
  for (let y = 0, at = 0; y < rows; y++)
    for (let x = 0; x < cols; x++) {
      const fromX = cx + cos * (x - cx) - sin * (y - cy) + tx;
      const fromY = cy + sin * (x - cx) + cos * (y - cy) + ty;
      const value = bilinear(source, cols, rows, fromX, fromY) || 0;
      target[at++] = whole ? Math.round(value) : value;
    }
  return target;
}

/**
 * Gives each phase's move against the mean of the baseline phases, `first` to `last`. The caller keeps the images
 * pinned meanwhile.
 */
async function correct(
  table: PhaseTable,
  [first, last]: readonly [first: number, last: number],
  onStep?: (done: number, total: number) => void,
): Promise<RigidMove[]> {
  const size = table[0]?.[0];
  if (!size) return [];
  const moves: RigidMove[] = table[0]!.map(() => ({ tx: 0, ty: 0, th: 0 }));
  const levels = [true, false].map((coarse) => new Level(size, table.length, coarse));
  const picture = new Float32Array(size.cols * size.rows);
  const spare = new Float32Array(picture.length);
  const breathe = timeSlicer();

  for (let pass = 0; pass < PASSES; pass++) {
    for (const [slice, row] of table.entries()) {
      picture.fill(0);
      for (let phase = first; phase <= last; phase++) {
        const values = filePixels(row[phase]!);
        const aligned = pass ? moveInto(values, size, moves[phase]!, spare) : values;
        for (let i = 0; i < picture.length; i++) picture[i]! += aligned[i]! / (last - first + 1);
      }
      blur(picture, size, spare, picture);
      for (const level of levels) level.setReference(slice, picture);
      await breathe();
    }
    for (const phase of moves.keys()) {
      for (const [slice, row] of table.entries()) {
        blur(filePixels(row[phase]!), size, spare, picture);
        for (const level of levels) level.setPhase(slice, picture);
        await breathe();
      }
      for (const level of levels) moves[phase] = await level.refine(moves[phase]!, breathe);
      onStep?.(pass * moves.length + phase + 1, PASSES * moves.length);
    }
  }
  return moves;
}

/** Always from the file's pixels: moves never pile up. */
function warp(image: MovableImage): Values | undefined {
  const values = image.rawPixels ?? image.pixels;
  return values && image.motion ? moveInto(values, image, image.motion, values.slice()) : values;
}

/** Null brings the file's pixels back. */
function apply(table: PhaseTable, moves: readonly RigidMove[] | null): void {
  for (const row of table)
    for (const [phase, image] of row.entries()) {
      image.rawPixels ??= image.pixels;
      image.motion = moves?.[phase] ?? null;
      image.pixels = warp(image);
      if (!image.motion) image.rawPixels = undefined;
    }
}

/** The image's pixels were just read from its file. */
function loaded(image: MovableImage): void {
  if (!image.motion || !image.pixels) return;
  image.rawPixels = image.pixels;
  image.pixels = warp(image);
}

export const Motion = { correct, apply, warp };

// No image has a move before this file is loaded.
viewerEvents.on('pixelsRead', loaded);
