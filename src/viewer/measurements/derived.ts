/** What a stored measurement keeps besides its points; worked out when it is added and whenever its points moved. */

import type { ImageRecord } from '../../base/records/images.ts';
import type { Measurement } from '../../base/records/measurements.ts';
import type { Viewport } from '../display/viewport.ts';
import { cobbAngle } from './cobb.ts';
import { chordSlices } from './onSlice.ts';
import { tttgPlace } from './tttg.ts';
import { measuredSize } from './volumes.ts';

/** An absent value is taken away, not stored as nothing. */
function setOrDelete<T extends object>(target: T, values: Partial<T>): void {
  for (const field of Object.keys(values) as (keyof T)[]) {
    if (values[field] === undefined) delete target[field];
    else target[field] = values[field]!;
  }
}

export function updateDerived(viewport: Viewport, measurement: Measurement, image: ImageRecord | null): void {
  if (!image) return;
  if (measurement.type === 'diam') setOrDelete(measurement, measuredSize(image, measurement));
  else if (measurement.type === 'cobb') setOrDelete(measurement, { cobbAngle: cobbAngle(viewport, measurement) });
  else if (measurement.type === 'tttg') measurement.mm = tttgPlace(viewport, measurement, image).mm ?? null;
  else if (measurement.type === 'rvlv') measurement.sl = chordSlices(measurement, measurement.slice);
}
