/*
 * Runs the bone search on volumes computed from formulas and checks single points of the middle
 * slice. Each test gives density in HU as a function of the place in millimetres from the centre;
 * `bonesOf` builds the volume, awaits the mask and returns a lookup by place. Slices are 3 mm
 * thick, so the search for blurred bone also runs wherever a filled aorta is found.
 */
import { expect, test } from 'vitest';
import { type Field, volumeOf } from '../../../test/studies/volumes.ts';
import { boneMask } from './boneMask.ts';

const EXTENT: [number, number, number] = [160, 120, 60];
const VOXEL: [number, number, number] = [0.6, 0.6, 3];

/** Tells for a place in the middle slice whether it was taken for bone. */
async function bonesOf(field: Field): Promise<(x: number, y: number) => boolean> {
  const { mask, mx, my, mz, dx, dy } = await boneMask(volumeOf(EXTENT, VOXEL, field));
  // From millimetres about the centre to a voxel, then to its block. With two voxels to a block, x
  // = 20 gives (20 + 80) / 0.6 / 2 = 83.3, block 83.
  const block = (mm: number, axis: 0 | 1, size: number) => Math.floor((mm + EXTENT[axis] / 2) / VOXEL[axis] / size);
  return (x, y) => mask[((mz >> 1) * my + block(y, 1, dy)) * mx + block(x, 0, dx)] === 1;
}

/**
 * Swings by up to 180 HU either way, a deviation of about 90 over a wide area, well above the 45
 * below which a bright hole counts as a lumen.
 */
const mottled = (x: number, y: number, hu: number) => hu + 90 * Math.sin(x) * Math.sin(y) * 2;

test('a vertebra goes with its marrow; the aorta that touches it and a plaque stay', async () => {
  const isBone = await bonesOf((x, y, z) => {
    const fromVertebra = Math.hypot(x, y - 25);
    if (fromVertebra < 18) return fromVertebra < 15 ? mottled(x, y, 200) : 1100;
    if (Math.hypot(x - 8, y + 12, z) < 3) return 1000;
    return Math.hypot(x, y + 5) < 12 ? 400 : 40;
  });
  expect([isBone(0, 25), isBone(0, 41), isBone(13, 25)]).toEqual([true, true, true]);
  expect([isBone(0, -5), isBone(0, 5), isBone(8, -12), isBone(0, 47)]).toEqual([false, false, false, false]);
});

// The radius decides two cases by area: 5 mm gives about 79 mm², under the least of 100, and 45 mm
// about 6400, over the limit of 2500.
test.each<[string, number, Field, boolean]>([
  ['mottled marrow, however bright', 14, (x, y) => mottled(x, y, 380), true],
  ['an even lumen in a calcified wall', 14, () => 400, false],
  ['an artery in its canal', 5, (x, y) => mottled(x, y, 480), false],
  ['the brain in the skull', 45, () => 35, false],
])('inside a ring of bone, %s', async (_, radius, inside, taken) => {
  const isBone = await bonesOf((x, y, z) => {
    const away = Math.hypot(x - 20, y);
    return away < radius ? inside(x, y, z) : away < radius + 3 ? 1200 : 40;
  });
  expect([isBone(20, radius + 1.5), isBone(20, 0)]).toEqual([true, taken]);
});

// Porous bone must exceed 1.4 times the aorta, at least 450. For 300 HU that leaves 450, below
// 550; for 480 it gives 672, past 650, so only the rule for compact bone remains.
test.each([
  [300, true],
  [480, false],
])('beside an aorta of %i HU, porous bone of 550 HU is told from contrast: %s', async (aorta, taken) => {
  const isBone = await bonesOf((x, y) => (Math.hypot(x, y) < 12 ? aorta : Math.hypot(x - 60, y) < 9 ? 550 : 40));
  expect([isBone(60, 0), isBone(0, 0)]).toEqual([taken, false]);
});

test('on thick slices a blurred rib goes; a vessel that touches it stays, and one cut off from the aorta mostly', async () => {
  const isBone = await bonesOf((x, y, z) => {
    if (Math.hypot(x, y) < 12 || (x > 0 && x < 50 && Math.hypot(y, z) < 4)) return 400;
    // Only specks of its cortex are denser than the contrast.
    if (x >= 50 && x < 58 && Math.hypot(z, Math.max(0, Math.abs(y) - 40)) < 6) return x > 55 && y % 10 > 5 ? 620 : 250;
    // This vessel touches the rib but not the aorta, so nothing spares it. It is lost only within
    // about 14 mm of the specks beyond x = 55, hence the check at x = 35.
    return x > 0 && x < 50 && Math.hypot(y - 30, z) < 4 ? 400 : 40;
  });
  expect([isBone(54, 10), isBone(54, 22)]).toEqual([true, true]);
  expect([isBone(0, 0), isBone(47, 0), isBone(35, 30), isBone(5, 30)]).toEqual([false, false, false, false]);
});
