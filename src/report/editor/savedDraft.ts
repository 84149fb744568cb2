/** A draft from a report's file, which may have been edited by hand: what is wrong in it is left out. */
import * as v from 'valibot';
import { isRecord } from '../../base/isRecord.ts';
import type { KeptDraft } from '../../base/records/drafts.ts';

export const soundOnes = <T>(schema: v.GenericSchema<unknown, T>) => {
  const sound = v.transform((list: unknown[]): T[] =>
    list.map((one) => v.safeParse(schema, one)).flatMap((read) => (read.success ? [read.output] : [])),
  );
  return v.fallback(v.pipe(v.array(v.unknown()), sound), () => []);
};
export const orNone = <T>(schema: v.GenericSchema<unknown, T>) => v.fallback(v.optional(schema), undefined);

export const TEXT = v.fallback(v.string(), '');
const TEXTS = soundOnes(v.string());
const FLAG = v.fallback(v.boolean(), false);
const INDEX = v.pipe(v.number(), v.integer());

const WARNINGS = v.object({
  meaning: orNone(v.boolean()),
  review: TEXTS,
  routes: soundOnes(v.object({ from: INDEX, to: INDEX })),
});

const DRAFT = v.object({
  secs: v.record(v.string(), TEXT),
  made: orNone(v.record(v.string(), TEXT)),
  markup: orNone(v.record(v.string(), TEXT)),
  unclear: TEXTS,
  attention: TEXTS,
  removed: TEXTS,
  speechParts: TEXTS,
  suggestions: soundOnes(v.object({ to: INDEX, was: TEXT, now: TEXT })),
  doubts: soundOnes(v.object({ to: INDEX, text: TEXT, maybe: TEXT, heard: TEXT, why: TEXT, in: TEXT })),
  fixed: soundOnes(v.object({ was: TEXT, now: TEXT })),
  replaced: soundOnes(v.object({ was: TEXT, now: TEXT })),
  warn: v.fallback(WARNINGS, () => v.parse(WARNINGS, {})),
  ext: v.fallback(v.custom<KeptDraft['ext']>(isRecord), () => ({})),
  base: orNone(v.array(v.looseObject({ t: v.string(), x: v.string(), own: v.boolean() }))),
  checked: FLAG,
  local: FLAG,
  concl: TEXT,
  said: TEXT,
  rawBase: orNone(v.string()),
  ownConcl: orNone(v.string()),
  impressionInput: orNone(v.union([v.string(), v.literal(false)])),
  impressionEdited: orNone(v.boolean()),
});

export function readKeptDraft(saved: unknown): KeptDraft | null {
  const read = v.safeParse(DRAFT, saved);
  return read.success ? read.output : null;
}
