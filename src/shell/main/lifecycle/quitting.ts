import { describe } from '../log/supportLog.ts';
import type { Program } from '../program.ts';
import { closeWindows } from '../windows/closeWindows.ts';

/** A large archive takes minutes; what has not ended by then hangs. */
const WORK_LIMIT_MS = 10 * 60_000;
/** What pages give to be saved while they close is small, and nobody sees the program any more. */
const SAVE_LIMIT_MS = 30_000;

/**
 * Quitting in its order: work that runs now ends first (archives, imports, saves), then the windows close and
 * save what they have open, and only when that is written does the process end.
 */
export function watchQuitting(program: Program): void {
  const { platform, work, state, log } = program;
  let step: 'running' | 'leaving' | 'done' = 'running';
  /** The system ends the program: nobody may be there to answer a question. */
  let insist = () => {};
  const insisted = new Promise<true>((resolve) => {
    insist = () => resolve(true);
  });

  /** Waits for work that began meanwhile too. */
  async function workEnded(limitMs: number): Promise<void> {
    const end = performance.now() + limitMs;
    while (work.busy && performance.now() < end) await work.settled(end - performance.now());
  }

  async function leave(): Promise<void> {
    await workEnded(WORK_LIMIT_MS);
    if (!(await Promise.race([program.notes.mayQuit(), insisted]))) {
      step = 'running';
      platform.callOffRestart();
      return;
    }
    state.quitting = true;
    work.track(program.receiver.stop()).catch((error) => log.record('main', describe(error)));
    await closeWindows(platform.windows());
    await workEnded(SAVE_LIMIT_MS);
    step = 'done';
    platform.quit();
  }

  platform.on('beforeQuit', (request) => {
    if (step === 'done') return;
    request.prevent();
    if (step === 'leaving') return;
    step = 'leaving';
    void leave();
  });

  // Ctrl+C and the end of the user's session save what is open, too.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'])
    process.on(signal, () => {
      insist();
      platform.quit();
    });

  // The program may be started again while work still runs after the last window; then it stays.
  platform.on('allClosed', async () => {
    await workEnded(WORK_LIMIT_MS);
    if (platform.windows().length === 0) platform.quit();
  });
}
