/** A double click puts a value back to its place, ends a shape or enlarges the window. */
import type { Viewport } from '../display/viewport.ts';
import { enlargeStep } from '../viewer/grid/grid.ts';
import { takeBackCurvePoint } from './claimants/curve.ts';
import { putValueLabelBack } from './claimants/moveValueLabel.ts';
import { putPlateBack } from './claimants/vertebrae.ts';
import { finishMulti, growingShape } from './tools/pointByPoint.ts';

export function doubleClick(viewport: Viewport, { offsetX: x, offsetY: y }: MouseEvent): void {
  if (putPlateBack(viewport, x, y) || putValueLabelBack(viewport, x, y)) return;
  if (growingShape(viewport)) {
    finishMulti(viewport);
    return;
  }
  takeBackCurvePoint();
  if (viewport.series) enlargeStep(viewport);
}
