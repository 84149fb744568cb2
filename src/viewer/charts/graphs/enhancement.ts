/** What the signal of a region over the phases of a dynamic says. */
import type { ImageRecord } from '../../../base/records/images.ts';
import { T } from '../../../i18n/language.ts';

export type BodyRegion = 'breast' | 'prostate' | 'other';

export function bodyRegionOf(image: Pick<ImageRecord, 'bodyPart' | 'studyDesc'>, seriesDesc: string): BodyRegion {
  const names = `${image.studyDesc} ${seriesDesc}`;
  if (image.bodyPart.includes('BREAST') || /breast|mamm|молоч|маммо/i.test(names)) return 'breast';
  return image.bodyPart.includes('PROSTAT') || /prostat|простат/i.test(names) ? 'prostate' : 'other';
}

/** Seconds after the first phase with contrast that the early phase lasts. */
const EARLY_SECONDS = 120;
/** Percent: a smaller enhancement gets no type, and a smaller late change is a plateau. */
const THRESHOLD = 10;

export const changeInPercent = (from: number, to: number): number => ((to - from) * 100) / from;

/** Halves round away from zero. */
const percent = (value: number) => `${Math.sign(value) * Math.round(Math.abs(value))}%`;

export interface Course {
  /** The mean in each phase; the first is the native one. */
  signal: readonly number[];
  /** Seconds; null when the files don't tell. */
  times: readonly number[] | null;
  region: BodyRegion;
  /** In Hounsfield units: a difference tells, and no share of a number that may be 0 or below. */
  isCt?: boolean;
  formatTime(seconds: number): string;
}

export interface Verdict {
  /** The curve's type, for the breast only. */
  type?: string;
  findings: string[];
}

function typeOf(lateChange: number): string {
  if (lateChange > THRESHOLD) return T('тип I (нарастающий)');
  return lateChange < -THRESHOLD ? T('тип III (вымывание)') : T('тип II (плато)');
}

/** Of the phases with contrast that `counts` lets through, the first with the highest signal. */
function highestPhase(signal: readonly number[], counts: (phase: number) => boolean = () => true): number {
  return signal.reduce((best, value, phase) => (phase > 1 && counts(phase) && value > signal[best]! ? phase : best), 1);
}

/** From one phase to another: "+64 HU" or "64%". */
export function changeText(from: number, to: number, isCt: boolean): string {
  if (!isCt) return percent(changeInPercent(from, to));
  const change = Math.round(to - from);
  return `${change > 0 ? '+' : ''}${change} HU`;
}

export function classify({ signal, times, region, isCt = false, formatTime }: Course): Verdict {
  const native = signal[0]!;
  if (!signal.every(Number.isFinite)) return { findings: [T('нет данных во всех фазах (срез есть не во всех фазах)')] };
  if (!isCt && native <= 0) return { findings: [T('в первой фазе нет сигнала, усиление не посчитано')] };
  if (signal.length === 1) return { findings: [T('одна фаза')] };
  const last = signal.length - 1;
  const enhancement = (phase: number) => changeInPercent(native, signal[phase]!);
  const lateChangeFrom = (phase: number) => changeInPercent(signal[phase]!, signal[last]!);
  // A CT may begin with the arterial phase.
  const peak = isCt && signal.every((value) => value <= native) ? 0 : highestPhase(signal);
  const when = times ? formatTime(times[peak]!) : T(`фаза ${peak + 1}`);
  const change = (from: number, to: number) => changeText(signal[from]!, signal[to]!, isCt);
  const peakText = peak ? T(`пик ${change(0, peak)} (${when})`) : T('пик в первой фазе');
  if (region !== 'breast' || isCt)
    return { findings: peak === last ? [peakText] : [peakText, T(`последняя фаза ${change(peak, last)} к пику`)] };

  const isFlat = enhancement(peak) < THRESHOLD;
  const flat = T('пик меньше 10% от нативной фазы, тип не определяется');
  if (!times) return { findings: [peakText, isFlat ? flat : T('тип кривой не определён: нет времени фаз')] };
  const sinceContrast = (phase: number) => times[phase]! - times[1]!;
  const early = highestPhase(signal, (phase) => sinceContrast(phase) <= EARLY_SECONDS);
  const numbers = [T(`раннее усиление ${change(0, early)}`), peakText];
  const untyped = (why: string) => ({ findings: [...numbers, why] });
  if (isFlat) return untyped(flat);
  if (sinceContrast(last) < EARLY_SECONDS)
    return untyped(
      T(
        `тип кривой не определён: последняя фаза снята через ${Math.round(sinceContrast(last))} с после первой фазы с контрастом, нужна отсроченная фаза позже 2 мин`,
      ),
    );
  const late = lateChangeFrom(early);
  const signed = (late > 0 ? '+' : '') + percent(late);
  return { type: typeOf(late), findings: [...numbers, T(`отсроченная фаза ${signed} к раннему пику`)] };
}
