import type { Devtools } from './devtools.ts';

const BEAT_MS = 5000;
/** Beats without an answer; no honest work of a page takes that long at a stretch. */
const SILENT_BEATS = 3;

/**
 * Tells when a page has stopped answering, again after twice the time and so on, and when it answers again. The browser
 * itself says nothing while the devtools are open. Gives what ends the watch.
 */
export function watchHeartbeat(page: Devtools, answers: (on: boolean) => void): () => void {
  let asked = false;
  let silent = 0;
  let ended = false;

  function answered(): void {
    if (ended) return;
    asked = false;
    if (silent >= SILENT_BEATS) answers(true);
    silent = 0;
  }

  // Beats are counted, not time: a computer that slept has missed none.
  const timer = setInterval(() => {
    if (asked) {
      silent += 1;
      if (Number.isInteger(Math.log2(silent / SILENT_BEATS))) answers(false);
      return;
    }
    asked = true;
    // A page that left meanwhile fails to answer this question, and the next one is asked the page after it.
    page.send('Runtime.evaluate', { expression: '0' }).then(answered, answered);
  }, BEAT_MS);
  timer.unref();
  return () => {
    ended = true;
    clearInterval(timer);
  };
}
