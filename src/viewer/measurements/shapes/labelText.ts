/** The value of a mark in words, as it stands on the image, in the rows below it, in the notes and in the report. */

import type { ImageRecord } from '../../../base/records/images.ts';
import type { ImagePoint } from '../../../base/records/points.ts';
import { T } from '../../../i18n/language.ts';
import { fixed } from '../../../kit/wording/numbers.ts';
import { valueText } from '../../display/valueText.ts';
import type { Mark } from './mark.ts';
import { fmtLen, hasSpacing, mmDist, mmStep, type Spaced, shapePts } from './millimetres.ts';
import { regionText } from './regions/regionText.ts';
import { kindOf, type MarkRow } from './tools.ts';

const degrees = (radians: number) => (radians * 180) / Math.PI;

/** Empty when there is nothing to tell. */
export function labelText(image: ImageRecord, mark: Mark): string {
  if (mark.ellText !== undefined) return mark.ellText;
  return TEXTS[kindOf(mark.type).value](image, mark);
}

type ValueOf = (image: ImageRecord, mark: Mark) => string;

const TEXTS: Record<MarkRow['value'], ValueOf> = {
  length: (image, { pts }) => (pts.length > 1 ? fmtLen(image, pathLength(image, pts.slice(0, 2))) : ''),
  size: (image, mark) => `${T('Д')}${mark.axis ?? '?'}: ${TEXTS.length(image, mark)}`,
  pathLength: (image, { pts }) => fmtLen(image, pathLength(image, pts)),
  curveLength: (image, { pts }) => `CPR · ${fmtLen(image, smoothLen(image, pts))}`,
  twoLengths: crossedLines,
  angle: angleText,
  cobb: cobbText,
  tttg: (_, { pts, mm }) =>
    pts.length < 4 || mm === null || mm === undefined
      ? `шаг ${Math.min(pts.length, 4)} из 4`
      : `${fixed(Math.abs(mm), 1)} мм`,
  cardiothoracic: cardiothoracicText,
  ventricles: ventricleText,
  pixel: pointText,
  region: regionText,
  none: () => '',
};

function pathLength(image: Spaced, pts: readonly ImagePoint[]): number {
  return pts.reduce((sum, point, i) => sum + (i ? mmDist(image, pts[i - 1]!, point) : 0), 0);
}

/** The longer line first; the shorter one is told in the longer one's unit. */
function crossedLines(image: ImageRecord, mark: Mark): string {
  const [a, b, c, d] = shapePts(image, mark);
  if (!a || !b) return '';
  const first = mmDist(image, a, b);
  if (!c || !d) return fmtLen(image, first);
  const second = mmDist(image, c, d);
  const [long, short] = first < second ? [second, first] : [first, second];
  const inCm = hasSpacing(image) && long >= 10;
  return `${fmtLen(image, long)} × ${inCm ? `${fixed(short / 10, 2)} см` : fmtLen(image, short)}`;
}

/** Degrees at the middle one of three points; NaN without an angle. */
export function angleOf(image: Spaced, { pts: [end, vertex, otherEnd] }: Mark): number {
  if (!end || !vertex || !otherEnd) return Number.NaN;
  const [u, v] = [mmStep(image, vertex, end), mmStep(image, vertex, otherEnd)];
  const cos = (u[0] * v[0] + u[1] * v[1]) / (Math.hypot(...u) * Math.hypot(...v));
  return degrees(Math.acos(Math.min(1, Math.max(-1, cos))));
}

function angleText(image: ImageRecord, mark: Mark): string {
  const angle = angleOf(image, mark);
  return Number.isFinite(angle) ? `${fixed(angle, 1)}°` : '';
}

/** The acute angle between two lines, in degrees; NaN without one. */
export function cobbOf(image: Spaced, { pts: [a, b, c, d], sl, cobbAngle }: Mark): number {
  if (!a || !b || !c || !d) return Number.NaN;
  const angle = sl && sl[0] !== sl[2] ? cobbAngle : angleBetween(mmStep(image, a, b), mmStep(image, c, d));
  return angle ?? Number.NaN;
}

