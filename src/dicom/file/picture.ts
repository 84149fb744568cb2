import type { DataSet } from 'dicom-parser';
import { binary } from './fields.ts';

/**
 * The size of the picture that a file holds; nothing for reports, presentation states and other documents of a study.
 * Whoever counts, shows or lists pictures asks here. The header is enough, since a picture may be cut off after it.
 */
export function pictureSize(set: DataSet): { rows: number; cols: number } | undefined {
  const [rows, cols] = [binary(set, 'x00280010', 'US'), binary(set, 'x00280011', 'US')];
  return rows && cols ? { rows, cols } : undefined;
}
