const LOOK_EVERY_MS = 1000;
/** Without a number to wait for: after the last image, and for the first one. */
const AFTER_SOME_MS = 5000;
const FOR_FIRST_MS = 10_000;

interface Watched {
  count(): Promise<number>;
  /** As `performance.now()` tells it: somebody may set the clock meanwhile. */
  lastArrival(): number;
}

/**
 * Waits until the expected images are there or have stopped coming, and gives their number. A PACS may report the end
 * of a C-MOVE early and pause between series; a large study takes as long as images keep coming.
 */
export async function settle(study: Watched, expected: number, quietMs = 45_000): Promise<number> {
  const start = performance.now();
  for (;;) {
    const count = await study.count();
    if (expected > 0 && count >= expected) return count;
    const withoutNumber = count ? AFTER_SOME_MS : FOR_FIRST_MS;
    const silence = performance.now() - Math.max(start, study.lastArrival());
    if (silence > (expected > 0 ? quietMs : withoutNumber)) return count;
    await new Promise((resolve) => setTimeout(resolve, LOOK_EVERY_MS));
  }
}
