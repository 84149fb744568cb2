/** C-STORE of files, each in the syntax that it is stored in, or an uncompressed one in that which every PACS takes. */
import { type FileHandle, open } from 'node:fs/promises';
import { basename } from 'node:path';
import { type Outcome, type PacsNode, SENDING_STOPPED, type SendCounts } from '../../../../base/records/network.ts';
import { openDataSet } from '../../../../dicom/file/dataSet.ts';
import { integer, text } from '../../../../dicom/file/fields.ts';
import { EXPLICIT, IMPLICIT } from '../../../../dicom/file/syntaxes.ts';
import { isUid } from '../../../../dicom/file/uids.ts';
import { type Piece, withoutVrs } from '../../../../dicom/main/writing/withoutVrs.ts';
import type { Association, Context } from '../../dimse/association.ts';
import { COMMAND, STATUS } from '../../dimse/command.ts';
import type { Proposal } from '../../dimse/connect.ts';
import type { FileMeta } from '../../dimse/dataSets.ts';
import { SILENT, session } from './session.ts';

const PDU_TIMEOUT_MS = 120_000;
/** Holds the file's own head and the first elements of its data set. */
const HEAD_BYTES = 16 * 1024;
const READ_AT_ONCE = 2 ** 20;
/** A PACS that has ended so many more associations than it has taken files takes none. */
const MOST_BREAKS = 3;
const MOST_PLACES = 10;

interface OutgoingFile extends FileMeta {
  path: string;
  /** Where its data set begins. */
  start: number;
  /** For the doctor: the numbers of its series and image; the file's name where it has none. */
  place: string;
}

async function readAt(handle: FileHandle, position: number, length: number): Promise<Buffer> {
  const { buffer, bytesRead } = await handle.read(Buffer.allocUnsafe(length), 0, length, position);
  return buffer.subarray(0, bytesRead);
}

/** Fails for a file that can't be read or is no DICOM object. */
async function describeFile(path: string): Promise<OutgoingFile> {
  const handle = await open(path);
  const head = await readAt(handle, 0, HEAD_BYTES).finally(() => handle.close());
  const set = await openDataSet(head, 'beginning');
  const uid = (...tags: string[]) => {
    const value = tags.map((tag) => text(set, tag)).find(isUid);
    if (!value) throw new Error('The file lacks a UID');
    return value;
  };
  const numbers = [integer(set, 'x00200011'), integer(set, 'x00200013')];
  return {
    path,
    sopClass: uid('x00080016', 'x00020002'),
    sopInstance: uid('x00080018', 'x00020003'),
    transferSyntax: uid('x00020010'),
    start: set.position,
    place: numbers.some(Boolean) ? numbers.map((number) => number ?? '?').join('/') : basename(path),
  };
}

/** Short pieces go out together: each that is handed over becomes a PDU of its own. */
async function* bytesOf(handle: FileHandle, pieces: Piece[]): AsyncGenerator<Buffer> {
  let short: Buffer[] = [];
  for (const piece of pieces) {
    if (!('from' in piece)) {
      short.push(piece);
      continue;
    }
    if (short.length) yield Buffer.concat(short);
    short = [];
    const end = piece.from + piece.length;
    for (let at = piece.from; at < end; at += READ_AT_ONCE)
      yield await readAt(handle, at, Math.min(READ_AT_ONCE, end - at));
  }
  if (short.length) yield Buffer.concat(short);
}

async function piecesOf(handle: FileHandle, { start, transferSyntax }: OutgoingFile, syntax: string): Promise<Piece[]> {
  if (syntax !== transferSyntax) return withoutVrs(handle, start);
  const { size } = await handle.stat();
  return [{ from: start, length: size - start }];
}

/** The stored syntax has a context of its own, so that a PACS which takes it gets the file unchanged. */
function proposalsFor(files: OutgoingFile[]): Proposal[] {
  const stored = files.map(({ sopClass, transferSyntax }) => `${sopClass} ${transferSyntax}`);
  const plain = files.flatMap(({ sopClass, transferSyntax }) =>
    transferSyntax === EXPLICIT ? `${sopClass} ${IMPLICIT}` : [],
  );
  return [...new Set([...stored, ...plain])].map((kind) => {
    const [abstractSyntax, syntax] = kind.split(' ') as [string, string];
    return { abstractSyntax, transferSyntaxes: [syntax] };
  });
}

function contextFor(association: Association, { sopClass, transferSyntax }: OutgoingFile): Context | undefined {
  const own = association.contextFor(sopClass, transferSyntax);
  return own ?? (transferSyntax === EXPLICIT ? association.contextFor(sopClass, IMPLICIT) : undefined);
}

async function sendFile(association: Association, file: OutgoingFile): Promise<'done' | 'refused' | 'unread'> {
  const context = contextFor(association, file);
  if (!context) return 'refused';
  const handle = await open(file.path).catch(() => null);
  if (!handle) return 'unread';
  try {
    const pieces = await piecesOf(handle, file, context.transferSyntax).catch(() => null);
    if (!pieces) return 'unread';
    const command = { field: COMMAND.store, sopInstance: file.sopInstance };
    const { status = STATUS.processingFailure } = await association.request(context, command, bytesOf(handle, pieces));
    const isWarning = (status & 0xf000) === 0xb000;
    return status === STATUS.success || isWarning ? 'done' : 'refused';
  } finally {
    await handle.close();
  }
}

export async function send(
  node: PacsNode,
  callingAe: string,
  paths: string[],
  progress: (counts: SendCounts) => void,
  signal?: AbortSignal,
): Promise<SendCounts & Outcome> {
  const total = paths.length;
  const tally = { done: 0, refused: 0, unread: 0 };
  const files: OutgoingFile[] = [];
  for (const path of paths)
    await describeFile(path).then(
      (file) => files.push(file),
      () => tally.unread++,
    );

  const options = { proposals: proposalsFor(files), pduTimeoutMs: PDU_TIMEOUT_MS };
  /** Files at which the PACS ended the association. They would end each further try as well. */
  const breaking: OutgoingFile[] = [];
  const rest = [...files];
  let linkError = '';
  while (rest.length && !signal?.aborted && breaking.length < MOST_BREAKS + tally.done) {
    let current: OutgoingFile | undefined;
    linkError = await session(node, callingAe, options, async (association) => {
      while (rest.length && !signal?.aborted) {
        current = rest.shift()!;
        tally[await sendFile(association, current)]++;
        progress({ done: tally.done, failed: tally.refused, total });
        current = undefined;
      }
    });
    if (!current || linkError === SILENT) break;
    breaking.push(current);
    // Odd files lie side by side, as a series of them does: the others go first.
    rest.reverse();
  }

  const failed = total - tally.done;
  if (signal?.aborted && failed) return { done: tally.done, failed, total, ok: false, error: SENDING_STOPPED };
  const places = files.filter((file) => breaking.includes(file)).map(({ place }) => place);
  if (places.length > MOST_PLACES) places.splice(MOST_PLACES, places.length, '…');
  const broken = places.length && !rest.length && `PACS прерывает связь на снимках (серия/номер): ${places.join(', ')}`;
  const reason =
    failed === tally.unread
      ? `Не удалось прочитать файлов: ${failed}`
      : 'PACS не принял часть снимков (формат сжатия или тип не поддерживается)';
  return { done: tally.done, failed, total, ok: !failed, error: failed ? broken || linkError || reason : '' };
}
