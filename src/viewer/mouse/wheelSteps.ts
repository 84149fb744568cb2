/**
 * How many slices one wheel event moves: never more than one. A wheel with clicks moves one slice a click; the small
 * events of a trackpad or a touch mouse are summed up to the distance that the doctor's wheel speed asks for.
 */

/** Pixels of wheel distance for one slice; 0 takes every event for a slice. No more than a click of a wheel gives. */
const SPEEDS: Readonly<Record<string, number>> = { fast: 0, normal: 12, slow: 24, slowest: 40 };

/** After a longer rest the finger begins anew. */
const PAUSE_MS = 500;
/** The unit of a wheel event's distance; the others are lines and pages. */
const PIXELS = 0;

export type WheelTurn = Pick<WheelEvent, 'deltaX' | 'deltaY' | 'deltaMode' | 'timeStamp'>;

/** Each viewport has its own sum. */
export function create() {
  let sum = 0;
  let last = Number.NEGATIVE_INFINITY;

  function reset(): void {
    sum = 0;
    last = Number.NEGATIVE_INFINITY;
  }

  function feed({ deltaX, deltaY, deltaMode, timeStamp }: WheelTurn, speed: string): -1 | 0 | 1 {
    const distance = deltaY || deltaX;
    if (!distance) return 0;
    const direction = distance > 0 ? 1 : -1;
    const threshold = SPEEDS[speed] ?? 0;
    if (deltaMode !== PIXELS || !threshold) {
      reset();
      return direction;
    }

    if (timeStamp - last > PAUSE_MS || Math.sign(sum) !== direction) sum = 0;
    last = timeStamp;
    sum += distance;
    const size = Math.abs(sum);
    if (size < threshold) return 0;
    // The rest lets the next slice come sooner, but none comes once the finger has stopped.
    sum = direction * Math.min(size - threshold, threshold / 2);
    return direction;
  }

  return { feed, reset };
}
