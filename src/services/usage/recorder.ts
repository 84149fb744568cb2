/** Turns what happens in a window into usage events. While it is off it looks at nothing. */
import type { UsageEvent } from '../../base/records/program.ts';

const SLOW_MS = 300;
/** Three clicks this close in place and time: something did not answer. */
const BURST = { clicks: 3, px: 12, ms: 700 };

const firstParts = (name: string, count: number) => name.split(':', count).join(':');

export function createRecorder(windowKind: UsageEvent[3], now = () => performance.now()) {
  let on = false;
  let buffer: UsageEvent[] = [];
  // The latest action and its time; the next pause is counted from here.
  let last = { name: 'start', at: now() };
  let travel = 0;
  let pointer: { x: number; y: number } | null = null;
  let burst = { count: 0, x: 0, y: 0, at: 0 };

  function note(name: string, ms: number): void {
    if (on) buffer.push([name, Math.round(ms), Math.round(travel), windowKind]);
  }

  function action(name: string): void {
    if (!on || !name) return;
    // Must come before the two resets below, since it uses the old time and the travel so far.
    note(name, now() - last.at);
    last = { name, at: now() };
    travel = 0;
  }

  return {
    get on() {
      return on;
    },
    setOn(wanted: boolean): void {
      // Setting the same value again must not throw away waiting events.
      if (wanted === on) return;
      // Set before the "start" note, which is written only while on. Turning off runs the same
      // resets and so drops what was not taken.
      on = wanted;
      buffer = [];
      last = { name: 'start', at: now() };
      travel = 0;
      pointer = null;
      note('start', 0);
    },
    action,
    moved(x: number, y: number): void {
      if (!on) return;
      if (pointer) travel += Math.abs(x - pointer.x) + Math.abs(y - pointer.y);
      pointer = { x, y };
    },
    clicked(x: number, y: number): void {
      const isNear = Math.max(Math.abs(x - burst.x), Math.abs(y - burst.y)) < BURST.px;
      // Compares with the previous click, not the first of the burst.
      burst = { count: isNear && now() - burst.at < BURST.ms ? burst.count + 1 : 1, x, y, at: now() };
      // Equality gives one event a burst, however long it gets. After "menu:slab:mip" it is
      // "repeat:menu:slab".
      if (burst.count === BURST.clicks) action(firstParts(`repeat:${last.name}`, 3));
    },
    longTask(ms: number): void {
      // "menu:slab:mip" becomes "slow:slab". It is noted without becoming the latest action, so
      // the running pause and travel go on.
      if (ms >= SLOW_MS) note(firstParts(`slow:${last.name.replace(/^(menu|tool|btn|key|slow):/, '')}`, 2), ms);
    },
    failed: () => note('err', 0),
    /** The events that were not sent yet. */
    take: (): UsageEvent[] => buffer.splice(0),
  };
}

export type Recorder = ReturnType<typeof createRecorder>;
