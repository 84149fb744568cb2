/** What becomes of the lists of a perfusion series and its maps when regions pass between them. */
import type { Measurement, MirrorAxis, Region } from '../../../base/records/measurements.ts';
import { isClosed, kindOf } from '../shapes/tools.ts';

/** Notes and grown regions are more than their points. */
const shapeOf = (one: Measurement) =>
  JSON.stringify([
    one.type,
    one.slice,
    one.pts,
    'obl' in one && one.obl,
    'text' in one && one.text,
    'cs' in one && one.cs,
  ]);

/** The source's list with what only the maps have. A list holds one symmetry axis. */
export function joinedLists(shared: readonly Measurement[], ofMaps: readonly Measurement[]): Measurement[] {
  const joined = [...shared];
  const nameOf = (one: Measurement) => (one.type === 'mirror' ? one.type : shapeOf(one));
  const known = new Set(joined.map(nameOf));
  for (const one of ofMaps) {
    if (!known.has(nameOf(one))) joined.push(one);
    known.add(nameOf(one));
  }
  return joined;
}

export const copyForMap = (shared: readonly Measurement[]): Measurement[] =>
  structuredClone(shared.filter(({ type }) => !kindOf(type).onceInStudy)).map((one) => ({ ...one, id: undefined }));

const isSameRegion = (a: Region, b: Region) =>
  (!!a.mid && a.mid === b.mid) || (!!a.of && a.of === b.of) || shapeOf(a) === shapeOf(b);

/** A list with the mirror pairs of one slice in place of their earlier copies. The doctor's other regions stay. */
export function withPairs(
  list: readonly Measurement[],
  pairs: readonly Region[],
  axis: MirrorAxis | undefined,
  slice: number,
): Measurement[] {
  const isReplaced = (one: Measurement): one is Region =>
    isClosed(one) && one.slice === slice && (!!one.mapCopy || pairs.some((region) => isSameRegion(region, one)));
  const originals = list.filter(isReplaced).filter(({ mapCopy }) => !mapCopy);
  const copies = pairs.map(({ mapCopy: _, ...region }): Region => {
    const drawnHere = originals.some((own) => isSameRegion(region, own));
    return drawnHere ? region : { ...region, mapCopy: true };
  });
  const kept = list.filter((one) => one.type !== 'mirror' && !isReplaced(one));
  return [...kept, ...structuredClone([...(axis ? [axis] : []), ...copies])];
}
