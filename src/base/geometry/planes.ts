/** The three standard planes and the names of directions in the patient. */
import type { Vector } from '../records/points.ts';
import type { StandardPlane } from '../records/volumes.ts';

/** By the patient axis that the plane stands square on. */
const PLANES: StandardPlane[] = ['sagittal', 'coronal', 'axial'];
const LETTERS = ['LR', 'PA', 'HF'] as const;

/** The axis along which a direction is longest; of equal ones the first. */
export function dominant(direction: readonly number[]): 0 | 1 | 2 {
  const [x = 0, y = 0, z = 0] = direction.map(Math.abs);
  return x >= y && x >= z ? 0 : y >= z ? 1 : 2;
}

export function planeOf(normal: Vector): StandardPlane {
  return PLANES[dominant(normal)]!;
}

/** The letter for the side of the patient that a direction points to. */
export function orientationLabel(direction: Vector | null | undefined): string {
  if (!direction) return '';
  const axis = dominant(direction);
  return LETTERS[axis][direction[axis] > 0 ? 0 : 1]!;
}
