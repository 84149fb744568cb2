import { setTimeout as wait } from 'node:timers/promises';

const LOOK_EVERY_MS = 20;
/** A key that is down for longer is stuck, and what waited for it would come as a surprise. */
const LIMIT_MS = 10_000;

/** False when the keys stayed down. */
export async function keysUp(anyDown: () => boolean | Promise<boolean>): Promise<boolean> {
  for (const end = performance.now() + LIMIT_MS; performance.now() < end; await wait(LOOK_EVERY_MS))
    if (!(await anyDown())) return true;
  return false;
}

/** Makes one press, reported when its keys are up, out of the many that a held key sends. */
export function oncePerPress(anyDown: () => boolean | Promise<boolean>, onPress: () => void): () => Promise<void> {
  let held = false;
  return async () => {
    if (held) return;
    held = true;
    const released = await keysUp(anyDown).finally(() => {
      held = false;
    });
    if (released) onPress();
  };
}
