/** The radiation dose of one CT series, from its own files. */
import { normalOf } from '../../base/geometry/imagePlane.ts';
import { planeOf } from '../../base/geometry/planes.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { WORD_START } from '../../base/wordEdges.ts';
import { areDistinct, groupBy } from '../../dicom/grouping/lists.ts';
import { startOf } from '../../dicom/grouping/phaseTimes.ts';
import { stepOf, thicknessesOf } from './sliceStep.ts';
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

/** A reformat that stands along the table covers it with its pictures, not with their number. In millimetres. */
function upright(images: readonly ImageRecord[]): number | undefined {
  const [first] = images;
  const normal = first && normalOf(first);
  if (!normal || planeOf(normal) === 'axial') return undefined;
  const { rowDir, colDir, cols, rows, colSpacing, rowSpacing } = first;
  const stack = stepOf(images) * images.length;
  const sides = [stack * normal[2], cols * colSpacing * rowDir![2], rows * rowSpacing * colDir![2]];
  return sides.reduce((sum, side) => sum + Math.abs(side), 0);
}

/** Milliseconds: the next phase of contrast begins later. */
const LONGEST_BREATH = 7000;

/** Images of one place. The phases of a heartbeat or breath were computed from one scan. */
function isOneScan(images: readonly ImageRecord[]): boolean {
  const triggers = images.map(({ triggerTime }) => triggerTime);
  const starts = images.map((image) => 1000 * (startOf({ images: [image] }) ?? Number.NaN));
  const times = areDistinct(triggers) ? triggers : starts;
  return Math.max(...times) - Math.min(...times) <= LONGEST_BREATH;
}

/** Fewer images than these are no scan by themselves, but a turn of the tube. */
const LEAST_SCAN = 3;

/**
 * The times that the table went through, each with its images: phases and groups lie over each other. An image that was
 * stored twice, or computed twice of one scan, was exposed once.
 */
function passesOf(images: readonly ImageRecord[]): ImageRecord[][] {
  const placeOf = ({ position }: ImageRecord) => position?.map((value) => value.toFixed(1)).join();
  const shots = groupBy(images, (image) => {
    const { acquisitionNumber, acquisitionTime, temporalPosition, instanceNumber } = image;
    const moment = acquisitionTime ?? `#${instanceNumber}`;
    return [placeOf(image) ?? image.sopUid, acquisitionNumber, temporalPosition, moment].join('|');
  });
  const exposed = [...shots.values()].map(([first]) => first!);
  const scans = [...groupBy(exposed, ({ acquisitionNumber }) => acquisitionNumber).values()];
  return (scans.every(({ length }) => length >= LEAST_SCAN) ? scans : [exposed]).flatMap((scan) => {
    const places = [...groupBy(scan, (image) => placeOf(image) ?? image).values()].map((place) =>
      isOneScan(place) ? place.slice(0, 1) : place,
    );
    const repeats = Math.max(...places.map(({ length }) => length));
    return Array.from({ length: repeats }, (_, i) => places.flatMap((place) => place[i] ?? []));
  });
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
  return scans.sort((a, b) => away(a) - away(b) || b.images.length - a.images.length)[0]?.images ?? images;
}

/** All that was stored as the series of these images: the viewer shows its phases and groups apart. */
function wholeOf(images: readonly ImageRecord[], study: readonly SeriesRecord[]): ImageRecord[] {
  const { seriesUid, seriesNumber } = images[0]!;
  const own = study
    .flatMap((one) => one.images)
    .filter((one) => one.seriesUid === seriesUid && one.seriesNumber === seriesNumber);
  return [...new Set([...images, ...own])];
}

/** Null when no slice has a CTDIvol. Slices without one still count for the extent. */
export function estimateDose(images: readonly ImageRecord[], study: readonly SeriesRecord[] = []): DoseEstimate | null {
  if (!ctdiValues(images).length) return null;
  const scan = scanOf(images, study);
  const height = upright(scan);
  if (height) {
    const ctdi = mean(ctdiValues(scan));
    return { ctdi, len: height / 10, dlp: (ctdi * height) / 10 };
  }
  const passes = passesOf(wholeOf(scan, study));
  const usual = mean(ctdiValues(passes.flat()));
  const slices = passes.flatMap((pass) => {
    const thicknesses = thicknessesOf(pass);
    return pass.map(({ ctdiVol }, i) => ({ cm: thicknesses[i]! / 10, ctdi: ctdiVol || usual }));
  });
  const len = slices.reduce((sum, { cm }) => sum + cm, 0);
  const dlp = slices.reduce((sum, { cm, ctdi }) => sum + cm * ctdi, 0);
  return { ctdi: dlp / len, len, dlp };
}
