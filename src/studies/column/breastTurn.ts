/** A breast MR is read with the breasts up and the patient's right on the left, however it was scanned. */
import { cross } from '../../geometry/vectors.ts';
import type { ImageRecord } from '../../records/images.ts';
import type { ViewState } from '../../records/views.ts';

type Turn = Pick<ViewState, 'rot' | 'flipH'>;

const NAMES = /breast|mamm|молоч|маммо/i;
/** Cuts within 45° of axial. */
const AXIAL = 0.7;
/** Smaller gains are rounding. */
const BETTER = 1e-6;

function showsBreast({ modality, bodyPart, studyDesc, seriesDesc }: ImageRecord): boolean {
  return modality === 'MR' && (/BREAST/i.test(bodyPart) || NAMES.test(`${studyDesc} ${seriesDesc}`));
}

/** Where the image's own right and down point on the screen after the turn. */
function screenAxes(quarters: number, mirrored: boolean): [right: number[], down: number[]] {
  const turned = ([x, y]: number[]): number[] => [-y!, x!];
  return [
    [1, 0],
    [0, 1],
  ].map((axis) => {
    let end = axis;
    for (let i = 0; i < quarters; i++) end = turned(end);
    return mirrored ? [-end[0]!, end[1]!] : end;
  }) as [number[], number[]];
}

export function breastTurn(image: ImageRecord): Turn | null {
  const { rowDir, colDir } = image;
  if (!rowDir || !colDir || !showsBreast(image) || Math.abs(cross(rowDir, colDir)[2]) < AXIAL) return null;
  let best: Turn = { rot: 0, flipH: false };
  let most = Number.NEGATIVE_INFINITY;
  for (const flipH of [false, true]) {
    for (let quarters = 0; quarters < 4; quarters++) {
      const [right, down] = screenAxes(quarters, flipH);
      // The patient's left should run to the right and the back down.
      const score = rowDir[0] * right[0]! + colDir[0] * down[0]! + rowDir[1] * right[1]! + colDir[1] * down[1]!;
      if (score <= most + BETTER) continue;
      most = score;
      best = { rot: quarters as Turn['rot'], flipH };
    }
  }
  return best;
}
