/** Axial slices along the spine that turn with the discs. They are read from level to level as one stack. */
import type { PlacedImage } from '../../base/geometry/imagePlane.ts';
import { centreOf, normalOf } from '../../base/geometry/imagePlane.ts';
import { dot } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { isOriginal } from '../header/imageTypes.ts';
import { legacySeriesOrder } from './legacyOrder.ts';
import { byInstance } from './order.ts';
import { planRanges } from './planes.ts';

const SHARED = [
  'frameOfReference',
  'acquisitionNumber',
  'bodyPart',
  'protocolName',
  'seriesDesc',
  'contrastAgent',
  'repetitionTime',
  'inversionTime',
  'echoTime',
  'imageType',
  'sequenceName',
  'scanOptions',
  'rows',
  'cols',
  'rowSpacing',
  'colSpacing',
] as const satisfies (keyof ImageRecord)[];
/** Present where a stack is a repeat of another. A b-value of 0 says nothing: GE writes it into every image. */
const REPEATED = ['temporalPosition', 'triggerTime', 'cardiacPct'] as const satisfies (keyof ImageRecord)[];

const LEAST_SLICES = 4;
const MOST_TILT = Math.cos(Math.PI / 6);
const LEAST_TURN = Math.cos(Math.PI / 60);
/** Millimetres from slice to slice. */
const LEAST_STEP = 1;

export function spineStack(series: SeriesRecord): SeriesRecord | undefined {
  const images = nonParallelAxialStack(series);
  if (!images) return undefined;
  return {
    ...series,
    uid: `${series.uid}#oblique-stack`,
    images,
    nonParallel: true,
    planRanges: planRanges(images),
    legacyNativeOrder: legacySeriesOrder(series, images, true),
  };
}

/** The images in the order of their acquisition, or null for any other series. */
function nonParallelAxialStack(series: SeriesRecord): ImageRecord[] | null {
  if (series.modality !== 'MR' || series.images.length < LEAST_SLICES) return null;
  const images = series.images.toSorted(byInstance);
  const first = images[0]!;
  const isStack =
    first.frameOfReference !== '' &&
    first.instanceNumber > 0 &&
    images.every((image, i) => i === 0 || image.instanceNumber > images[i - 1]!.instanceNumber) &&
    images.every((image) => isPlainSlice(image) && SHARED.every((field) => image[field] === first[field])) &&
    turnsAlongSpine(images) &&
    movesOn(images);
  return isStack ? images : null;
}

function isPlainSlice(image: ImageRecord): boolean {
  return (
    image.mrAcqType === '2D' &&
    image.frames === 1 &&
    !image.enhanced &&
    image.samples === 1 &&
    isOriginal(image) &&
    !/LOCALIZER|PROJECTION|MIP|DIFFUSION|PERFUSION/.test(image.imageType) &&
    !image.bValue &&
    REPEATED.every((field) => image[field] === undefined) &&
    image.rows > 1 &&
    image.cols > 1 &&
    image.rowSpacing > 0 &&
    image.colSpacing > 0 &&
    image.position !== undefined &&
    image.rowDir !== undefined
  );
}

/** Every slice is near to axial and to the first one, and at least one is turned. */
function turnsAlongSpine(images: ImageRecord[]): boolean {
  const normals = images.map((image) => normalOf(image)!);
  const first = normals[0]!;
  const up = Math.sign(first[2]);
  const turns = normals.map((normal) => dot(normal, first));
  return (
    normals.every((normal) => normal[2] * up >= MOST_TILT) &&
    turns.every((turn) => turn >= MOST_TILT) &&
    turns.some((turn) => turn < LEAST_TURN)
  );
}

/** The middles of the slices go steadily up or down; their corners don't when the slices turn. */
function movesOn(images: ImageRecord[]): boolean {
  const heights = images.map((image) => centreOf(image as PlacedImage)[2]);
  const way = Math.sign(heights[1]! - heights[0]!);
  return heights.slice(1).every((height, i) => (height - heights[i]!) * way >= LEAST_STEP);
}
