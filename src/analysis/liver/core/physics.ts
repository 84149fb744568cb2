/** The physical rules of fat and iron in the liver. Echo times are in ms, fields in tesla, fractions in percent. */
import { clamp } from '../../../base/numbers.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import { tesla } from '../../../dicom/header/fieldStrength.ts';

/** The proton's gyromagnetic ratio, MHz per tesla. */
export const GAMMA = 42.577;
/** Beyond this summed phase error, in degrees, two echoes give too low a fat fraction. */
export const SHIFTED = 37;
/** The decay between two echoes, 1/s, that a liver without iron does not exceed. */
const HIGH_DECAY = (field: number): number => (field > 2.5 ? 110 : 60);
/** Above this R2*, 1/s, a multi-echo fat fraction is not graded. */
export const r2Limit = (field: number): number => (field > 2.5 ? 450 : 300);

/** 0 when unknown. The frequency goes first: the field tag is often rounded, 3 for a magnet of 2.89 T. */
export function fieldOf({ imagingFrequency = 0, field }: Pick<ImageRecord, 'imagingFrequency' | 'field'>): number {
  return imagingFrequency > 5 ? imagingFrequency / GAMMA : tesla(field || 0);
}

/** The cosine of the angle between fat and water: 1 in phase, −1 opposed. */
const fatPhase = (te: number, field: number): number =>
  Math.cos((2 * Math.PI * 3.4 * GAMMA * tesla(field) * te) / 1000);

/** Indexes of the two echoes, and their summed distance in degrees from exact phase and opposition. */
export interface PhasePair {
  op: number;
  ip: number;
  shift: number;
}

const degrees = (cosine: number) => (Math.acos(clamp(cosine, -1, 1)) * 180) / Math.PI;

export function phasePair(tes: readonly number[], field: number): PhasePair | null {
  if (tes.length !== 2 || !(field > 0)) return null;
  const cosines = tes.map((te) => fatPhase(te, field));
  const op = cosines.findIndex((cosine) => cosine < -0.8);
  // The wider margin admits older 1.5 T protocols, whose in-phase echo is at 5.24 ms.
  const ip = cosines.findIndex((cosine) => cosine > 0.6);
  return op < 0 || ip < 0 ? null : { op, ip, shift: 180 - degrees(cosines[op]!) + degrees(cosines[ip]!) };
}

/** The signal fat fraction: valid up to 50 %, and not corrected for T1 or T2*. */
export const fatFraction = (ip: number, op: number): number => (ip > 0 ? ((ip - op) / (2 * ip)) * 100 : NaN);

/** The same with both liver signals taken relative to the spleen's. */
export const spleenFraction = (lip: number, lop: number, sip: number, sop: number): number =>
  sip > 0 && sop > 0 ? fatFraction(lip / sip, lop / sop) : NaN;

export const signalDrop = (ip: number, op: number): number =>
  Number.isFinite(ip) && ip > 0 && Number.isFinite(op) && op >= 0 ? 100 * (1 - op / ip) : NaN;

/** 1/s. */
const pairDecay = (ip: number, op: number, teIp: number, teOp: number): number =>
  ip > 0 && op > 0 && teIp !== teOp ? (1000 * Math.log(op / ip)) / (teIp - teOp) : NaN;

/** The later, in-phase echo is darker than a liver without iron would make it. */
export const showsIron = (ip: number, op: number, teIp: number, teOp: number, field: number): boolean =>
  teOp < teIp && ip < op && pairDecay(ip, op, teIp, teOp) > HIGH_DECAY(field);

export function dualEcho(ip: ArrayLike<number>, op: ArrayLike<number>, { threshold = 0 } = {}) {
  const fraction = new Float32Array(ip.length).fill(NaN);
  const drop = fraction.slice();
  for (let i = 0; i < ip.length; i++) {
    if (!(ip[i]! > threshold)) continue;
    fraction[i] = fatFraction(ip[i]!, op[i]!);
    drop[i] = (1 - op[i]! / ip[i]!) * 100;
  }
  return { fraction, drop };
}

const FAT_OPTION = /^(?:FS[A-Z_]*|SFS|FAT[_ ]?SAT[A-Z_]*|SPAIR|SPIR|CHESS)$/;

/** The values of a multi-valued element, in capitals. */
export const valuesOf = (text: string): string[] => text.split('\\').map((value) => value.trim().toUpperCase());

export function fatSuppressed(
  image: Pick<ImageRecord, 'scanOptions' | 'spectralSuppression' | 'spectralExcitation'>,
): boolean {
  return (
    valuesOf(image.scanOptions).some((option) => FAT_OPTION.test(option)) ||
    /^FAT/i.test(image.spectralSuppression) ||
    /^WATER$/i.test(image.spectralExcitation)
  );
}

/** The PDFF thresholds of Tang A. et al., Radiology 2013;267:422. */
const GRADES = [
  { from: 22.1, grade: 'S3', name: 'выраженный стеатоз' },
  { from: 17.4, grade: 'S2', name: 'умеренный стеатоз' },
  { from: 6.4, grade: 'S1', name: 'лёгкий стеатоз' },
  { from: -Infinity, grade: 'S0', name: 'ниже порога стеатоза' },
] as const;

export const grade = (ff: number) => (Number.isFinite(ff) ? GRADES.find(({ from }) => ff >= from) : undefined);

/** Milligrams of iron per gram of dry liver, or only that it lies `over` the top of the calibration. */
export interface IronEstimate {
  lic?: number;
  over?: number;
  by: string;
}

/** One estimate for each published calibration of this field. */
export function iron(r2s: number, field: number): IronEstimate[] {
  if (!(r2s > 0)) return [];
  const row = (lic: number, by: string, top: number) => (lic > top ? { over: top, by } : { lic: Math.max(0, lic), by });
  if (field > 1.3 && field < 1.7)
    return [row(0.029 * r2s ** 1.014, 'Vetrinsky, 2014', 40), row(-0.16 + 0.02603 * r2s, 'Kollmark, 2023', 40)];
  if (field > 2.8 && field < 3.1) return [row(-0.03 + (field < 2.95 ? 0.014 : 0.01349) * r2s, 'Kollmark, 2023', 26)];
  return [];
}
