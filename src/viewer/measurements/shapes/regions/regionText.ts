/** The values that stand beside a closed region. */

import type { ImageRecord } from '../../../../base/records/images.ts';
import { isCt } from '../../../../dicom/header/imageTypes.ts';
import { fixed, fmtVal } from '../../../../kit/wording/numbers.ts';
import { ADC_UNIT, isEadc } from '../../../display/valueText.ts';
import type { Mark } from '../mark.ts';
import { hasSpacing } from '../millimetres.ts';
import { areaOf } from './area.ts';
import { eachSpanInside, measuredShape, type RegionStats, regionStats } from './regionStats.ts';

interface Known {
  /** What the text was made from. The pixels may leave the memory meanwhile. */
  key: string;
  pixels?: WeakRef<NonNullable<ImageRecord['pixels']>>;
  text: string;
}

/**
 * Viewports ask for their texts with every frame. Kept outside the marks, which are saved, and for each image, since
 * one region may stand on several phases at once.
 */
const known = new WeakMap<object, WeakMap<ImageRecord, Known>>();

declare module '../../../../base/records/images.ts' {
  interface ImageRecord {
    /** Counts how often a perfusion map was computed. */
    perfRevision?: number;
  }
}

export function regionText(image: ImageRecord, mark: Mark): string {
  const key = `${JSON.stringify(mark.pts)}|${image.cols}x${image.rows}|${image.perfRevision ?? 0}`;
  const { pixels } = image;
  const byImage = known.get(mark) ?? new WeakMap<ImageRecord, Known>();
  known.set(mark, byImage);
  const found = byImage.get(image);
  if (found?.key === key && found.pixels?.deref() === pixels) return found.text;
  const stats = regionStats(image, mark);
  const text = [...(stats ? statLines(image, stats) : []), areaLine(image, mark)].join('\n');
  byImage.set(image, { key, text, pixels: pixels && new WeakRef(pixels) });
  return text;
}

export function statLines(image: ImageRecord, stats: Pick<RegionStats, 'mean' | 'sd' | 'min' | 'max'>): string[] {
  const title = image.isAdc ? `ADC (${ADC_UNIT})` : isEadc(image) ? 'eADC' : isCt(image) ? 'Плотность, HU' : '';
  return [
    ...(title ? [title] : []),
    `Среднее: ${fmtVal(stats.mean)}  SD: ${fmtVal(stats.sd)}`,
    `Мин: ${fmtVal(stats.min)}  Макс: ${fmtVal(stats.max)}`,
  ];
}

const runsOver = ({ cols, rows }: ImageRecord, { pts }: Pick<Mark, 'type' | 'pts'>) =>
  pts.some(([x, y]) => x < 0 || y < 0 || x > cols || y > rows);

function pixelsOnImage(image: ImageRecord, shape: Pick<Mark, 'type' | 'pts'>): number {
  let count = 0;
  eachSpanInside(image, shape, (first, last) => {
    count += Math.max(0, last - first + 1);
  });
  return count;
}

function areaLine(image: ImageRecord, mark: Mark): string {
  const shape = measuredShape(mark);
  const over = runsOver(image, shape);
  const text = `Площадь: ${fmtArea(image, over ? pixelsOnImage(image, shape) : areaOf(shape))}`;
  return over ? `${text} (в пределах снимка)` : text;
}

function fmtArea(image: ImageRecord, pixels: number): string {
  if (!hasSpacing(image)) return `${Math.round(pixels)} пикс.²`;
  const mm2 = pixels * image.colSpacing * image.rowSpacing;
  return Number(mm2.toFixed(1)) < 100 ? `${fixed(mm2, 1)} мм²` : `${fixed(mm2 / 100, 2)} см²`;
}
