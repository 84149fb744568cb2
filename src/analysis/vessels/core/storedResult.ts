/** Reads a results file, whatever has become of it on the disk. */

import * as v from 'valibot';
import { MEASURE_KINDS, type VesselsResult } from '../../../base/records/vessels.ts';

/**
 * JSON.parse turns a number too big for a double, such as 1e999, into Infinity, which is refused
 * here.
 */
const number = v.pipe(v.number(), v.finite());
/**
 * Only the lower bound is checked: whether the index fits its line is left to the code that uses
 * it.
 */
const index = v.pipe(v.number(), v.integer(), v.minValue(0));
const triple = v.tuple([number, number, number]);
const pair = v.tuple([triple, triple]);
/**
 * An absent list becomes empty, but one bad item fails the whole list, and with it the file.
 */
const listOf = <S extends v.GenericSchema>(item: S) => v.optional(v.array(item), []);
/** JSON writes null for what is no finite number. */
const maybe = <S extends v.GenericSchema>(schema: S) => v.fallback(v.optional(schema), undefined);

/**
 * Each point falls back alone, so a damaged start leaves renal and bif usable.
 */
const stentPoints = v.object({ renal: maybe(index), start: maybe(index), bif: maybe(index) });

/**
 * Fields under `maybe` are dropped when damaged; a bad kind, a, b, key, label or line fails the
 * whole result.
 */
const measure = v.object({
  kind: v.picklist(MEASURE_KINDS),
  a: index,
  b: index,
  at: maybe(index),
  mm: maybe(number),
  key: v.string(),
  value: maybe(number),
  unit: maybe(v.string()),
  label: v.string(),
  line: v.string(),
  first: maybe(index),
  pts: maybe(pair),
});

const vessel = v.object({
  name: v.string(),
  sameAs: maybe(v.string()),
  auto: maybe(v.boolean()),
  group: maybe(v.picklist(['artery', 'vein'])),
  checked: maybe(v.boolean()),
  pts: v.array(triple),
  bridges: listOf(pair),
  measures: listOf(measure),
  edits: listOf(v.tuple([index, v.array(number), maybe(v.object({ centre: triple, u: triple, v: triple }))])),
  evar: maybe(stentPoints),
  report: maybe(v.object({ source: v.string(), place: maybe(triple), section: maybe(index) })),
});

/**
 * Everything but the vessels has a fallback. `meta` is not listed, so it is left out of what is
 * read.
 */
const result = v.object({
  region: v.fallback(v.string(), 'free'),
  missing: v.fallback(v.array(v.string()), []),
  cur: v.fallback(index, 0),
  evar: v.fallback(stentPoints, {}),
  vessels: v.pipe(v.array(vessel), v.nonEmpty()),
});

/** Null when it holds no vessel, or is damaged. */
export function storedResult(content: unknown): Omit<VesselsResult, 'meta'> | null {
  const read = v.safeParse(result, content);
  return read.success ? read.output : null;
}
