/** A breast MR is read with the breasts up and the patient's right on the left, however it was scanned. */
import { turnTowards } from '../../display/window/turns.ts';
import type { Turn } from '../../display/window/windowView.ts';
import { cross } from '../../geometry/vectors.ts';
import type { ImageRecord } from '../../records/images.ts';
import type { Vector } from '../../records/points.ts';

const PATIENTS_LEFT: Vector = [1, 0, 0];
const BACK: Vector = [0, 1, 0];

const NAMES = /breast|mamm|молоч|маммо/i;
/** Cuts within 45° of axial. */
const AXIAL = 0.7;

function showsBreast({ modality, bodyPart, studyDesc, seriesDesc }: ImageRecord): boolean {
  return modality === 'MR' && (/BREAST/i.test(bodyPart) || NAMES.test(`${studyDesc} ${seriesDesc}`));
}

export function breastTurn(image: ImageRecord): Turn | null {
  const { rowDir, colDir } = image;
  if (!rowDir || !colDir || !showsBreast(image) || Math.abs(cross(rowDir, colDir)[2]) < AXIAL) return null;
  return turnTowards({ rowDir, colDir }, [PATIENTS_LEFT, BACK]);
}
