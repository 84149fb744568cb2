/** What the doctor can do with a viewport's header. */
import { use } from '../../../kit/registry.ts';
import { app } from '../app.ts';
import { setActive } from '../grid/activeViewport.ts';
import { toggleMaximize } from '../grid/enlarging.ts';
import { refreshUi } from '../redraw.ts';
import type { Viewport } from '../viewport.ts';

/** A touch pad reports many small steps, and after a pause a new movement begins. */
const WHEEL_PAUSE_MS = 220;
/**
 * Least sum of pixel deltas for one step: deltas of 5, 5 and 5 add up to 15 and step on the third
 * event.
 */
const WHEEL_PIXELS = 12;

export function bindHeader(viewport: Viewport): void {
  const { head, comparePicker, parts } = viewport;
  // The target may be an icon inside a button, so its ancestors are searched too.
  const inButton = (target: EventTarget | null) => (target as Element).closest('button') !== null;
  head.addEventListener('mousedown', ({ target }) => {
    if (inButton(target) || app.active === viewport) return;
    setActive(viewport);
    refreshUi();
  });
  comparePicker.addEventListener('click', () => use('openHeaderSeriesMenu')?.(viewport));
  comparePicker.addEventListener('wheel', memberWheel(viewport), { passive: false });
  // Keeps the press from handlers further up, so closing a viewport doesn't first make it the
  // active one.
  for (const button of [parts.enlarge, parts.close])
    button.addEventListener('mousedown', (event) => event.stopPropagation());
  parts.close.addEventListener('click', () => use('closeViewport')?.(viewport));
  // The press was stopped above, so the viewport is made active here. An empty one becomes active
  // but is not enlarged.
  parts.enlarge.addEventListener('click', () => {
    setActive(viewport);
    if (viewport.series) toggleMaximize(viewport);
  });
}

/** The wheel over the series picker goes through phases, b-values, echoes or blocks. */
function memberWheel(viewport: Viewport): (event: WheelEvent) => void {
  let sum = 0;
  let last = 0;
  return (event) => {
    const group = use('headerSeriesGroup')?.(viewport);
    // Returns before preventDefault, so in a comparison or with Ctrl or Meta held the browser
    // keeps its own wheel action.
    if (!group || app.compare || event.ctrlKey || event.metaKey) return;
    event.preventDefault();
    const delta = event.deltaY || event.deltaX;
    // A change of direction also starts afresh: after a sum of 8, a delta of -3 gives a negative
    // product, and the new sum is -3, not 5.
    if (event.timeStamp - last > WHEEL_PAUSE_MS || delta * sum < 0) sum = 0;
    last = event.timeStamp;
    sum += delta;
    // Wheels that report lines or pages step on each event that has a delta.
    if (!delta || (event.deltaMode === WheelEvent.DOM_DELTA_PIXEL && Math.abs(sum) < WHEEL_PIXELS)) return;
    const current = group.members.indexOf(group.current ?? viewport.series!);
    // One step at most, however large the sum. Past either end there is no member and the series
    // stays.
    const member = group.members[current + Math.sign(sum)];
    sum = 0;
    if (member) use('selectHeaderSeries')?.(viewport, member);
  };
}
