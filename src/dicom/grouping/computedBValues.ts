import type { ImageRecord } from '../../base/records/images.ts';

/** "B-50-800 Synthetic B-1400-2000": the numbers after the word are the computed ones. */
const LISTED = /(?:synthetic|computed|calc\w*?)[\s_]*b[\s_=-]*(\d[\d\s,_-]*)/i;
const NAMED = /synthetic|computed|calc_?bval/i;

/** The scanner worked this b-value out from others. It is shown, but no map may be fitted through it. */
export function isComputedB({ imageType, seriesDesc, bValue }: ImageRecord): boolean {
  if (/CALC|COMPUTED|SYNTH/.test(imageType)) return true;
  const listed = LISTED.exec(seriesDesc)?.[1];
  if (listed) return (listed.match(/\d+/g) ?? []).map(Number).includes(bValue ?? Number.NaN);
  return NAMED.test(seriesDesc);
}
