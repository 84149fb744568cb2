/*
 * Describes the authored region and slang files as valibot schemas, built up from small shared
 * pieces. They settle which fields exist, which may be absent and which must not be empty. Whether
 * ids, conditions and placeholders point at something real takes a look across fields and is left
 * to `regionProblems`.
 */
import * as v from 'valibot';
import type { KbRegion } from '../../../base/records/knowledgeBase.ts';

// Strict objects, so that a misspelt field is an error and not a silently missing keyword.
const text = v.pipe(v.string(), v.nonEmpty());
const texts = v.array(text);
const conditionals = v.optional(v.array(v.strictObject({ if: v.optional(v.string()), t: text })));

/**
 * `t` may be empty but `c` may not: an option can add no words to the text, yet needs a caption.
 */
const option = v.strictObject({ c: text, t: v.optional(v.string()), kw: v.optional(texts), section: v.optional(text) });

/**
 * An integer `def` may still lie outside the options, which `signProblems` catches.
 */
const sign = v.strictObject({
  id: text,
  label: text,
  place: v.optional(v.boolean()),
  kw: v.optional(texts),
  options: v.pipe(v.array(option), v.nonEmpty()),
  def: v.nullish(v.pipe(v.number(), v.integer())),
  unless: v.optional(text),
  key: v.optional(text),
});

const pathology = v.strictObject({
  id: text,
  name: text,
  say: texts,
  section: text,
  signs: v.array(sign),
  measure: v.optional(v.strictObject({ slots: v.pipe(texts, v.nonEmpty()), unit: text, say: v.optional(text) })),
  range: v.optional(v.strictObject({ from: v.optional(v.number()), below: v.optional(v.number()) })),
  text: v.optional(v.string()),
  short: v.optional(v.string()),
  conclusion: v.optional(
    v.strictObject({ base: v.optional(v.string()), add: conditionals, rec: v.optional(texts), recIf: conditionals }),
  ),
  remind: conditionals,
});

const stdWording = v.strictObject({
  id: text,
  name: text,
  only: v.optional(texts),
  at: v.pipe(texts, v.nonEmpty()),
  with: v.pipe(texts, v.nonEmpty()),
  after: v.optional(v.boolean()),
  far: v.optional(texts),
  no: v.optional(texts),
  text,
  src: v.optional(v.string()),
});

/**
 * The annotation makes the compiler compare the schema's output with `KbRegion`, so a change to
 * one that doesn't fit the other fails to build.
 */
export const regionSchema: v.GenericSchema<KbRegion> = v.strictObject({
  region: text,
  name: text,
  groups: texts,
  match: v.optional(texts),
  aliases: v.optional(texts),
  anySection: v.optional(v.boolean()),
  pathologies: v.array(pathology),
  std: v.optional(v.array(stdWording)),
  check: v.optional(
    v.strictObject({ only: v.optional(texts), items: v.array(v.strictObject({ name: text, kw: texts })) }),
  ),
});

export const slangSchema = v.record(v.string(), text);
