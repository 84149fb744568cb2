import { elements } from '@iwharris/dicom-data-dictionary';
import type { DataSet, Element } from 'dicom-parser';
import { binary } from '../../file/fields.ts';

/** "x0018103e" as "0018,103E". */
export function tagText({ tag }: Element): string {
  return `${tag.slice(1, 5)},${tag.slice(5)}`.toUpperCase();
}

/** The head of every file, which the dictionary leaves out. */
const HEAD: Record<string, string> = {
  '0002,0000': 'FileMetaInformationGroupLength',
  '0002,0001': 'FileMetaInformationVersion',
  '0002,0002': 'MediaStorageSOPClassUID',
  '0002,0003': 'MediaStorageSOPInstanceUID',
  '0002,0010': 'TransferSyntaxUID',
  '0002,0012': 'ImplementationClassUID',
  '0002,0013': 'ImplementationVersionName',
  '0002,0016': 'SourceApplicationEntityTitle',
  '0002,0017': 'SendingApplicationEntityTitle',
  '0002,0018': 'ReceivingApplicationEntityTitle',
  '0002,0100': 'PrivateInformationCreatorUID',
  '0002,0102': 'PrivateInformation',
};

/** Empty for an element that nobody has named. */
export function keywordOf(element: Element): string {
  const tag = tagText(element);
  return elements[`(${tag})`]?.keyword ?? HEAD[tag] ?? '';
}

/** How the element's value is stored: as the file says, or as the dictionary does where the file is silent. */
export function vrOf(ds: DataSet, element: Element): string {
  if (element.vr === 'UN') return wideInteger(ds, element) ?? 'UN';
  return element.vr ?? usualVr(ds, element) ?? (element.items ? 'SQ' : 'UN');
}

/** The reader takes the VRs of 64-bit integers for "UN"; they stand eight bytes before the value. */
function wideInteger(ds: DataSet, { dataOffset }: Element): string | undefined {
  const written = String.fromCharCode(...ds.byteArray.subarray(dataOffset - 8, dataOffset - 6));
  return /^[OSU]V$/.test(written) ? written : undefined;
}

/** Some elements may be stored in two ways: as signed numbers where the pixels are signed. */
function usualVr(ds: DataSet, element: Element): string | undefined {
  const vr = elements[`(${tagText(element)})`]?.vr;
  if (vr?.startsWith('US or SS') && binary(ds, 'x00280103', 'US') === 1) return 'SS';
  return vr?.match(/^[A-Z]{2}\b/)?.[0];
}
