/** What the doctor chose in the export dialog, and which choices go together. */

export type What = 'image' | 'series' | 'range' | 'study' | 'keys';
export type Format = 'dicom' | 'png' | 'jpeg' | 'video';

export interface Choices {
  what: What;
  format: Format;
  zip: boolean;
  anonymize: boolean;
  name: string;
  id: string;
  keepPrivate: boolean;
  scale: number;
  fps: number;
  measures: boolean;
  labels: boolean;
  /** Slice numbers from 1, as they were typed. */
  first: number;
  last: number;
}

/** `viewport` is absent for a study from a list, of which only the files can be had. */
export function canChoose(what: What, format: Format, viewport: { hasKeys(): boolean } | undefined): boolean {
  if (!viewport) return what === 'study' && format === 'dicom';
  if (format === 'video') return what === 'series' || what === 'range';
  return what !== 'keys' || (format !== 'dicom' && viewport.hasKeys());
}

export function isRangeWithin({ first, last }: Choices, count: number): boolean {
  return Number.isInteger(first) && Number.isInteger(last) && first >= 1 && first <= last && last <= count;
}
