/** An analysis as the results store keeps it. */
import * as v from 'valibot';
import type { CardiacRecord } from '../../../../base/records/cardiac.ts';
import { CELLS } from '../core/labels.ts';
import { LEGACY_PREPROCESSING } from '../core/modelInput.ts';
import { PointSchema, StoredSettings } from '../enhancement/settings.ts';
import { type Analysis, applyBasalRule, KEY_PHASES, outlinedPhases } from './analysis.ts';

const number = v.number();
const flag = v.optional(v.boolean());
const typed = v.optional(v.union([number, v.string()]));
const text = v.optional(v.string());
const byIndex = <S extends v.GenericSchema>(schema: S) => v.nullish(v.record(v.string(), schema), () => ({}));

export const StoredAnalysis = v.object({
  preprocessing: v.nullish(v.string(), LEGACY_PREPROCESSING),
  nt: number,
  nz: number,
  cx0: number,
  cy0: number,
  lock: v.nullish(v.object({ ed: number, es: number, rved: number, rves: number, manual: flag }), null),
  thresh: v.fallback(v.array(v.string()), () => []),
  bounds: byIndex(v.object({ base: number, apex: number, baseSet: flag, apexSet: flag })),
  ins: byIndex(v.tuple([PointSchema, PointSchema])),
  over: byIndex(v.array(v.tuple([number, v.boolean()]))),
  auto: byIndex(v.array(number)),
  draft: flag,
  untouched: flag,
  patient: v.nullish(v.object({ hr: typed, sex: text, age: text, height: typed, weight: typed }), () => ({})),
  lge: v.nullish(StoredSettings),
  /** The first image of each. Older records don't name them. */
  slices: v.optional(v.array(v.string())),
});

export function recordOf(a: Analysis): CardiacRecord {
  const { preprocessing, nt, nz, lock, labels, bounds, ins, patient, draft, untouched, lge } = a;
  return {
    ...{ preprocessing, nt, nz, lock, labels, bounds, ins, patient, draft, untouched },
    cx0: a.crop[0],
    cy0: a.crop[1],
    slices: a.stacks[0]!.images.map(({ sopUid }) => sopUid),
    thresh: [...a.thresh],
    over: Object.fromEntries(Object.entries(a.over).map(([t, words]) => [t, [...words]])),
    // The basal rule judges the model's contours. Applied anew to corrected ones, it would change the numbers.
    auto: a.auto,
    ...(lge && { lge }),
  };
}

export interface Restored {
  /** Something is stored that could not be taken over whole. */
  failed: boolean;
  /** When the contours were saved. */
  saved?: number;
  /** Slices that weren't there then. */
  later?: number[];
  body?: { height?: unknown; weight?: unknown };
}

/** Fills a new analysis from its record. */
export function restoreFrom(a: Analysis, record: CardiacRecord): Restored {
  const { success, output: stored } = v.safeParse(StoredAnalysis, record);
  if (!success) return { failed: true };
  const { hr = a.patient.hr, sex = a.patient.sex, age = a.patient.age, ...body } = stored.patient;
  if (stored.nt !== a.nt || stored.nz !== a.nz || record.labels.length !== a.nt) return { failed: true, body };

  const { preprocessing, bounds, ins, auto, lock } = stored;
  Object.assign(a, { preprocessing, bounds, ins, auto });
  a.labels = record.labels.map((labels) => (labels?.length === CELLS * a.nz ? labels : null));
  a.crop = [stored.cx0, stored.cy0];
  a.draft = !!stored.draft;
  // Older records don't tell; a rough draft is not taken for checked without a sign of it.
  a.untouched = stored.untouched ?? a.draft;
  a.lock = lock && KEY_PHASES.every((name) => a.labels[lock[name]]) ? lock : null;
  a.thresh = new Set(stored.thresh);
  a.over = Object.fromEntries(Object.entries(stored.over).map(([t, words]) => [t, new Map(words)]));
  a.patient = { ...a.patient, hr, sex, age };
  if (a.lge && stored.lge) a.lge = stored.lge;
  for (const t of outlinedPhases(a)) if (!a.auto[t]) applyBasalRule(a, t);
  return { failed: record.labels.some((labels, t) => labels && !a.labels[t]), saved: Number(record.saved), body };
}
