import { expect, test } from 'vitest';
import { gradientEchoes } from '../../../../test/studies/dixon.ts';
import { readImages } from '../../../../test/studies/images.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { manualPair } from './pairs.ts';

const images = await readImages(gradientEchoes([2.3, 4.6], 100));

function echo(te: number, change: Partial<ImageRecord> = {}): SeriesRecord {
  const own = images.filter(({ echoTime }) => echoTime === te).map((image) => ({ ...image, ...change }));
  return { uid: String(te), desc: '', number: 1, modality: 'MR', images: own };
}

test('a pair by hand has the in-phase echo first, and one echo may have more slices', () => {
  const [ip, op] = [echo(4.6), echo(2.3)];
  op.images.pop();
  expect(manualPair(ip, op)?.rows).toHaveLength(2);
  expect(manualPair(op, ip)).toBeNull();
});

test.each<Partial<ImageRecord>>([
  { position: undefined },
  { rowDir: undefined },
  { frameOfReference: '' },
  { studyUid: 'unknown' },
  { sliceThickness: undefined },
  { rowSpacing: 0 },
  { field: undefined, imagingFrequency: undefined },
  { intercept: 0.5 },
  { scanOptions: 'WE' },
  { scanningSequence: '' },
])('is refused when both echoes have %o', (change) => {
  expect(manualPair(echo(4.6, change), echo(2.3, change))).toBeNull();
});

test.each<Partial<ImageRecord>>([{ acquisitionUid: '1.2' }, { scaleSlope: 2 }, { flipAngle: 71 }, { triggerTime: 0 }])(
  'is refused when one echo has %o',
  (change) => expect(manualPair(echo(4.6), echo(2.3, change))).toBeNull(),
);
