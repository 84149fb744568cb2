/*
 * Writes one small CT slice in three transfer syntaxes and checks that each reads back with the
 * same pixels as the slice in the default syntax.
 */
import { expect, test } from 'vitest';
import { readImage } from '../../test/studies/images.ts';
import { gradient, grain } from '../../test/studies/phantoms.ts';
import type { SeriesDescription } from '../../test/studies/study.ts';

test.each(['explicit', 'implicit', 'big endian'] as const)(
  'a slice keeps its values in syntax "%s"',
  async (syntax) => {
    const slice: SeriesDescription = {
      modality: 'CT',
      rows: 9,
      cols: 7,
      phantom: grain(gradient('col', -900, 250), 60),
    };
    const image = await readImage({ ...slice, syntax });
    expect(image.pixels).toEqual((await readImage(slice)).pixels);
    expect([image.min, image.max]).toEqual([Math.min(...image.pixels!), Math.max(...image.pixels!)]);
    // The first seven values are row 0, where column 3 should hold 250 * 3 - 900 = -150, give or
    // take the grain of 60.
    expect(image.pixels!.slice(0, 7).map((value, col) => Math.abs(value - (250 * col - 900)))).toSatisfy(
      (errors: Int16Array) => errors.every((error) => error <= 60),
    );
  },
);
