/**
 * The runner gives up waiting for a condition after one second and has no setting for that. On a busy computer a
 * started program can take longer to answer.
 */
import { vi } from 'vitest';

import { WAIT_MS } from './limits.ts';

type WaitOptions = number | { timeout?: number; interval?: number };

const withLimit = (options: WaitOptions = {}) =>
  typeof options === 'number' ? options : { timeout: WAIT_MS, ...options };

const { waitFor, waitUntil } = vi;
vi.waitFor = (condition, options) => waitFor(condition, withLimit(options));
vi.waitUntil = (condition, options) => waitUntil(condition, withLimit(options));
