/** One DICOM file in memory. */
import { deflateRawSync } from 'node:zlib';
import { type Coding, type DataSet, encapsulate, encodeDataSet, joinBytes } from './elements.ts';

export const SYNTAXES = {
  implicit: '1.2.840.10008.1.2',
  explicit: '1.2.840.10008.1.2.1',
  deflated: '1.2.840.10008.1.2.1.99',
  'big endian': '1.2.840.10008.1.2.2',
  RLE: '1.2.840.10008.1.2.5',
  'JPEG baseline': '1.2.840.10008.1.2.4.50',
  'JPEG extended': '1.2.840.10008.1.2.4.51',
  'JPEG lossless': '1.2.840.10008.1.2.4.57',
  'JPEG lossless SV1': '1.2.840.10008.1.2.4.70',
  'JPEG-LS': '1.2.840.10008.1.2.4.80',
  'JPEG-LS near': '1.2.840.10008.1.2.4.81',
  'JPEG 2000 lossless': '1.2.840.10008.1.2.4.90',
  'JPEG 2000': '1.2.840.10008.1.2.4.91',
  'HTJ2K lossless': '1.2.840.10008.1.2.4.201',
  'HTJ2K RPCL': '1.2.840.10008.1.2.4.202',
  HTJ2K: '1.2.840.10008.1.2.4.203',
} as const;

export type Syntax = keyof typeof SYNTAXES;
type Uncompressed = 'implicit' | 'explicit' | 'deflated' | 'big endian';
export type Compressed = Exclude<Syntax, Uncompressed>;

export interface FileOptions {
  syntax?: Syntax;
  /** Compressed frames, each as its fragments; uncompressed ones go into the data set as `PixelData`. */
  frames?: readonly Uint8Array[][];
  /** Tell where each compressed frame begins, or leave zeros in the place of that. */
  offsetTable?: boolean | 'zeros';
  openSequences?: boolean;
  /** More elements of the file's head, or others: a `TransferSyntaxUID` that nobody knows, say. */
  meta?: DataSet;
}

export function dicomFile(set: DataSet, options: FileOptions = {}): Uint8Array {
  const { syntax = 'explicit', frames, offsetTable = true, openSequences } = options;
  const coding: Coding = { bigEndian: syntax === 'big endian', implicit: syntax === 'implicit', openSequences };
  const meta = encodeDataSet({
    FileMetaInformationVersion: Uint8Array.of(0, 1),
    MediaStorageSOPClassUID: set.SOPClassUID,
    MediaStorageSOPInstanceUID: set.SOPInstanceUID,
    TransferSyntaxUID: SYNTAXES[syntax],
    ImplementationClassUID: '2.25.1',
    ...options.meta,
  });
  let body = encodeDataSet(set, coding);
  if (frames) body = joinBytes([body, encapsulate(frames, offsetTable)]);
  if (syntax === 'deflated') body = deflateRawSync(body);
  const begin = new Uint8Array(132);
  begin.set(new TextEncoder().encode('DICM'), 128);
  return joinBytes([begin, encodeDataSet({ FileMetaInformationGroupLength: meta.length }), meta, body]);
}
