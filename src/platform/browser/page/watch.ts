/**
 * Tells the main process how a window stands. It runs in a world of its own beside the page's, in pages without a
 * bridge as well.
 */
import type { WindowReport } from '../windowReport.ts';

/** Exists in this world only. */
declare const reportToQuillora: (report: string) => void;

/** Windows are moved without any event in the page. */
const LOOK_EVERY_MS = 500;

function watchWindow(): void {
  let last = '';
  function report(): void {
    const now: WindowReport = {
      hasFocus: document.hasFocus(),
      width: innerWidth,
      height: innerHeight,
      place: [screenX, screenY, outerWidth, outerHeight],
    };
    const text = JSON.stringify(now);
    if (text === last) return;
    last = text;
    reportToQuillora(text);
  }
  for (const event of ['focus', 'blur', 'resize']) addEventListener(event, report);
  document.addEventListener('visibilitychange', report);
  setInterval(report, LOOK_EVERY_MS);
  report();
}

// The empty page that a window begins with has nobody to tell.
if (window === window.top && location.href !== 'about:blank') {
  watchWindow();
  // Lets the main process decide whether the window closes.
  addEventListener('beforeunload', (event) => event.preventDefault());
}
