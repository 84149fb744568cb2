import type { FoundMedia } from '../../../base/records/program.ts';

const LOOK_EVERY_MS = 4000;
/** A volume that was just mounted is not always readable at once. */
const SETTLING_MS = 1500;

export interface MediaWatchOptions {
  listVolumes(): Promise<string[]>;
  holdsDicom(root: string): Promise<boolean>;
  nameOf(root: string): string;
  onFound(media: FoundMedia): void;
  onGone(media: { id: number }): void;
}

export interface MediaWatch {
  start(): void;
  /** A volume that was found and is still there. */
  get(id: unknown): { root: string; name: string } | undefined;
}

/** Notices volumes with studies that appear while the program runs, each once until it is plugged in anew. */
export function createMediaWatch(options: MediaWatchOptions): MediaWatch {
  const found = new Map<unknown, { root: string; name: string }>();
  let known: Set<string> | null = null;
  let lastId = 0;
  let looking = false;
  let started = false;

  async function look(): Promise<void> {
    const listed = await options.listVolumes();
    const before = known;
    known = new Set(listed);
    if (!before) return;
    for (const [id, { root }] of found) {
      if (known.has(root)) continue;
      found.delete(id);
      options.onGone({ id: id as number });
    }
    for (const root of listed) {
      if (before.has(root)) continue;
      await new Promise((resolve) => setTimeout(resolve, SETTLING_MS));
      if (!(await options.holdsDicom(root))) continue;
      lastId += 1;
      const name = options.nameOf(root);
      found.set(lastId, { root, name });
      options.onFound({ id: lastId, name });
    }
  }

  async function lookUnlessLooking(): Promise<void> {
    if (looking) return;
    looking = true;
    try {
      await look();
    } finally {
      looking = false;
    }
  }

  return {
    start() {
      if (started) return;
      started = true;
      void lookUnlessLooking();
      setInterval(lookUnlessLooking, LOOK_EVERY_MS).unref();
    },
    get: (id) => found.get(id),
  };
}
