/** What the vessel analysis and the main process exchange. */

import type { DownloadProgress } from './cardiac.ts';
import type { PatientPoint, Vector } from './points.ts';

export const MEASURE_KINDS = ['stenosis', 'aneurysm', 'length', 'angle', 'plaque', 'wall', 'evar'] as const;
type MeasureKind = (typeof MEASURE_KINDS)[number];

export interface VesselMeasure {
  kind: MeasureKind;
  /** The two levels as section indices, `a` nearer the line's start. */
  a: number;
  b: number;
  /** The section that it points to: the narrowest, the widest. */
  at?: number;
  /** How far from the line's start that is: it tells several measures apart in another study. Files of earlier versions lack it. */
  mm?: number;
  /** The curve key of the line that it was made on. */
  key: string;
  /** What is compared with earlier studies. */
  value?: number;
  unit?: string;
  label: string;
  /** The full text. */
  line: string;
  /** The level that was clicked first. */
  first?: number;
  /** The ends of an outer diameter. */
  pts?: [PatientPoint, PatientPoint];
}

export type VesselGroup = 'artery' | 'vein';

/** A straight piece of a line through an occlusion. */
export type Bridge = [from: PatientPoint, to: PatientPoint];

/** Section indices: the lower renal artery, the start of the aneurysm, the aortic bifurcation. */
export type StentPoints = Partial<Record<'renal' | 'start' | 'bif', number>>;

/** The axes of a section turn with the straightened view, so the radii come with those they were drawn in. */
export type ContourEdit = [section: number, radii: number[], plane?: { centre: PatientPoint; u: Vector; v: Vector }];

export interface StoredVessel {
  name: string;
  /** Its name in the patient's other studies, by the doctor or the model: a numbered name tells of no vessel. */
  sameAs?: string;
  /** Found by the model. */
  auto?: boolean;
  group?: VesselGroup;
  checked?: boolean;
  pts: PatientPoint[];
  bridges: Bridge[];
  measures: VesselMeasure[];
  edits: ContourEdit[];
  evar?: StentPoints;
  /**
   * Its result in the report, and where the section lay that was on the screen when it was put there. Earlier versions kept the
   * number of that section.
   */
  report?: { source: string; place?: PatientPoint; section?: number };
}

export interface VesselsMeta {
  /** Empty for an anonymous study. */
  patient: string;
  study: string;
  /** YYYYMMDD or empty. */
  date: string;
}

export interface VesselsResult {
  meta: VesselsMeta;
  region: string;
  /** Vessels that the last search did not find. */
  missing: string[];
  cur: number;
  /** Those of the current vessel. */
  evar: StentPoints;
  vessels: StoredVessel[];
}

export interface VesselsHistoryEntry {
  meta: Partial<VesselsMeta>;
  vessels: { name: string; measures: { kind: string; mm?: number; value?: number; unit?: string }[] }[];
}

export const VESSEL_MODELS = ['3mm', '1.5mm', 'chambers'] as const;
export type VesselModelName = (typeof VESSEL_MODELS)[number];

export interface VesselModelStatus {
  installed: boolean;
  /** The add-on for the heart's chambers is installed. */
  heart: boolean;
  /** The maker has published what is missing. */
  downloadable: { vessels: boolean; heart: boolean };
  platform: string;
}

export interface VesselSegmentation {
  /** For each sample its class's place among those asked for, from 1; 0 for none of them. */
  labels: Uint8Array;
  ms: number;
}

export type VesselModelProgress = DownloadProgress | { step: number; of: number };
