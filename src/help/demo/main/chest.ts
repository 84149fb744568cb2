/** A chest after contrast, in Hounsfield units, with one nodule in the right lung to measure. */
import { clamp } from '../../../base/numbers.ts';
import { seededRandom, type Triple, within } from './shapes.ts';

/**
 * Computes axial slices of an artificial chest, pixel by pixel, from formulas. organAt first gives
 * each point its tissue by nested shapes; drawTube then lays vessels, airways, ribs and the nodule
 * over that as thick line segments. Lengths are in millimetres around the middle of the image: x
 * grows towards the patient's left, y towards the back, z towards the head. The tubes are built
 * once in chestSlices and shared by its slices, and their order decides what covers what.
 */
const HU = { air: -1000, lung: -850, fat: -100, muscle: 50, liver: 95, heart: 110, vein: 200, artery: 340, bone: 750 };

/**
 * A straight piece with round ends, its radius in millimetres and its value in Hounsfield units.
 */
interface Tube {
  from: Triple;
  to: Triple;
  radius: number;
  value: number;
  /** Drawn only where there is lung. */
  inLung?: boolean;
}

/**
 * Joins neighbouring points, so n points give n - 1 tubes; the round ends close the bends.
 */
const along = (points: Triple[], radius: number, value: number): Tube[] =>
  points.slice(1).map((to, i) => ({ from: points[i]!, to, radius, value }));
/**
 * Gives count + 1 points, with shares from 0 to 1 inclusive.
 */
const curve = (count: number, at: (share: number) => Triple) =>
  Array.from({ length: count + 1 }, (_, i) => at(i / count));

/** The chest narrows towards its top. */
const girth = (z: number) => 1 - 0.5 * clamp((z + 10) / 160, 0, 1) ** 2.4;

/**
 * Each rib is drawn twice: a thick tube of dense bone, then a thinner and softer core over it.
 * Swapped, the bone would hide the core.
 */
function ribs(side: number): Tube[] {
  return Array.from({ length: 11 }, (_, number) =>
    curve(22, (share): Triple => {
      // The angle runs from beside the spine round to the front, while the rib drops by 42 mm. The
      // first goes from z = 140 down to 98, and each next one starts 26 mm lower.
      const [turn, z] = [0.14 + 2.5 * share, 140 - 26 * number - 42 * share];
      return [
        side * 136 * girth(z) * Math.sin(turn),
        96 * girth(z) ** 0.6 * Math.cos(turn) - 8 * Math.exp(-9 * share),
        z,
      ];
    }),
  ).flatMap((rib) => [...along(rib, 5.5, HU.bone), ...along(rib, 2.6, 260)]);
}

function lungVessels(side: number): Tube[] {
  // The seed is 4 for one side and 6 for the other, so the two trees differ. Their shape hangs on
  // the order of the random calls: a call added or moved changes all vessels after it.
  const random = seededRandom(side + 5);
  const jitter = (value: number, by: number) => value + by * (2 * random() - 1);
  function branch(from: Triple, way: Triple, length: number, radius: number): Tube[] {
    const step = length / Math.hypot(...way);
    const to: Triple = [from[0] + way[0] * step, from[1] + way[1] * step, from[2] + way[2] * step];
    const own = { from, to, radius, value: 120, inLung: true };
    // Ends the recursion. From 3.8 the radius shrinks by 0.7 each time and reaches 0.64 at the
    // sixth generation, so one branch gives 1 + 2 + 4 + 8 + 16 + 32 = 63 tubes.
    if (radius < 0.75) return [own];
    const twig = () =>
      branch(to, [jitter(way[0], 0.6), jitter(way[1], 0.6), jitter(way[2], 0.6)], length * 0.78, radius * 0.7);
    return [own, ...twig(), ...twig()];
  }
  const ways = curve(15, (share) => [side * 0.6, Math.sin(share * 37) * 0.9, 1.1 - 2.3 * share]);
  return ways.flatMap((way) => branch([side * 42, 8, 22], way, 30, 3.8));
}

