/** The radiation dose of one CT series, from its own files. */
import { normalOf } from '../../base/geometry/imagePlane.ts';
import { planeOf } from '../../base/geometry/planes.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { WORD_START } from '../../base/wordEdges.ts';
import { stepOf } from './sliceStep.ts';
import { ctdiValues, isScan } from './sources.ts';

export interface DoseEstimate {
  /** The mean CTDIvol, mGy. */
  ctdi: number;
  /** The scanned extent, cm. */
  len: number;
  /** mGy·cm. */
  dlp: number;
}

/** For an adult, in mSv per mGy·cm (ICRP Publication 102). */
export const K = { head: 0.0021, neck: 0.0059, chest: 0.014, abdomen: 0.015 };
export type Region = keyof typeof K;

/** The first that fits counts: "head and neck" is head. */
const WORDS: [Region, RegExp][] = [
  ['head', /* no-i18n */ /head|brain|skull|голов|мозг|череп/i],
  ['neck', /* no-i18n */ /neck|carotid|шея|шей(?!к)|шеи|сонн/i],
  ['chest', /* no-i18n */ /chest|thorax|lung|груд|легк|лёгк|огк/i],
  ['abdomen', new RegExp(/* no-i18n */ `abd|pelvi|liver|kidney|renal|живот|брюш|${WORD_START}таз|почк|печен`, 'i')],
];

export function region({ bodyPart, studyDesc, seriesDesc }: ImageRecord): Region | undefined {
  const text = [bodyPart, studyDesc, seriesDesc].join(' ');
  return WORDS.find(([, words]) => words.test(text))?.[0];
}

const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;

/** Millimetres along the table. A reformat that stands along it covers them with its pictures, not with their number. */
function coverage(images: readonly ImageRecord[]): number {
  const stack = stepOf(images) * images.length;
  const [first] = images;
  const normal = first && normalOf(first);
  if (!normal || planeOf(normal) === 'axial') return stack;
  const { rowDir, colDir, cols, rows, colSpacing, rowSpacing } = first;
  const sides = [stack * normal[2], cols * colSpacing * rowDir![2], rows * rowSpacing * colDir![2]];
  return sides.reduce((sum, side) => sum + Math.abs(side), 0);
}

/** A reformat keeps the CTDIvol of the scan that it was made from, and may show less of it, or empty space beyond. */
function scanOf(images: readonly ImageRecord[], study: readonly SeriesRecord[]): readonly ImageRecord[] {
  const isTopogram = /LOCALIZER/.test(images[0]?.imageType ?? '');
  if (isTopogram || isScan({ images: [...images] })) return images;
  const away = (one: SeriesRecord) => Math.abs(mean(ctdiValues(one.images)) - mean(ctdiValues(images)));
  const scans = study.filter(
    (one) =>
      isScan(one) && ctdiValues(one.images).length && one.images[0]!.frameOfReference === images[0]!.frameOfReference,
  );
  return scans.sort((a, b) => away(a) - away(b) || coverage(b.images) - coverage(a.images))[0]?.images ?? images;
}

/** Null when no slice has a CTDIvol. Slices without one still count for the extent. */
export function estimateDose(images: readonly ImageRecord[], study: readonly SeriesRecord[] = []): DoseEstimate | null {
  if (!ctdiValues(images).length) return null;
  const scan = scanOf(images, study);
  const [ctdi, len] = [mean(ctdiValues(scan)), coverage(scan) / 10];
  return { ctdi, len, dlp: ctdi * len };
}
