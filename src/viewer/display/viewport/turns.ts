/** The quarter turns and mirroring in which a viewport shows its series. */
import { along, dot } from '../../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { PatientPoint, Vector } from '../../../base/records/points.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { use } from '../../../kit/registry.ts';
import { app } from '../app.ts';
import type { Viewport } from '../viewport.ts';
import { type Turn, turnStep } from './viewportView.ts';

const NONE: Turn = { rot: 0, flipH: false, flipV: false };
const ALL: Turn[] = [false, true].flatMap((flipH) => [0, 1, 2, 3].map((rot) => ({ rot, flipH, flipV: false })));
/** Smaller gains are rounding. */
const BETTER = 1e-6;
/** Axes within 45° of each other run the same way. */
const SAME_WAY = 0.7;

type Axes = Required<Pick<ImageRecord, 'rowDir' | 'colDir'>>;
/** The patient's directions that run right and down on the screen. */
type Sides = readonly [right: Vector, down: Vector];

const hasAxes = (image: ImageRecord | null | undefined): image is ImageRecord & Axes =>
  !!image?.rowDir && !!image.colDir;

function sidesOf({ rowDir, colDir }: Axes, turn: Turn): [right: PatientPoint, down: PatientPoint] {
  const x = turnStep([1, 0], turn);
  const y = turnStep([0, 1], turn);
  return [along([0, 0, 0], rowDir, x[0], colDir, y[0]), along([0, 0, 0], rowDir, x[1], colDir, y[1])];
}

/** The turn that brings two directions of the patient nearest to the right and to the bottom of the screen. */
export function turnTowards(image: Axes, [right, down]: Sides): Turn {
  let best = NONE;
  let most = Number.NEGATIVE_INFINITY;
  for (const turn of ALL) {
    const sides = sidesOf(image, turn);
    const score = dot(sides[0], right) + dot(sides[1], down);
    if (score > most + BETTER) [best, most] = [turn, score];
  }
  return best;
}

/**
 * The turn that shows an image with the patient's sides where another image has them. Slabs are built in the usual
 * layout of their plane, the series' own images lie as they were scanned.
 */
export function sameSides(
  { rot, flipH, flipV }: Turn,
  from: ImageRecord | null | undefined,
  to: ImageRecord | null | undefined,
): Turn {
  const turn = { rot, flipH, flipV };
  if (!hasAxes(from) || !hasAxes(to)) return turn;
  if (dot(from.rowDir, to.rowDir) > SAME_WAY && dot(from.colDir, to.colDir) > SAME_WAY) return turn;
  return turnTowards(to, sidesOf(from, turn) as unknown as Sides);
}

/** The turn of a plane that nobody has turned yet: a series' own images may need one, and keep the doctor's. */
export function startingTurn({ series, orientation, image }: Viewport): Turn {
  const first = series?.images[0];
  if (!first || orientation !== 'native') return NONE;
  return sameSides({ ...NONE, ...use('breastTurn')?.(first), ...app.turns.get(series.uid) }, first, image);
}

/** The series' own images are shown in another turn than they were scanned in. */
export function isTurnedByItself({ images: [first] }: SeriesRecord): boolean {
  const turn = first && use('breastTurn')?.(first);
  return !!turn && (turn.rot !== 0 || turn.flipH);
}
