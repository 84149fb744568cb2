/** Made vessels and hearts on CT. */

import { type Field, within } from './volumes.ts';

/** A tube of 8 mm at 300 HU in 40 HU, narrowed to 4 mm at the origin. It runs along z, leaning by so many degrees. */
export function narrowedTube(degrees = 0): Field {
  const [sin, cos] = [Math.sin((degrees * Math.PI) / 180), Math.cos((degrees * Math.PI) / 180)];
  return (x, y, z) => {
    const radius = 4 - 2 * Math.exp(-(((x * sin + z * cos) / 6) ** 4));
    return 40 + 260 * within(Math.hypot(x * cos - z * sin, y), radius);
  };
}

/** Four chambers side by side with the apex to the front: the right ventricle 44 mm wide, the left 40 mm. */
export function heart({ rv = 320, lv = 400 } = {}): Field {
  return (x, y, z) => {
    const inside = (cx: number, cy: number, rx: number, ry: number) =>
      Math.hypot((x - cx) / rx, (y - cy) / ry, z / rx) < 1;
    if (y < 20 && inside(26, 0, 20, 46)) return lv;
    if (y < 20 && inside(-28, 0, 22, 46)) return rv;
    if (inside(26, 32, 16, 16)) return 440;
    if (inside(-28, 32, 16, 16)) return 280;
    return inside(26, 0, 28, 52) ? 100 : inside(-28, 0, 26, 50) ? 85 : 40;
  };
}

/** A tube of 8 mm along z at 300 HU, filled with clot of 60 HU over so many millimetres at the origin. */
export const occludedTube =
  (mm: number): Field =>
  (x, y, z) =>
    40 + (260 - 240 * within(Math.abs(z), mm / 2)) * within(Math.hypot(x, y), 4);

/** An aneurysm along z: a lumen of 300 HU in clot of 60 HU, with fat around it. */
export const sacWithClot =
  ({ lumen, sac }: Record<'lumen' | 'sac', number>): Field =>
  (x, y) =>
    -80 + 140 * within(Math.hypot(x, y), sac / 2) + 240 * within(Math.hypot(x, y), lumen / 2);
