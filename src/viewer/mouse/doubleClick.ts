/** A double click puts a value back to its place, ends a shape or enlarges the viewport. */

import { viewerEvents } from '../display/events.ts';
import { enlargeStep } from '../display/grid/enlarging.ts';
import type { Viewport } from '../display/viewport.ts';
import { BY_ID } from '../measurements/shapes/tools.ts';
import { putValueLabelBack } from './claimants/moveValueLabel.ts';
import { putPlateBack } from './claimants/vertebrae.ts';
import { finishMulti, growingShape } from './tools/pointByPoint.ts';

/** It doesn't enlarge the viewport when its clicks have placed something. */
export function doubleClick(viewport: Viewport, { offsetX: x, offsetY: y }: MouseEvent, mayEnlarge: boolean): void {
  const shape = growingShape(viewport);
  if (shape) {
    // The others end by themselves, with their last point.
    if (!BY_ID.get(shape.type)?.max) finishMulti(viewport);
    return;
  }
  if (putPlateBack(viewport, x, y) || putValueLabelBack(viewport, x, y)) return;
  viewerEvents.emit('doubleClicked');
  if (mayEnlarge && viewport.series) enlargeStep(viewport);
}
