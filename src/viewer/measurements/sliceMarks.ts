import type { KeyImage } from '../../base/records/notes.ts';
import { use } from '../../kit/registry.ts';
import type { SliceMark } from '../display/viewport/scrollBar.ts';
import type { Viewport } from '../display/viewport.ts';
import { oblKey, onPlane, planeOfKey } from './lists/listKeys.ts';
import { measureList, measureSlice } from './lists/viewportLists.ts';
import type { Mark } from './shapes/mark.ts';

/** The slices with measurements and key images; a slice with both is marked as a key image. */
export function markedSlices(viewport: Viewport): SliceMark[] {
  const { series, orientation, slab, image } = viewport;
  const plane = oblKey(viewport);
  // What belongs to a slab is not on its thin slices.
  const isHere = (key: KeyImage) =>
    key.seriesUid === series?.uid &&
    key.orientation === orientation &&
    (key.slab.mode === 'none') === (slab.mode === 'none') &&
    planeOfKey(key) === plane;
  const marks = new Map<number, SliceMark[1]>();
  for (const measurement of measureList(viewport)) {
    const { type, sl }: Mark = measurement;
    if (!onPlane(measurement, plane)) continue;
    for (const slice of [measureSlice(viewport, measurement), ...(type === 'cobb' && sl ? sl : [])])
      marks.set(slice, 'meas');
  }
  const studyUid = image?.studyUid ?? series?.images[0]?.studyUid;
  for (const key of (studyUid && use('Notes')?.keysOf(studyUid)) || []) if (isHere(key)) marks.set(key.index, 'key');
  return [...marks];
}
