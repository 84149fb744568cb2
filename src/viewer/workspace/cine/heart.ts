import type { SeriesRecord } from '../../../base/records/series.ts';

/** Words that only studies of the heart have in their names. */
const NAMES =
  /(?<![\p{L}\p{N}_])(cine|sax|lax)(?![\p{L}\p{N}_])|fiesta|truefisp|(?<!\d)[234] ?ch(?![\p{L}\p{N}_])|heart|cardi|сердц/iu;

export function isHeartSeries({ images, desc }: SeriesRecord): boolean {
  const [first] = images;
  return /HEART|CARD/i.test(first?.bodyPart ?? '') || NAMES.test(`${first?.studyDesc ?? ''} ${desc}`);
}
