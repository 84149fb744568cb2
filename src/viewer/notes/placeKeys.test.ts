// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { readStudy } from '../../../test/studies/images.ts';
import type { DrawnMeasurement } from '../../base/records/measurements.ts';
import type { KeyImage } from '../../base/records/notes.ts';
import { groupImages } from '../../dicom/grouping/groupImages.ts';
import { app } from '../display/app.ts';
import { placeMeasures } from '../measurements/lists/heldImages.ts';
import { keyId, placeKeys, sliceNumber } from './placeKeys.ts';

// Counted from the other end, slice 2 of 9 becomes 9 − 1 − 2 = 6. This holds for the measurements
// and for the key image alike.
test('what earlier versions kept on slabs stays in its place where these now run with the images', async () => {
  // The first image lies highest, and earlier versions counted from below.
  const tags = ({ index }: { index: number }) => ({ InstanceNumber: 9 - index });
  const read = await readStudy({ series: [{ slices: 9, rows: 4, cols: 4, tags }] });
  // Pixels can't be read in this environment.
  const images = read.map((image) => ({ ...image, supported: true }));
  const [study] = groupImages(images);
  const { uid } = study!.series[0]!;
  const key = `${uid}|native|slab`;
  const length = { type: 'length', slice: 2, pts: [] } as unknown as DrawnMeasurement;
  const named = images.map(({ sopUid }) => sopUid);
  const before = { ...length, images: [named[0]!, named[1]!, named[8]!] };
  app.measures = new Map([[key, [length, before]]]);
  // Without an image name, which is what marks a key as one to be turned.
  const star = { seriesUid: uid, orientation: 'native', slab: { mode: 'mip', mm: 10 }, index: 2, count: 9 } as KeyImage;

  let keys = [star];
  // Once they are turned, they stay.
  for (let time = 0; time < 2; time++) {
    // The first pass gives the key its image. The second finds it by that image at 6 and leaves
    // it; turning it again would bring it back to 2.
    placeMeasures(study!, [key]);
    keys = placeKeys(study!, keys);
    expect([length.slice, before.slice, keys[0]!.index]).toEqual([6, 6, 6]);
  }
  // Instance numbers fall from 9, so the third image read has number 7 and lies at index 6.
  expect(keys[0]).toMatchObject({ id: `${uid}|native|mip|10|6`, image: named[2] });
});

test('key images keep their numbers while their series is not open, and stay apart when their slices are missing', async () => {
  const read = await readStudy({
    series: [
      { slices: 9, rows: 4, cols: 4 },
      { slices: 2, rows: 4, cols: 4 },
    ],
  });
  const images = read.map((image) => ({ ...image, supported: true }));
  const [study] = groupImages(images);
  const { uid } = study!.series[0]!;
  const keys = [2, 5].map((index) => {
    const place = { seriesUid: uid, orientation: 'native', slab: { mode: 'none', mm: 0 }, index } as const;
    return { ...place, id: keyId(place), count: 9, image: images[index]!.sopUid } as unknown as KeyImage;
  });
  // Only the second series is open here. Nothing moves, so the very same list must come back, not
  // a copy.
  const [other] = groupImages(images.slice(9));
  expect(placeKeys(other!, keys)).toBe(keys);

  // Images 2 to 5 are left out, and with them both key images. Each gets index −1, so their ids
  // would be equal if the image name weren't appended.
  const [part] = groupImages([...images.slice(0, 2), ...images.slice(6)]);
  const missing = placeKeys(part!, keys);
  expect(missing.map(sliceNumber)).toEqual(['—', '—']);
  expect(new Set(missing.map(({ id }) => id)).size).toBe(2);
  // The image name survives the loss, so opening the whole study restores the indices 2 and 5 and
  // the plain ids.
  expect(placeKeys(study!, missing)).toMatchObject(keys.map(({ id, index }) => ({ id, index })));
});
