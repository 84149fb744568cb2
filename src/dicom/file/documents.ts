/** What a study's files without a picture are. */
import type { DataSet } from 'dicom-parser';
import type { DocumentKind } from '../../base/records/images.ts';
import { text } from './fields.ts';

const CLASS = '1.2.840.10008.5.1.4.1.1.';
/** The first that fits. */
const KINDS: [RegExp, DocumentKind][] = [
  [/^88\.(67|68|73|76)$/, 'dose'],
  [/^88\./, 'report'],
  [/^104\.1$/, 'pdf'],
];

/** Nothing for a file that belongs to no study. */
export function documentKind(set: DataSet): DocumentKind | undefined {
  const sopClass = text(set, 'x00080016');
  if (!sopClass || !text(set, 'x0020000d')) return undefined;
  return KINDS.find(([ids]) => ids.test(sopClass.replace(CLASS, '')))?.[1] ?? 'other';
}
