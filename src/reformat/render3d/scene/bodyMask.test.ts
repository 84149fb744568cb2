/*
 * Checks the body mask on volumes computed from formulas, by the darkest value it leaves along
 * rays from front to back. A formula gives the value at each point, `minimumAlongY` samples the
 * volume and builds the mask once, and the function it returns probes one ray at a time. A number
 * shows that the ray meets the body, undefined that the mask leaves out all of it. The cases cover
 * a whole chest, a cropped one and a head that isn't CT.
 */
import { expect, test } from 'vitest';
import { volumeOf } from '../../../../test/studies/volumes.ts';
import { bodyMask } from './bodyMask.ts';
import { ctValue, halfValue } from './ctScale.ts';
import { sampleVolume } from './sampledVolume.ts';

const AIR = -1000;

/** A chest on a hollow table, with noise: lungs to the scan's lower end, a trachea to its upper one, an arm beside it. */
function chest(x: number, y: number, z: number): number {
  // Between -20 and 20 and fixed by the position, so each run sees the same volume. The limits in
  // the tests leave room for it.
  const noise = (Math.abs(x * 73 + y * 179 + z * 283) % 41) - 20;
  const within = (cx: number, cy: number, rx: number, ry: number) => ((x - cx) / rx) ** 2 + ((y - cy) / ry) ** 2 <= 1;
  // A shell of about -100 around a filling of -960, close to air. It lies behind the body, whose
  // ellipse ends at y 34.
  if (y >= 38 && y <= 46 && Math.abs(x) < 45) return (y > 39 && y < 45 ? -960 : -100) + noise;
  if (within(62, 0, 8, 8)) return 40 + noise;
  if (!within(0, 0, 50, 34)) return AIR + noise;
  if (z > 0 && within(0, 6, 5, 5)) return AIR + noise;
  if (z < 5 && (within(-24, 0, 16, 22) || within(24, 0, 16, 22))) return -850 + noise;
  return 40 + noise;
}

/** The darkest sample inside the mask from front to back; undefined where the ray misses the body. */
async function minimumAlongY(source: ReturnType<typeof volumeOf>, options: { ct: boolean; edited?: boolean }) {
  const vol = await sampleVolume(source, { ct: options.ct });
  const mask = (await bodyMask(vol, options.ct, !!options.edited))!;
  return (x: number, z: number): number | undefined => {
    // The probes count from the middle of the volume, the samples from 0: with 150 samples, x 0 is
    // 74.5 and rounds to 75.
    const [i, k] = [x + (vol.W - 1) / 2, z + (vol.D - 1) / 2].map(Math.round) as [number, number];
    // The mask may be coarser than the volume: with 150 samples on 50 cells, sample 75 falls in
    // cell 25.
    const cell = (at: number, samples: number, cells: number) => Math.floor((at * cells) / samples);
    const found: number[] = [];
    for (let j = 0; j < vol.H; j++) {
      const row = cell(k, vol.D, mask.depth) * mask.height + cell(j, vol.H, mask.height);
      const value = vol.sample[(k * vol.H + j) * vol.W + i]!;
      if (mask.data[row * mask.width + cell(i, vol.W, mask.width)])
        found.push(options.ct ? ctValue(halfValue(value)) : value);
    }
    return found.length ? Math.min(...found) : undefined;
  };
}

test('MinIP shows the airways and lungs of a body, and neither the air around it nor the table', async () => {
  const least = await minimumAlongY(volumeOf([150, 110, 40], 1, chest), { ct: true });
  // The trachea is at most -980 with its noise, so the ray must reach it through the tissue.
  expect(least(0, 15)).toBeLessThan(-970);
  expect(least(24, -10)).toBeGreaterThan(-890);
  expect(least(24, -10)).toBeLessThan(-820);
  // At z 15 the lungs have ended and the trachea is far off, so only tissue of 20 to 60 may be
  // found. Air in front or behind would pull this below zero.
  expect(least(-30, 15)).toBeGreaterThan(0);
  expect([least(62, 0), least(-70, 0)]).toEqual([undefined, undefined]);
});

test.each([0, -80])(
  'a lung that the field of view cuts is still inside, also with emphysema (%d HU)',
  async (darker) => {
    // This field lies wholly within the trunk and cuts through both lungs, so the lungs touch its
    // border and there is no outer air to compare with.
    const cut = volumeOf([60, 38, 40], 1, (x, y, z) => {
      const hu = chest(x, y, z);
      // Picks out the lungs alone, which span -870 to -830. Darkened by 80 they come to -950 to
      // -910, near to air.
      return hu > -900 && hu < -800 ? hu + darker : hu;
    });
    expect((await minimumAlongY(cut, { ct: true }))(18, -10)).toBeLessThan(-820);
  },
);

test('on other images than CT the dark around the body is left out as well', async () => {
  const head = (x: number, y: number, z: number) => {
    const r = Math.hypot(x, y, z);
    // A dark rod of radius 3 within a bright ball of radius 25, on a ground of 0 to 3.
    return Math.hypot(x - 5, y) < 3 ? 60 : r < 25 ? 400 : (x * 7 + y * 3 + z) & 3;
  };
  const least = await minimumAlongY(volumeOf([70, 70, 60], 1, head), { ct: false });
  // The limits apply to the stored samples and not to the 400 and 60 of the formula. The ray at x
  // 30 passes outside the ball.
  expect([least(0, 0)! > 150, least(5, 0)! < 60, least(30, 0)]).toEqual([true, true, undefined]);
});
