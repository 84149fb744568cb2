/** Gathers what changed in a view, so that at most one packet a frame goes to the other monitor. */
import type { MonitorView } from '../../../base/records/monitors.ts';

const PARTS = ['slices', 'wl', 'zoom'] as const;
type PartName = (typeof PARTS)[number];

/** What is told besides is no change by itself. */
const textOf = (part: MonitorView[PartName]) =>
  part && JSON.stringify({ ...part, others: undefined, whole: undefined });

export interface Change {
  /** Also what has not changed. */
  all?: boolean;
  /** The doctor moves this viewport by itself: only its brightness is shared. */
  solo?: boolean;
  pan?: [dx: number, dy: number];
}

export function createViewOutbox(send: (view: MonitorView) => void) {
  /** Each part as the other monitor knows it. */
  const known: Partial<Record<PartName, string>> = {};
  let pending: MonitorView = {};
  let scheduled = false;
  /** The brightness that a preset gives once its pixels come is the series' own, not a change by the doctor. */
  let awaitsLevel = false;

  function flush(): void {
    const view = pending;
    pending = {};
    scheduled = false;
    if (Object.keys(view).length) send(view);
  }

  function post(parts: MonitorView, { all = false, solo = false, pan }: Change = {}): void {
    for (const name of PARTS.filter((one) => parts[one])) {
      const text = textOf(parts[name]);
      const silent = name === 'wl' ? awaitsLevel : solo;
      if (silent && !all) delete pending[name];
      else if (all || text !== known[name]) Object.assign(pending, { [name]: parts[name] });
      // The other studies follow a moment after the one that is scrolled.
      else if (name === 'slices' && pending.slices) pending.slices.others = parts.slices!.others;
      known[name] = text;
    }
    if (parts.wl) awaitsLevel = false;
    // Asked for the whole view, it sends the brightness when that is there.
    else if (all) [awaitsLevel, known.wl] = [false, undefined];
    const [x, y] = pending.pan ?? [0, 0];
    if (pan && parts.zoom && !solo) pending.pan = [x + pan[0], y + pan[1]];
    if (scheduled || !Object.keys(pending).length) return;
    scheduled = true;
    requestAnimationFrame(flush);
  }

  /**
   * From now on only what differs from these parts is sent. With `before`, the parts as they were until the other monitor
   * changed them, what it left alone still goes out: the doctor may have moved it in the same frame.
   */
  function remember(parts: MonitorView, presetPending = false, before?: MonitorView): void {
    for (const name of PARTS) {
      const text = textOf(parts[name]);
      if (before && text === textOf(before[name])) continue;
      known[name] = text;
      delete pending[name];
      if (name === 'zoom') delete pending.pan;
    }
    awaitsLevel = presetPending;
  }

  return { post, remember };
}
