/** When the phases of a dynamic series were taken. */
import type { ImageRecord } from '../../base/records/images.ts';
import { areDistinct, smallest } from './lists.ts';

const DAY = 86_400;

type Phase = { images: ImageRecord[] };

/** Seconds since midnight of a time that is held as the number hhmmss.ffffff. */
function tmSeconds(t: number): number {
  return Math.floor(t / 10_000) * 3600 + (Math.floor(t / 100) % 100) * 60 + (t % 100);
}

/**
 * From one time of day to another, the short way round the clock: no series takes half a day, but some go on past
 * midnight, and the scanner may give all their images one date.
 */
export function secondsBetween(from: number, to: number): number {
  const seconds = to - from;
  return Math.abs(seconds) > DAY / 2 ? seconds - Math.sign(seconds) * DAY : seconds;
}

/** The order in which images were taken; those that don't tell their time come first. */
export function byClock({ acquisitionTime: a }: ImageRecord, { acquisitionTime: b }: ImageRecord): number {
  if (a === undefined || b === undefined) return Number(a !== undefined) - Number(b !== undefined);
  return secondsBetween(tmSeconds(b), tmSeconds(a));
}

/** In seconds since midnight; nothing when an image doesn't tell its time. */
export function startOf({ images }: Phase): number | undefined {
  const times = images.map(({ acquisitionTime }) => acquisitionTime);
  if (!times.length || times.includes(undefined)) return undefined;
  return (times as number[]).map(tmSeconds).reduce((first, time) => (secondsBetween(first, time) < 0 ? time : first));
}

/** Starts in their order, counted on past midnight. */
export function pastMidnight(starts: number[]): number[] {
  let last = Number.NEGATIVE_INFINITY;
  return starts.map((start) => {
    last = start < last ? start + Math.ceil((last - start) / DAY) * DAY : start;
    return last;
  });
}

/**
 * Seconds from the first phase after contrast, or null when the files don't tell. A dynamic series starts with a
 * phase before contrast; subtractions have none, and some CTs.
 */
export function phaseTimes(phases: Phase[], isNative: boolean): number[] | null {
  const reference = isNative ? 1 : 0;
  const starts = phases.map(startOf);
  if (areDistinct(starts) && inCourse(starts)) {
    const course = pastMidnight(starts);
    return course.map((start) => start - (course[reference] ?? 0));
  }
  return triggerTimes(phases, reference);
}

/** A step back by less than half a day is no midnight: these times don't belong to phases in this order. */
export function inCourse(starts: number[]): boolean {
  return starts.every((start, i) => i === 0 || start > starts[i - 1]! || starts[i - 1]! - start > DAY / 2);
}

/** The phase before contrast often has no trigger time: it is put one interval before the next. */
function triggerTimes(phases: Phase[], reference: 0 | 1): number[] | null {
  const [first, ...later] = phases.map(({ images }) => {
    const time = smallest(images, (image) => image.triggerTime);
    return time === undefined ? undefined : time / 1000;
  });
  if (later.length < 2 || !areDistinct(later)) return null;
  const [second, third] = later as [number, number];
  const interval = third - second;
  const base = reference === 1 ? second : (first ?? second - interval);
  const times = later.map((time) => time - base);
  const start = first === undefined ? undefined : first - base;
  if (reference === 0) return [start ?? 0, ...times];
  return [start !== undefined && start < 0 ? start : -interval, ...times];
}
