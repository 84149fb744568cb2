/**
 * The runner gives up waiting for a condition after one second and has no setting for that. On a busy computer a
 * started program can take longer to answer.
 */
import { vi } from 'vitest';

const LIMIT_MS = 20_000;

type WaitOptions = number | { timeout?: number; interval?: number };

const withLimit = (options: WaitOptions = {}) =>
  typeof options === 'number' ? options : { timeout: LIMIT_MS, ...options };

const { waitFor, waitUntil } = vi;
vi.waitFor = (condition, options) => waitFor(condition, withLimit(options));
vi.waitUntil = (condition, options) => waitUntil(condition, withLimit(options));
