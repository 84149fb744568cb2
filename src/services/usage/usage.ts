/** A window's side of the usage reports: it asks the question once, and records after a yes. */
import type { UsageEvent } from '../../base/records/program.ts';
import { isCovered } from '../../kit/dialogs/whenFree.ts';
import { hotkeys } from '../../kit/hotkeys/hotkeys.ts';
import { loadPref } from '../../kit/preferences/preferences.ts';
import { clickName } from './clickName.ts';
import { createRecorder, type Recorder } from './recorder.ts';
import { showUsageCard } from './usageCard.ts';

const TYPED_INTO = 'input, textarea, [contenteditable]';
const FLUSH_MS = 15_000;
const FIRST_ASK_MS = 2000;
const ASK_AGAIN_MS = 2500;

/** The field that the doctor typed into or clicked last. */
let field: EventTarget | null = null;
for (const type of ['input', 'click'])
  addEventListener(
    type,
    ({ target }) => {
      field = target;
    },
    { capture: true, passive: true },
  );

/**
 * The question never lies over the first hour's cards, nor over anything that the doctor has opened, and takes the
 * keyboard from nobody who writes.
 */
const isFree = () =>
  !isCovered() &&
  loadPref('osr_tutor_state', '') !== 'run' &&
  !(field === document.activeElement && (field as Element)?.matches(TYPED_INTO));

function listen(recorder: Recorder): void {
  const watching = { capture: true, passive: true };
  addEventListener('pointermove', ({ screenX, screenY }) => recorder.moved(screenX, screenY), watching);
  addEventListener(
    'click',
    ({ target, clientX, clientY }) => {
      if (!recorder.on || !(target instanceof Element) || target.closest('.usage-card')) return;
      if (!(target instanceof HTMLCanvasElement)) recorder.clicked(clientX, clientY);
      recorder.action(clickName(target));
    },
    watching,
  );
  for (const type of ['error', 'unhandledrejection']) addEventListener(type, recorder.failed);
  if (PerformanceObserver.supportedEntryTypes.includes('longtask'))
    new PerformanceObserver((tasks) => {
      for (const { duration } of tasks.getEntries()) recorder.longTask(duration);
    }).observe({ type: 'longtask' });

  // Keys are never listened to: only what the table of hotkeys made of them is noted.
  const { match } = hotkeys;
  hotkeys.match = (event, scope) => {
    const action = match(event, scope);
    if (action) recorder.action(`key:${action}`);
    return action;
  };
}

export function startUsage(windowKind: UsageEvent[3]): void {
  const recorder = createRecorder(windowKind);
  listen(recorder);
  api.usage.onShare(recorder.setOn);

  function flush(): void {
    const events = recorder.take();
    if (events.length) api.usage.events(events);
  }
  setInterval(flush, FLUSH_MS);
  addEventListener('pagehide', flush);

  async function ask(): Promise<void> {
    const info = await api.usage.info();
    recorder.setOn(info?.share === true);
    if (!info?.ask) return;
    // A hidden window asks once it is seen; one that lost the question to another stops when that is answered.
    if (isFree() && (await api.usage.claim()) && isFree()) showUsageCard();
    else setTimeout(ask, ASK_AGAIN_MS);
  }
  setTimeout(ask, FIRST_ASK_MS);
}