/** Later ones lie over earlier ones. */
function tubes(): Tube[] {
  // Half a circle from front to back: it starts at (-10, -32, 52), peaks at (6, 4, 84) and ends at
  // (22, 40, 52).
  const arch = curve(12, (share): Triple => {
    const turn = Math.PI * share;
    return [6 - 16 * Math.cos(turn), 4 - 36 * Math.cos(turn), 52 + 32 * Math.sin(turn)];
  });
  // Lung vessels come first on each side, so that the airways cut through them. The last tube is
  // the nodule, about 12 mm wide. Its ends lie 1 mm apart because drawTube divides by the squared
  // length, which must not be zero.
  return [
    ...[-1, 1].flatMap((side) => [
      ...lungVessels(side),
      ...ribs(side),
      ...along(
        [
          [20, -24, 36],
          [side * 42, 6, 26],
        ],
        9.5,
        HU.vein + 40,
      ),
      ...along(
        [
          [0, 0, 160],
          [-4, 14, 50],
        ],
        8,
        HU.air,
      ),
      ...along(
        [
          [-4, 14, 50],
          [side * 36, 24, 22],
        ],
        5.5,
        HU.air,
      ),
      ...along(
        [
          [side * 14, -56, 118],
          [side * 135, -10, 146],
        ],
        7,
        HU.bone,
      ),
      ...along(
        [
          [6, side * 10, 84],
          [side * 20, -12, 160],
        ],
        5,
        HU.artery,
      ),
    ]),
    ...along(
      [
        [12, -54, -10],
        [20, -24, 36],
      ],
      13,
      HU.vein + 40,
    ),
    ...along(
      [
        [-34, -14, 110],
        [-36, -18, -10],
      ],
      9,
      HU.vein,
    ),
    ...along([[10, -26, -20], ...arch, [20, 44, -60], [10, 36, -170]], 13.5, HU.artery),
    ...along(
      [
        [0, -66, 108],
        [0, -90, 40],
        [0, -98, -50],
      ],
      8,
      420,
    ),
    ...along(
      [
        [-82, 22, 58],
        [-82, 23, 58],
      ],
      6,
      40,
    ),
  ];
}

/**
 * Undefined means that the point is not spine, and organAt goes on to the other tissues.
 */
function spineAt(x: number, y: number, z: number): number | undefined {
  if (Math.abs(x) > 32 || y < 40) return undefined;
  // A disc of 5 mm in every 26 mm. The 1000 keeps the remainder from going negative within the
  // chest: z = -12 gives 988 % 26 = 0, a disc; z = 0 gives 12, a vertebra.
  const isDisc = (z + 1000) % 26 < 5;
  const body = within(x, y, 0, [0, 58, 0], [17, 14, 1]);
  if (body < 1) return isDisc ? 90 : body > 0.76 ? HU.bone : 220;
  const canal = within(x, y, 0, [0, 80, 0], [8, 8, 1]);
  if (canal < 1) return 25;
  const isProcess = within(x, y, 0, [0, 98, 0], [3, 13, 1]) < 1 || within(x, y, 0, [0, 89, 0], [30, 3.5, 1]) < 1;
  return !isDisc && (canal < 2.4 || isProcess) ? 560 : undefined;
}

function heartAt(x: number, y: number, z: number): number | undefined {
  // Its long axis points forward and to the left.
  const [u, v] = [0.77 * x - 0.64 * y, 0.64 * x + 0.77 * y];
  const outline = within(u, v, z, [30, -12, -34], [66, 48, 50]);
  if (outline > 1.1) return undefined;
  // A thin layer of fat around the muscle sets the heart off from the lung.
  if (outline > 1) return HU.fat;
  if (within(u, v, z, [50, 2, -38], [32, 19, 26]) < 1 || within(u, v, z, [-4, 8, -14], [22, 20, 20]) < 1)
    return HU.artery - 20;
  return within(u, v, z, [28, -38, -36], [46, 14, 30]) < 1 ? HU.vein : HU.heart;
}

/**
 * Works from the outside in, and the first shape that fits decides, so the order of the tests is
 * part of the anatomy.
 */
