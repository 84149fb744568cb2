import * as v from 'valibot';

const textOr = (schema: v.GenericSchema<string>) => v.fallback(schema, '');
const name = textOr(
  v.pipe(
    v.string(),
    v.transform((text) => text.slice(0, 300)),
  ),
);
const spoken = textOr(v.pipe(v.string(), v.trim()));
const flag = v.fallback(v.boolean(), false);

// The doctor's text is refused rather than cut: a draft would put the cut text in its place.
const section = v.object({
  t: name,
  k: v.fallback(v.optional(v.picklist(['concl', 'rec'])), undefined),
  x: v.optional(v.pipe(v.string(), v.maxLength(200_000)), ''),
  own: flag,
  hint: v.fallback(v.optional(v.string()), undefined),
  aliases: v.fallback(v.optional(v.array(name)), undefined),
});

const schema = v.object({
  sections: v.pipe(v.array(section), v.nonEmpty(), v.maxLength(500)),
  said: spoken,
  alt: spoken,
  third: spoken,
  study: name,
  patient: name,
  title: name,
  modality: name,
  group: name,
  tpl: name,
  takes: v.fallback(v.pipe(v.array(v.number()), v.maxLength(12)), []),
  fromSections: flag,
  sectionInputs: v.optional(v.unknown()),
  preview: flag,
  local: flag,
  voiceApproved: flag,
  voiceReviewId: name,
  voiceChoice: name,
});

export type CheckedRequest = v.InferOutput<typeof schema>;

/** A page's `DraftRequest`; null when it has no usable sections. */
export function readRequest(input: unknown): CheckedRequest | null {
  const result = v.safeParse(schema, input);
  return result.success ? result.output : null;
}
