/*
 * Feeds short curves, written as text, through the layout with a turn of 0, and checks which way
 * the curve runs in the image, which of its ends comes first and in which direction it is swept.
 */
import { expect, test } from 'vitest';
import type { PatientPoint } from '../../base/records/points.ts';
import { cprLayout } from './curveLayout.ts';

const points = (text: string) => text.split(' ').map((point) => point.split(',').map(Number) as PatientPoint);

test.each([
  ['up the spine: head at the top, seen from the side', '0,0,0 0,0,90', 'y', '0,0,90', '0,1,0'],
  ['a slight bend counts as straight', '0,0,90 3,0,45 0,0,0', 'y', '0,0,90', '0,1,0'],
  ['from front to back: swept from head to feet', '0,0,0 0,80,0', 'y', '0,0,0', '0,0,-1'],
  ['a jaw from the left: right side first, head up', '40,20,0 0,-30,0 -40,20,0', 'x', '-40,20,0', '0,0,-1'],
  ['the same jaw from the right', '-40,20,0 0,-30,0 40,20,0', 'x', '-40,20,0', '0,0,-1'],
  ['a kyphosis is swept from right to left', '0,0,0 0,40,60 0,0,120', 'y', '0,0,120', '1,0,0'],
])('%s', (_name, curve, along, first, sweep) => {
  const layout = cprLayout(points(curve), 0);
  expect([layout.along, layout.pts[0]]).toEqual([along, points(first)[0]]);
  // The sweep may come from normalised cross products, so its parts carry rounding and are
  // compared with a tolerance.
  expect(layout.n).toEqual(points(sweep)[0]!.map((value) => expect.closeTo(value)));
});
