/** The radiation dose of one CT series, from its own files. */
import type { ImageRecord } from '../../base/records/images.ts';
import { WORD_START } from '../../base/wordEdges.ts';
import { stepOf } from './sliceStep.ts';
import { ctdiValues } from './sources.ts';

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

/** Null when no slice has a CTDIvol. Slices without one still count for the extent. */
export function estimateDose(images: readonly ImageRecord[]): DoseEstimate | null {
  const values = ctdiValues(images);
  if (!values.length) return null;
  const ctdi = values.reduce((sum, value) => sum + value) / values.length;
  const len = (stepOf(images) * images.length) / 10;
  return { ctdi, len, dlp: ctdi * len };
}