function organAt(x: number, y: number, z: number): number {
  const skin = (x / (168 + z / 14)) ** 2 * Math.abs(x / 170) ** 0.5 + ((y - 4) / (120 - Math.max(0, z) / 6)) ** 2;
  if (skin > 1) return HU.air;
  const cage = within(x, y, 0, [0, 0, 0], [129 * girth(z), 89 * girth(z) ** 0.6, 1]);
  // The spine may cross the edge of the cage and is asked first; the heart counts only inside it.
  const solid = spineAt(x, y, z) ?? (cage < 1 ? heartAt(x, y, z) : undefined);
  if (solid !== undefined) return solid;
  // Going inwards from the skin: a thin rind, then fat, then the muscle of the chest wall.
  if (cage > 1) return skin > 0.97 || skin < 0.84 ? HU.muscle : HU.fat;
  // The height of the diaphragm, highest at 55 mm to either side and 16 mm higher on the right. 30
  // mm away from the right peak it is 900 / 150 = 6 mm lower, at -74.
  const dome = (x < 0 ? -68 : -84) - ((Math.abs(x) - 55) ** 2 + (y + 12) ** 2) / 150;
  if (z < dome)
    return x < 25 || within(x, y, z, [85, 30, -135], [30, 42, 45]) < 1 ? HU.liver : z > dome - 4 ? HU.muscle : HU.fat;
  // Half the width of the tissue between the lungs: about 42 mm at y = -8, where the lung vessels
  // start, with a second bulge in front of the spine.
  const mediastinum = 5 + 37 * Math.exp(-(((y + 8) / 48) ** 2)) + 20 * Math.exp(-(((y - 70) / 30) ** 2));
  return Math.abs(x) < mediastinum || within(0, 0, z, [0, 0, 0], [1, 1, 175]) + cage * clamp(z / 260, 0, 1) > 1
    ? -60
    : HU.lung;
}

function drawTube(values: Float32Array, side: number, spacing: number, z: number, tube: Tube): void {
  const { from, to, radius, value, inLung } = tube;
  if (z < Math.min(from[2], to[2]) - radius - 1 || z > Math.max(from[2], to[2]) + radius + 1) return;
  // The box around the tube in pixels, cut to the image, so that only a small part of the slice is
  // visited for each tube.
  const pixels = (axis: 0 | 1) =>
    [Math.min(from[axis], to[axis]) - radius - 1, Math.max(from[axis], to[axis]) + radius + 1].map((mm) =>
      clamp(Math.round(mm / spacing + side / 2), 0, side - 1),
    ) as [number, number];
  const [[left, right], [top, bottom]] = [pixels(0), pixels(1)];
  const [dx, dy, dz] = [to[0] - from[0], to[1] - from[1], to[2] - from[2]];
  for (let row = top; row <= bottom; row++)
    for (let column = left; column <= right; column++) {
      const at = row * side + column;
      const under = values[at]!;
      // Keeps lung vessels out of air, fat and soft tissue. The -60 that organAt gives between the
      // lungs lies just above this limit of -70; the two must be changed together.
      if (inLung && (under < HU.lung || under === HU.fat || under > -70)) continue;
      const [x, y, h] = [(column - side / 2) * spacing - from[0], (row - side / 2) * spacing - from[1], z - from[2]];
      // The share of the way along the tube at which it comes nearest to the pixel. Held between 0
      // and 1, it makes the ends round.
      const t = clamp((x * dx + y * dy + h * dz) / (dx * dx + dy * dy + dz * dz), 0, 1);
      const distance = Math.sqrt((x - t * dx) ** 2 + (y - t * dy) ** 2 + (h - t * dz) ** 2);
      // Blends over 1 mm so that edges are not jagged: a radius of 5.5 covers fully up to 5 mm,
      // half at 5.5 and not at all from 6.
      values[at] = under + (value - under) * clamp(radius - distance + 0.5, 0, 1);
    }
}

/** Gives the function that draws the axial slice at a height. */
export function chestSlices(side: number, spacing: number): (z: number) => Float32Array {
  const all = tubes();
  return (z) => {
    const values = new Float32Array(side * side);
    for (let at = 0; at < values.length; at++)
      values[at] = organAt(((at % side) - side / 2) * spacing, (Math.floor(at / side) - side / 2) * spacing, z);
    // Needs the finished tissue below, since the blending and the test for lung both read it.
    for (const tube of all) drawTube(values, side, spacing, z, tube);
    return values;
  };
}
