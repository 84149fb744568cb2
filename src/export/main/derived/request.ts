/** The form that a save of computed series must have. What a batch asks beyond it, the batch tests. */
import * as v from 'valibot';
import type { DerivedSavePart, DerivedSeriesRecord } from '../../../base/records/derived.ts';

/**
 * The one text a page gets for a malformed request; the writers throw it too when a series or
 * batch is wrongly named.
 */
export const BAD_REQUEST = 'Некорректный запрос записи';

/** Over the bridge a missing value may come as null. */
const maybe = <S extends v.GenericSchema>(schema: S) =>
  v.optional(
    v.pipe(
      v.nullable(schema),
      v.transform((value) => value ?? undefined),
    ),
  );
/**
 * `v.number()` turns NaN away but lets infinities through, hence the second test.
 */
const finite = v.pipe(v.number(), v.finite());
const whole = v.pipe(v.number(), v.integer());
const words = v.pipe(v.string(), v.maxLength(1024));

/**
 * Pixels may also come as a plain array. Turned into an Int16Array here, they reach the writers in
 * the same form either way.
 */
const listOfValues = v.pipe(
  v.array(v.number()),
  v.transform((values) => Int16Array.from(values)),
);
/**
 * The tag may be written as `00200032`, `0020,0032`, `x00200032` or `(0020,0032)`.
 */
const sliceTag = v.tuple([
  v.pipe(v.string(), v.regex(/^[x(]?[0-9a-f]{4},?[0-9a-f]{4}\)?$/i)),
  v.picklist(['CS', 'DA', 'DS', 'DT', 'IS', 'LO', 'SH', 'TM', 'UI']),
  words,
]);

/**
 * The size of `pixels` is not compared with `rows` and `cols` here; both writers do that before
 * they encode a slice.
 */
const slice = v.object({
  src: v.string(),
  sourceFrame: maybe(whole),
  pixels: v.union([v.instance(Int16Array), listOfValues]),
  rows: whole,
  cols: whole,
  instance: maybe(v.pipe(whole, v.minValue(0))),
  tags: maybe(v.array(sliceTag)),
  mask: maybe(v.string()),
  maskFrame: maybe(whole),
  description: maybe(words),
});

const series = v.object({
  kind: words,
  dirKind: maybe(words),
  desc: words,
  descLatin: words,
  number: whole,
  wc: finite,
  ww: finite,
  units: maybe(words),
  slope: maybe(finite),
  padding: maybe(v.number()),
  rwvm: maybe(v.object({ code: words, meaning: words, label: words, first: whole, last: whole })),
  group: maybe(v.union([v.string(), v.number()])),
  phase: maybe(v.number()),
  phases: maybe(v.number()),
  slices: v.array(slice),
});

/**
 * The whole part may be left out: null or undefined gives undefined, and the caller goes on with
 * an empty part.
 */
const part = maybe(
  v.object({
    keep: maybe(v.boolean()),
    series: maybe(v.object({ uid: v.string(), dir: v.string() })),
    end: maybe(v.boolean()),
    batch: maybe(v.string()),
    abort: maybe(v.boolean()),
  }),
);

/**
 * Gives the parsed output, not the value that was sent: nulls have become undefined, arrays have
 * become Int16Array, and keys the schema doesn't name are gone.
 */
function read<S extends v.GenericSchema>(schema: S, value: unknown): v.InferOutput<S> {
  const result = v.safeParse(schema, value, { abortEarly: true });
  if (!result.success) throw new Error(BAD_REQUEST);
  return result.output;
}

export const readSeriesList = (list: unknown): DerivedSeriesRecord[] => read(v.array(series), list);
export const readPart = (value: unknown): DerivedSavePart | undefined => read(part, value);
