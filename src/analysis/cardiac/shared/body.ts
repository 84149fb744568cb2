/** Height and weight belong to a study: every cardiac window of it shows and edits the same two values. */
import { type ImageRecord, UNKNOWN_UID } from '../../../base/records/images.ts';
import type { StudyRecord } from '../../../base/records/series.ts';
import { readStored, writeStored } from './storage.ts';

export type BodyField = 'height' | 'weight';
/** Centimetres and kilograms; empty when unknown. */
export type Body = Record<BodyField, number | ''>;
type Study = StudyRecord | string;

const PREFIX = 'quillora.vurare.body.v1.';
const FIELDS = {
  height: { recorded: 'patientSize', unit: /\s*(?:см|cm|м|m)\.?$/i },
  weight: { recorded: 'patientWeight', unit: /\s*(?:кг|kg)\.?$/i },
} as const;
const NAMES = Object.keys(FIELDS) as BodyField[];

/** For studies without a UID, and while the storage refuses. */
const inMemory = new WeakMap<StudyRecord, Partial<Record<BodyField, string>>>();

function keyOf(study: Study, field: BodyField): string | undefined {
  const uid = typeof study === 'string' ? study : study.uid;
  return uid && uid !== UNKNOWN_UID ? `${PREFIX}${encodeURIComponent(uid)}.${field}` : undefined;
}

function normalise(field: BodyField, value: unknown): number | '' {
  const text = String(value).trim().replace(FIELDS[field].unit, '').replace(',', '.');
  const number = /^(\d+\.?\d*|\.\d+)$/.test(text) ? Number(text) : 0;
  if (!(number > 0 && Number.isFinite(number))) return '';
  // Nobody is under 3 cm tall: these are metres.
  return field === 'height' && number < 3 ? Number((number * 100).toPrecision(14)) : number;
}

/** An empty text means that the doctor cleared the field. */
function storedText(study: Study, field: BodyField): string | undefined {
  const key = keyOf(study, field);
  const unstored = typeof study === 'string' ? undefined : inMemory.get(study)?.[field];
  return unstored ?? (key ? (readStored(key) ?? undefined) : undefined);
}

function recordedValue(study: StudyRecord, field: BodyField): number | '' {
  for (const series of new Set(study.series.flatMap((one) => [one, ...(one.phases ?? [])])))
    for (const image of series.images) {
      const recorded = image[FIELDS[field].recorded];
      const value = recorded && normalise(field, recorded);
      if (value) return value;
    }
  return '';
}

function currentValue(study: Study, field: BodyField): number | '' {
  const text = storedText(study, field);
  if (text !== undefined) return normalise(field, text);
  return typeof study === 'string' ? '' : recordedValue(study, field);
}

export const VurareBody = {
  read: (study: Study): Body => ({ height: currentValue(study, 'height'), weight: currentValue(study, 'weight') }),

  set(study: Study, field: BodyField, typed: unknown): number | '' {
    const value = normalise(field, typed);
    const key = keyOf(study, field);
    const stored = key && writeStored(key, String(value));
    if (typeof study !== 'string')
      inMemory.set(study, { ...inMemory.get(study), [field]: stored ? undefined : String(value) });
    return value;
  },

  /** Takes over what the doctor typed into an older saved result, where it differs from the images. */
  migrate(study: Study, old: Partial<Record<BodyField, unknown>>, firstImage: ImageRecord): void {
    for (const field of NAMES) {
      if (old[field] === undefined || storedText(study, field) !== undefined) continue;
      const recorded = normalise(field, firstImage[FIELDS[field].recorded]);
      const typed = normalise(field, old[field]);
      if (typed !== (recorded && Math.round(recorded))) VurareBody.set(study, field, typed);
    }
  },

  /** Square metres by Mosteller; NaN without both values. */
  bsa({ height, weight }: Body): number {
    return Number(height) > 0 && Number(weight) > 0 ? Math.sqrt((Number(height) * Number(weight)) / 3600) : Number.NaN;
  },

  /** Whether another window changed this study's values. */
  onChange(study: Study, { storageArea, key }: Pick<StorageEvent, 'storageArea' | 'key'>): boolean {
    if (storageArea && storageArea !== localStorage) return false;
    return !key || NAMES.some((field) => key === keyOf(study, field));
  },

  text: (value: number | string | null | undefined): string => String(value ?? '').replace('.', ','),
};
