/** A breast MR is read with the breasts up and the patient's right on the left, however it was scanned. */

import { cross } from '../../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Vector } from '../../../base/records/points.ts';
import { turnTowards } from '../../display/viewport/turns.ts';
import type { Turn } from '../../display/viewport/viewportView.ts';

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
