/** Where vertebra labels and their name plates stand on an image. */
import { dropOnto, hasPatientPlane, type PlacedImage } from '../../../base/geometry/imagePlane.ts';
import { dot } from '../../../base/geometry/vectors.ts';
import { toScreen } from '../../../base/geometry/viewTransform.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { VertebraLabel } from '../../../base/records/measurements.ts';
import type { ImagePoint, PatientPoint, Vector } from '../../../base/records/points.ts';
import type { ViewTransform } from '../../../base/records/views.ts';
import { annFont, annSize } from '../../../kit/look/textSize.ts';
import { canvasSize } from '../../display/frame/canvasSize.ts';

export const PLATE_TEXT = 12;
/** Between a point and its plate, which so stands clear of the vertebral body. */
const GAP = 48;
const BETWEEN_PLATES = 3;
const BORDER = 2;

const FRONT: Vector = [0, -1, 0];
const RIGHT: Vector = [-1, 0, 0];

export interface Plate {
  label: VertebraLabel;
  /** The label's point on the canvas. */
  x: number;
  y: number;
  w: number;
  h: number;
  /** 1: right of the point. */
  side: 1 | -1;
  /** The plate's left edge and its middle height. */
  px: number;
  py: number;
}

/** Null for a point too far from the image's plane. */
export function vertOnImage(image: ImageRecord, position: PatientPoint): ImagePoint | null {
  if (!hasPatientPlane(image)) return null;
  const { point, away } = dropOnto(image, position);
  return Math.abs(away) <= 0.75 * Math.max(image.sliceThickness || 0, image.colSpacing, 3) ? point : null;
}

/** In front of the spine on a sagittal image, on the patient's right on a coronal one. */
function freeSide({ rowDir, colDir, colSpacing, rowSpacing }: PlacedImage, t: ViewTransform): Plate['side'] {
  const across = (way: Vector) => (t.a * dot(way, rowDir)) / colSpacing + (t.c * dot(way, colDir)) / rowSpacing;
  const [front, right] = [across(FRONT), across(RIGHT)];
  return (Math.abs(front) >= Math.abs(right) ? front : right) > 0 ? 1 : -1;
}

/** From top to bottom. Leaves the plates' font on the context. */
export function vertLayout(
  ctx: CanvasRenderingContext2D,
  labels: readonly VertebraLabel[],
  image: ImageRecord,
  t: ViewTransform,
  scale = 1,
): Plate[] {
  if (!labels.length || !hasPatientPlane(image)) return [];
  ctx.font = annFont(PLATE_TEXT * scale, 700);
  const [h, gap] = [1.5 * annSize(PLATE_TEXT * scale), annSize(GAP * scale)];
  const points = labels.flatMap((label) => {
    const point = vertOnImage(image, label.pos);
    if (!point) return [];
    const [x, y] = toScreen(t, point);
    return [{ label, x, y, w: ctx.measureText(label.name).width + 12 * scale, h }];
  });
  const leftEdge = ({ x, w }: { x: number; w: number }, side: number) => (side > 0 ? x + gap : x - gap - w);
  const [width] = canvasSize(ctx);
  const wanted = freeSide(image, t);
  const fits = points.every(
    (one) => leftEdge(one, wanted) >= BORDER && leftEdge(one, wanted) + one.w <= width - BORDER,
  );
  const side = (fits ? wanted : -wanted) as Plate['side'];
  let free = Number.NEGATIVE_INFINITY;
  return points
    .sort((a, b) => a.y - b.y)
    .map((one) => {
      const py = Math.max(one.y, free);
      free = py + h + BETWEEN_PLATES * scale;
      return dragged({ ...one, side, px: leftEdge(one, side), py }, t);
    });
}

function dragged(plate: Plate, { a, b, c, d }: ViewTransform): Plate {
  if (!plate.label.off) return plate;
  const [dx, dy] = plate.label.off;
  const px = plate.px + a * dx + c * dy;
  return { ...plate, px, py: plate.py + b * dx + d * dy, side: px + plate.w / 2 > plate.x ? 1 : -1 };
}
