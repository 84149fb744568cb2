/** A reflection stays opposite its region when that or the axis is moved, until the doctor moves the reflection itself. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Measurement, Region } from '../../../base/records/measurements.ts';
import type { Viewport } from '../../display/viewport.ts';
import { measureList } from '../lists/viewportLists.ts';
import { carriedShape } from '../shapes/carried.ts';
import { mirrorAcross } from '../shapes/millimetres.ts';
import { isClosed } from '../shapes/tools.ts';

/** After the doctor has changed a measurement's points. */
export function followChange(viewport: Viewport, image: ImageRecord | null, changed: Measurement): void {
  if (isClosed(changed) && changed.mirrored) changed.moved = true;
  const list = measureList(viewport);
  const axis = list.find((one) => one.type === 'mirror');
  if (!image || !axis || !(changed === axis || isClosed(changed))) return;
  const regions = list.filter((one): one is Region => isClosed(one));
  for (const reflection of regions) {
    if (!reflection.mirrored || reflection.moved) continue;
    const source = regions.find(({ mid }) => mid && mid === reflection.of);
    if (source && (changed === axis || changed === source))
      Object.assign(reflection, carriedShape(source, mirrorAcross(image, axis)));
  }
}
