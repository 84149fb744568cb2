/**
 * Scrolls of axial series that have one name and lie at separate levels, in the order of their image positions. In the
 * spine they only tell where marks made on them belong now; elsewhere they are shown.
 */

import { normalOf } from '../../../base/geometry/imagePlane.ts';
import { planeOf } from '../../../base/geometry/planes.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { groupBy } from '../../../dicom/grouping/lists.ts';
import { isHeartCine } from '../../../dicom/recognising/dynamics.ts';
import { cleanedName } from './blockNames.ts';

/** The head is up. */
const headFoot = ({ position }: ImageRecord): number => position?.[2] ?? 0;
const firstLevel = ({ images }: SeriesRecord): number => headFoot(images[0]!);
const downwards = (a: SeriesRecord, b: SeriesRecord) => firstLevel(b) - firstLevel(a);

type Range = [low: number, high: number];

function rangeOf({ images }: SeriesRecord): Range {
  const levels = images.map(headFoot);
  return [Math.min(...levels), Math.max(...levels)];
}

function isCandidate(series: SeriesRecord): boolean {
  const { images, phases, bGroup, echoGroup, derived, localizer } = series;
  const [first] = images;
  if (!first || phases || bGroup || echoGroup || derived || localizer || first.isAdc) return false;
  const normal = normalOf(first);
  // Cines of the heart, one series a slice, lie at separate levels too.
  return !!normal && planeOf(normal) === 'axial' && !isHeartCine(series);
}

/** Series that share more than half of the smaller one's levels repeat each other. */
function repeats([lowA, highA]: Range, [lowB, highB]: Range): boolean {
  const shared = Math.min(highA, highB) - Math.max(lowA, lowB);
  return shared > Math.min(highA - lowA || 1, highB - lowB || 1) / 2;
}

function scrollOf(series: SeriesRecord[]): SeriesRecord | null {
  const blocks = series.filter(({ images }) => images.length > 1).sort(downwards);
  if (blocks.length < 2) return null;
  const ranges = blocks.map(rangeOf);
  if (ranges.some((range, i) => ranges.slice(i + 1).some((other) => repeats(range, other)))) return null;
  const singles = series.filter(({ images }) => images.length === 1);
  const apart = singles.filter((one) =>
    ranges.every(([low, high]) => firstLevel(one) < low - 1 || firstLevel(one) > high + 1),
  );
  const first = blocks[0]!;
  const { phases, bGroup, geometry, volume, ...fields } = first;
  return {
    ...fields,
    uid: `${first.uid}#blocks`,
    desc: `${cleanedName(first.desc)} · все блоки (${blocks.length})`,
    images: [...blocks, ...apart].flatMap(({ images }) => images).sort((a, b) => headFoot(b) - headFoot(a)),
    blocks: [...blocks, ...singles].sort(downwards),
  };
}

export function earlierScrolls({ series }: StudyRecord): SeriesRecord[] {
  const key = ({ modality, desc }: SeriesRecord) => `${modality} ${cleanedName(desc).toUpperCase()}`;
  return [...groupBy(series.filter(isCandidate), key).values()].map(scrollOf).filter((scroll) => scroll !== null);
}
