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

export function classify({ signal, times, region, formatTime }: Course): Verdict {
  const native = signal[0]!;
  if (!(native > 0) || !signal.every(Number.isFinite))
    return { findings: [T('нет данных во всех фазах (срез есть не во всех фазах)')] };
  if (signal.length === 1) return { findings: [T('одна фаза')] };
  const last = signal.length - 1;
  const enhancement = (phase: number) => changeInPercent(native, signal[phase]!);
  const lateChangeFrom = (phase: number) => changeInPercent(signal[phase]!, signal[last]!);
  const peak = highestPhase(signal);
  const when = times ? formatTime(times[peak]!) : T(`фаза ${peak + 1}`);
  const peakText = T(`пик ${percent(enhancement(peak))} (${when})`);
  if (region !== 'breast')
    return {
      findings: peak === last ? [peakText] : [peakText, T(`последняя фаза ${percent(lateChangeFrom(peak))} к пику`)],
    };

  const sinceContrast = (phase: number) => (times ? times[phase]! - times[1]! : 0);
  const early = highestPhase(signal, (phase) => sinceContrast(phase) <= EARLY_SECONDS);
  const numbers = [T(`раннее усиление ${percent(enhancement(early))}`), peakText];
  const untyped = (why: string) => ({ findings: [...numbers, why] });
  if (enhancement(peak) < THRESHOLD) return untyped(T('пик меньше 10% от нативной фазы, тип не определяется'));
  if (!times) return untyped(T('тип кривой не определён: нет времени фаз'));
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
