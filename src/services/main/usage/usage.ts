/** Usage reports: nothing is kept or sent before the doctor's yes, or after a no. */
import { randomUUID } from 'node:crypto';
import { renameSync, rmSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { UsageEvent } from '../../../base/records/program.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import type { Program } from '../../../shell/main/program.ts';
import { makerAddresses, movedAddress } from '../maker.ts';
import { appFacts, postToMaker } from '../postToMaker.ts';
import { readJsonNow, storedRecord } from '../storedRecord.ts';
import { cleanEvents } from './cleanEvent.ts';

const BATCH = 400;
const KEEP = 2000;
const EVERY_MS = 5 * 60_000;

export function startUsage({ platform, bridge, log }: Program): void {
  const { installed, paths } = platform;
  const choiceFile = join(paths.userData, 'usage.json');
  const queueFile = join(paths.userData, 'usage-queue.json');
  const choice = storedRecord(choiceFile, ({ share }) => share === false);
  const canAsk = installed || process.env.OSTV_USAGE_ASK === '1';
  const canSend = installed || movedAddress('OSTV_USAGE_URL') !== undefined;
  let queue: UsageEvent[] = [];
  /** The events of the upload that is under way; a "no" empties it, so that they can't come back. */
  let sending: UsageEvent[] | null = null;
  let asker: ProgramWindow | null = null;
  /** Also when the answer could not be written: one question a run is enough. */
  let answered = false;

  const shares = () => choice.read().share === true;
  const isOpen = () => !answered && choice.read().share === undefined;
  const failed = (error: NodeJS.ErrnoException) => log.record('main', `usage: ${error.code}`);

  /** The reports' own number. It is not the installation's, so they can't be matched with a problem report. */
  async function reportsId(): Promise<unknown> {
    const stored = choice.read();
    if (stored.id) return stored.id;
    const id = randomUUID();
    await choice.write({ ...stored, id });
    return id;
  }

  /** Tells whether the events are worth another try. */
  async function upload(events: UsageEvent[]): Promise<boolean> {
    const batch = { id: await reportsId(), app: await appFacts(platform.system), events };
    if (!events.length) return false;
    const reply = await postToMaker(makerAddresses().usage, batch).catch(() => null);
    void reply?.body?.cancel();
    return !reply || reply.status === 429 || reply.status >= 500;
  }

  async function flush(): Promise<void> {
    if (sending || !queue.length || !canSend || !shares()) return;
    sending = queue.splice(0, BATCH);
    if (await upload(sending)) queue = [...sending, ...queue].slice(-KEEP);
    sending = null;
  }

  async function choose(share: boolean): Promise<boolean> {
    answered = true;
    if (!share) {
      queue = [];
      sending?.splice(0);
    }
    const saved = await choice.write({ ...choice.read(), share, at: Date.now() });
    // An earlier yes must not outlive the run. Without the file the question comes again.
    if (!saved && !share) await rm(choiceFile, { force: true }).catch(failed);
    bridge.broadcast('usage.onShare', shares());
    return shares();
  }

  /** Without a wait, because the process may end right after it. */
  function saveQueue(): void {
    try {
      rmSync(queueFile, { force: true });
      if (!queue.length || !shares()) return;
      writeFileSync(`${queueFile}.tmp`, JSON.stringify(queue));
      renameSync(`${queueFile}.tmp`, queueFile);
    } catch (error) {
      failed(error as NodeJS.ErrnoException);
    }
  }

  const saved = readJsonNow(queueFile);
  if (Array.isArray(saved) && shares()) queue = cleanEvents(saved).slice(-KEEP);
  if (saved !== undefined) rm(queueFile, { force: true }).catch(failed);

  bridge.handle('usage.info', () => ({ share: shares(), ask: canAsk && isOpen() }));
  bridge.handle('usage.set', (_source, on) => choose(on === true));
  bridge.handle('usage.claim', ({ window }) => {
    const isHeld = asker && asker !== window && !asker.destroyed && !asker.crashed;
    if (!isOpen() || !window.visible || isHeld) return false;
    asker = window;
    return true;
  });
  bridge.hear('usage.events', (_source, list) => {
    if (!Array.isArray(list) || !shares()) return;
    queue = [...queue, ...cleanEvents(list.slice(0, BATCH))].slice(-KEEP);
    if (queue.length >= BATCH) void flush();
  });

  const period = installed ? 0 : Number(process.env.OSTV_USAGE_EVERY);
  setInterval(flush, period > 0 ? period : EVERY_MS).unref();
  // It is raised again when the windows have closed and sent their last events.
  platform.on('beforeQuit', saveQueue);
}