/** With the angle beside it. */
function cobbText(image: ImageRecord, mark: Mark): string {
  const angle = cobbOf(image, mark);
  return Number.isFinite(angle) ? `${fixed(angle, 1)}° (${fixed(180 - angle, 1)}°)` : '';
}

/** 0 to 90 degrees; nothing for a line without length. */
export function angleBetween(u: readonly number[], v: readonly number[]): number | null {
  const size = Math.hypot(...u) * Math.hypot(...v);
  const product = u.reduce((sum, value, i) => sum + value * v[i]!, 0);
  return size ? degrees(Math.acos(Math.min(1, Math.abs(product) / size))) : null;
}

function ventricleText(image: ImageRecord, { pts: [a, b, c, d], model }: Mark): string {
  if (!a || !b) return '';
  const right = mmDist(image, a, b);
  if (!c || !d) return `ПЖ ${fmtLen(image, right)}`;
  const left = mmDist(image, c, d);
  // Ends that stand by the model may lie millimetres off the wall.
  const about = model?.includes(true) ? '≈' : '';
  const ratio = left ? about + fixed(right / left, 2) : '—';
  return `ПЖ ${fmtLen(image, right)} · ЛЖ ${fmtLen(image, left)} · ПЖ/ЛЖ ${ratio}`;
}

/**
 * The heart's borders may be marked at different heights, so its width is taken along the line across the thorax.
 */
function cardiothoracicRatio(image: Spaced, [a, b, c, d]: readonly ImagePoint[]): number | null {
  if (!a || !b || !c || !d) return null;
  const [heart, thorax] = [mmStep(image, a, b), mmStep(image, c, d)];
  const across = Math.abs(heart[0] * thorax[0] + heart[1] * thorax[1]);
  const size = thorax[0] ** 2 + thorax[1] ** 2;
  return size && across ? across / size : null;
}

function cardiothoracicText(image: ImageRecord, { pts }: Mark): string {
  const ratio = cardiothoracicRatio(image, pts);
  return ratio === null ? '' : `${T('КТИ')} ${fixed(ratio * 100, 1)} %`;
}

function pointText(image: ImageRecord, { pts: [point] }: Mark): string {
  const { pixels, cols, rows, validMask } = image;
  if (!point || !pixels) return '';
  const [x, y] = [Math.floor(point[0]), Math.floor(point[1])];
  if (x < 0 || y < 0 || x >= cols || y >= rows || (validMask && !validMask[y * cols + x])) return '';
  return valueText(image, pixels[y * cols + x]!);
}

const CURVE_STEPS = 24;

/** Along the smooth curve through the points, which is the one that a curved reformat follows. */
function smoothLen(image: Spaced, pts: readonly ImagePoint[]): number {
  if (pts.length < 2) return 0;
  const at = (i: number) => pts[Math.min(pts.length - 1, Math.max(0, i))]!;
  const samples: ImagePoint[] = [pts[0]!];
  for (let i = 0; i + 1 < pts.length; i++)
    for (let step = 1; step <= CURVE_STEPS; step++)
      samples.push(onCurve([at(i - 1), at(i), at(i + 1), at(i + 2)], step / CURVE_STEPS));
  return pathLength(image, samples);
}

/** Between the middle two of four points. */
function onCurve([p, q, r, s]: [ImagePoint, ImagePoint, ImagePoint, ImagePoint], t: number): ImagePoint {
  const along = (k: 0 | 1) =>
    0.5 *
    (2 * q[k] +
      (r[k] - p[k]) * t +
      (2 * p[k] - 5 * q[k] + 4 * r[k] - s[k]) * t * t +
      (3 * q[k] - p[k] - 3 * r[k] + s[k]) * t * t * t);
  return [along(0), along(1)];
}
