/*
 * Checks that derived maps keep their values in 16-bit storage, that a hand-chosen pair yields
 * fractions only where both echoes have signal, and that a failed worker settles its jobs. The
 * cases share one small synthetic echo, whose pixels are replaced as needed. No real worker runs:
 * a stub takes the jobs and never answers.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { gradientEchoes } from '../../../../test/studies/dixon.ts';
import { readImages } from '../../../../test/studies/images.ts';
import { fitters } from './fitters.ts';
import { dixonImage, type MapKey, storedMap } from './mapTable.ts';
import { fractionImage } from './slices.ts';

const [echo] = await readImages({ ...gradientEchoes([2.3], 100), slices: 1, rows: 2 });
const withPixels = (...values: number[]) => ({ ...echo!, pixels: Float32Array.from(values) });

// A water value of 64 000 exceeds the 16-bit maximum of 32 767, so slope 2 stores 32 000. A PDFF
// of -0.5 becomes padding, while a two-echo fraction of -4.2 survives as -42.
test.each<[MapKey, number[], number[], object]>([
  ['pdff', [12.34, NaN, -0.5, 0], [123, -1, -1, 0], { number: 573, slope: 0.1, padding: -1 }],
  ['sff', [-4.2, NaN, 50, 0], [-42, -32_768, 500, 0], { number: 576, padding: -32_768 }],
  ['water', [64_000, 100, NaN, 0], [32_000, 50, -1, 0], { number: 571, slope: 2, rwvm: undefined }],
])('the %s map is stored in 16 bits', (dixon, values, stored, header) => {
  const images = [dixonImage(dixon, Float32Array.from(values), [echo!])];
  const record = storedMap({ uid: '1', desc: '', number: 5, modality: 'MR', images, dixon });
  expect(record).toMatchObject(header);
  expect([...record.slices[0]!.pixels]).toEqual(stored);
});

test('in a pair chosen by hand, padding and negative pixels of either echo have no fraction', () => {
  const opposed = { ...withPixels(300, 7, -1, 200), padding: 7 };
  const map = fractionImage([withPixels(400, 400, 400, 400), opposed], true);
  // For 400 and 300 the fraction is 100 / 800 = 12.5%.
  expect([...map!.pixels]).toEqual([12.5, NaN, NaN, 25]);
  expect([...opposed.pixels]).toEqual([300, 7, -1, 200]);
});

test('a worker that breaks rejects the running, the queued and all later jobs', async () => {
  const workers: Partial<Worker>[] = [];
  class Silent {
    postMessage = () => workers.push(this);
  }
  vi.stubGlobal('Worker', Silent);
  onTestFinished(() => void vi.unstubAllGlobals());
  const pool = fitters(1);
  const fit = () => pool.fit([], [], 1.5, 0, 0).catch(({ message }) => message);
  const open = [fit(), fit()];
  // Nothing is awaited before this, so the first job must be posted synchronously for the worker
  // to be here.
  (workers[0] as Worker).onerror!({ message: 'broken', preventDefault() {} } as ErrorEvent);
  expect(await Promise.all([...open, fit()])).toEqual(['broken', 'broken', 'broken']);
});
