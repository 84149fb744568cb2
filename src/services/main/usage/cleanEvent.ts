import { clamp } from '../../../base/numbers.ts';
import type { UsageEvent } from '../../../base/records/program.ts';

const DAY_MS = 86_400_000;
const LONGEST_TRAVEL = 10_000_000;
/** The program's own names look so. Numbers, UIDs, paths and Russian words don't. */
const WORD_LIKE = /^(?=\d*[A-Za-z])[\w-]{1,31}$/;

/** The leading word-like parts of a name, three at most. */
function cleanName(name: unknown): string {
  const parts = String(name).split(':', 3);
  const other = parts.findIndex((part) => !WORD_LIKE.test(part));
  return (other < 0 ? parts : parts.slice(0, other)).join(':');
}

const whole = (value: unknown, most: number) => clamp(Math.round(Number(value)) || 0, 0, most);

/** The events among whatever a page sent or a file held, with nothing left in them that could be recorded data. */
export function cleanEvents(entries: readonly unknown[]): UsageEvent[] {
  return entries
    .filter((entry) => Array.isArray(entry))
    .map(
      ([name, ms, travel, window]): UsageEvent => [
        cleanName(name ?? ''),
        whole(ms, DAY_MS),
        whole(travel, LONGEST_TRAVEL),
        window === 'v' ? 'v' : 'b',
      ],
    )
    .filter(([name]) => name);
}
