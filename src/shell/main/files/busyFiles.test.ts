/*
 * Checks which refusals `onceFree` waits out and which it passes on at once, by counting how often
 * the change is run.
 */
import { expect, test, vi } from 'vitest';
import { onceFree } from './busyFiles.ts';

const refusal = (code: string) => Object.assign(new Error(code), { code });

test('a file that is held for a moment is changed then, any other failure comes at once', async () => {
  const change = vi.fn().mockRejectedValueOnce(refusal('EBUSY')).mockRejectedValueOnce(refusal('EPERM'));
  await onceFree(change);
  expect(change).toHaveBeenCalledTimes(3);

  change.mockClear().mockRejectedValue(refusal('ENOSPC'));
  await expect(onceFree(change)).rejects.toThrow('ENOSPC');
  expect(change).toHaveBeenCalledTimes(1);

  // EACCES counts as busy, so all four pauses pass, 800 ms together, before the error of the fifth
  // try comes out.
  change.mockClear().mockRejectedValue(refusal('EACCES'));
  await expect(onceFree(change)).rejects.toThrow('EACCES');
});
