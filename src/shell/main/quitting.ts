import { describe } from '../../services/main/supportLog.ts';
import { closeWindows } from './closeWindows.ts';
import type { Program } from './program.ts';

/**
 * Quitting in its order: work that runs now ends first (archives, imports, saves), then the windows close and
 * save what they have open, and only when that is written does the process end.
 */
export function watchQuitting(program: Program): void {
  const { platform, work, state, log } = program;
  let step: 'running' | 'leaving' | 'done' = 'running';

  async function leave(): Promise<void> {
    // Each wait has a limit, so work that hangs holds up the quit once.
    if (work.busy) await work.settled();
    state.quitting = true;
    work.track(program.receiver.stop()).catch((error) => log.record('main', describe(error)));
    await closeWindows(platform.windows());
    await work.settled();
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

  // The program may be started again while work still runs after the last window; then it stays.
  platform.on('allClosed', async () => {
    if (work.busy) await work.settled();
    if (platform.windows().length === 0) platform.quit();
  });
}
