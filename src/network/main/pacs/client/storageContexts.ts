/**
 * What a C-GET offers to receive. An archive sends an image as it is stored only when its class and its syntax have a
 * context to themselves; otherwise it converts the image or gives up. One association has too few contexts for every
 * such pair, so the classes that the study is likely to hold get theirs, and the others one for all.
 */
import { isUid } from '../../../../dicom/file/uids.ts';
import { MOST_CONTEXTS, type Proposal } from '../../dimse/connect.ts';
import { ACCEPTED_SYNTAXES } from '../../receiver/acceptedSyntaxes.ts';

const storage = (...numbers: string[]) => numbers.map((number) => `1.2.840.10008.5.1.4.1.1.${number}`);

/** The usual class of each modality first. */
const BY_MODALITY = new Map([
  ['MR', storage('4', '4.1', '4.2', '4.3', '4.4')],
  ['CT', storage('2', '2.1', '2.2')],
  ['CR', storage('1')],
  ['DX', storage('1.1', '1.1.1')],
  ['MG', storage('1.2', '1.2.1', '13.1.3')],
  ['PT', storage('128', '130')],
  ['US', storage('6.1', '3.1')],
  ['XA', storage('12.1', '12.1.1')],
  ['RF', storage('12.2')],
  ['NM', storage('20')],
]);
/** Screen captures come with studies of every modality. */
const SECONDARY_CAPTURE = storage('7');
/** When the PACS tells nothing about the study. */
const COMMONEST = storage('4', '2', '4.1', '1', '1.1', '1.2');
/** Multi-frame captures, presentation states, raw data, segmentations, reports, key objects and PDF documents. */
const OTHERS = storage('7.2', '7.3', '7.4', '11.1', '66', '66.4', '88.11', '88.22', '88.33', '88.59', '88.67', '104.1');

export interface StudyContents {
  sopClasses: string[];
  modalities: string[];
}

export function storageProposals({ sopClasses, modalities }: StudyContents): Proposal[] {
  const ofModalities = modalities.map((modality) => BY_MODALITY.get(modality) ?? []);
  const usual = ofModalities.flatMap((classes) => classes.slice(0, 2));
  const likely = [...sopClasses.filter(isUid), ...usual, ...SECONDARY_CAPTURE, ...ofModalities.flat(), ...COMMONEST];
  // One context is that of the request itself.
  const room = MOST_CONTEXTS - 1;
  const classes = [...new Set([...likely, ...[...BY_MODALITY.values()].flat(), ...OTHERS])].slice(0, room);
  const withOwnContexts = Math.floor((room - classes.length) / ACCEPTED_SYNTAXES.length);
  const singly = ACCEPTED_SYNTAXES.map((syntax) => [syntax]);
  // The context with all syntaxes comes first: some archives use no other, and choose in it what they keep.
  return classes.flatMap((abstractSyntax, i) =>
    [ACCEPTED_SYNTAXES, ...(i < withOwnContexts ? singly : [])].map((transferSyntaxes) => ({
      abstractSyntax,
      transferSyntaxes,
    })),
  );
}
