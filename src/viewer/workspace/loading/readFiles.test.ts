/*
 * Drives `readFiles` against a stubbed `api` whose batch call fails as a whole when one path in it
 * is broken. The real fallback then reads each path alone, so the result shows which files survive
 * and how the others are counted.
 */
import { expect, test, vi } from 'vitest';
import type { ImageRecord } from '../../../base/records/images.ts';
import { readFiles } from './readFiles.ts';

/** Two frames, a report, one image under two paths. */
const FILES: Record<string, string[]> = { '/frames': ['1', '2'], '/report': [], '/one': ['3'], '/copy': ['3'] };

test('a file that brings down the reading of its neighbours is the only one missing', async () => {
  const headersOf = async (paths: string[]) => {
    if (paths.includes('/broken')) throw new Error('The thread has ended');
    return paths.map((path) => FILES[path]!.map((sopUid) => ({ filePath: path, sopUid }) as ImageRecord));
  };
  const imageHeaders = vi.fn(headersOf);
  vi.stubGlobal('api', { imageHeaders });
  const open = [{ filePath: '/open' } as ImageRecord];
  const result = await readFiles(['/frames', '/broken', '/open', '/report', '/one', '/copy'], { open });
  const [first, second] = result.images;
  expect(result.images.map(({ sopUid }) => sopUid)).toEqual(['1', '2', '3']);
  // The empty `/report` is skipped and `/broken` is unread. Two are repeated: `/open`, which was
  // never asked for, and `/copy`, whose only image came with `/one`.
  expect([result.skipped, result.unread, result.repeated]).toEqual([1, 1, 2]);
  expect([first!.siblings, second!.siblings]).toEqual([[first, second], first!.siblings]);
  expect(imageHeaders.mock.calls.flat(2)).not.toContain('/open');
});
