/** The protocol data units of the DICOM upper layer (PS3.8, section 9.3), as bytes and as records. */
import { DimseError, type Failure, parsing } from './errors.ts';

export const PDU = {
  associateRequest: 1,
  associateAccept: 2,
  associateReject: 3,
  data: 4,
  releaseRequest: 5,
  releaseResponse: 6,
  abort: 7,
} as const;

/** Type, a reserved byte and the length of the body. */
export const PDU_HEAD = 6;
/** Length, context ID and control byte in front of a fragment. */
export const FRAGMENT_HEAD = 6;
/** The longest P-DATA body that we announce and send. */
const MAX_PDU = 65536;

export const IMPLEMENTATION_UID = '2.25.189340672510384572961087234519806637421';
export const IMPLEMENTATION_NAME = 'QUILLORA';
const DICOM_APPLICATION = '1.2.840.10008.3.1.1.1';

const ITEM = {
  application: 0x10,
  proposedContext: 0x20,
  contextResult: 0x21,
  abstractSyntax: 0x30,
  transferSyntax: 0x40,
  user: 0x50,
  maxPdu: 0x51,
  implementationUid: 0x52,
  role: 0x54,
  implementationName: 0x55,
} as const;
/** Protocol version, both AE titles and reserved bytes. */
const FIXED_FIELDS = 68;

export const CONTEXT_RESULT = { accepted: 0, transferSyntaxesNotSupported: 4 } as const;

export interface ProposedContext {
  id: number;
  abstractSyntax: string;
  transferSyntaxes: readonly string[];
}

export interface ContextResult {
  id: number;
  result: number;
  transferSyntax: string;
}

export interface Titles {
  calledAe: string;
  callingAe: string;
}

/** One piece of a command or of a data set. */
export interface Fragment {
  contextId: number;
  isCommand: boolean;
  isLast: boolean;
  bytes: Buffer;
}

const ascii = (text: string) => Buffer.from(text, 'latin1');
const textOf = (bytes: Buffer) => bytes.toString('latin1').replaceAll('\0', '').trim();

function bigEndian(value: number, size: 2 | 4): Buffer {
  const bytes = Buffer.alloc(size);
  bytes.writeUIntBE(value, 0, size);
  return bytes;
}

function framed(type: number, lengthSize: 2 | 4, parts: Buffer[]): Buffer {
  const body = Buffer.concat(parts);
  return Buffer.concat([Buffer.of(type, 0), bigEndian(body.length, lengthSize), body]);
}
const pdu = (type: number, ...parts: Buffer[]) => framed(type, 4, parts);
const item = (type: number, ...parts: Buffer[]) => framed(type, 2, parts);

function itemsOf(bytes: Buffer, wanted: number): Buffer[] {
  const found: Buffer[] = [];
  for (let at = 0; at < bytes.length; ) {
    const end = at + 4 + bytes.readUInt16BE(at + 2);
    if (end > bytes.length) throw new RangeError();
    if (bytes[at] === wanted) found.push(bytes.subarray(at + 4, end));
    at = end;
  }
  return found;
}

function associate(type: number, { calledAe, callingAe }: Titles, contexts: Buffer[], roles: Buffer[]): Buffer {
  const title = (ae: string) => ascii(ae.padEnd(16).slice(0, 16));
  const user = item(
    ITEM.user,
    item(ITEM.maxPdu, bigEndian(MAX_PDU, 4)),
    item(ITEM.implementationUid, ascii(IMPLEMENTATION_UID)),
    ...roles,
    item(ITEM.implementationName, ascii(IMPLEMENTATION_NAME)),
  );
  const fixed = [Buffer.of(0, 1, 0, 0), title(calledAe), title(callingAe), Buffer.alloc(32)];
  return pdu(type, ...fixed, item(ITEM.application, ascii(DICOM_APPLICATION)), ...contexts, user);
}

/** For the classes in `provided` the caller offers to be the SCP: a C-GET's images come back this way. */
export function encodeRequest(titles: Titles, contexts: ProposedContext[], provided: readonly string[] = []): Buffer {
  const proposed = contexts.map(({ id, abstractSyntax, transferSyntaxes }) =>
    item(
      ITEM.proposedContext,
      Buffer.of(id, 0, 0, 0),
      item(ITEM.abstractSyntax, ascii(abstractSyntax)),
      ...transferSyntaxes.map((syntax) => item(ITEM.transferSyntax, ascii(syntax))),
    ),
  );
  const roles = provided.map((uid) => item(ITEM.role, bigEndian(uid.length, 2), ascii(uid), Buffer.of(0, 1)));
  return associate(PDU.associateRequest, titles, proposed, roles);
}

export function encodeAccept(titles: Titles, results: ContextResult[]): Buffer {
  const contexts = results.map(({ id, result, transferSyntax }) =>
    item(ITEM.contextResult, Buffer.of(id, 0, result, 0), item(ITEM.transferSyntax, ascii(transferSyntax))),
  );
  return associate(PDU.associateAccept, titles, contexts, []);
}

const BY_USER = 1;
const REASONS: Record<number, Failure> = { 3: 'calling', 7: 'called' };

/** Why a peer refused the association: a reserved byte, the result, who refused and the reason. */
export function rejectionOf(body: Buffer): Failure {
  const [, , source, reason = 0] = body;
  return (source === BY_USER && REASONS[reason]) || 'rejected';
}

/** Permanent, by the service user, no reason given. */
export const REJECT = pdu(PDU.associateReject, Buffer.of(0, 1, 1, 1));
export const RELEASE_REQUEST = pdu(PDU.releaseRequest, Buffer.alloc(4));
export const RELEASE_RESPONSE = pdu(PDU.releaseResponse, Buffer.alloc(4));
export const ABORT = pdu(PDU.abort, Buffer.alloc(4));

/** What may be sent to the peer at once; 0 announces no limit. */
function sendLimit(items: Buffer): number {
  const [announced] = itemsOf(items, ITEM.user).flatMap((user) => itemsOf(user, ITEM.maxPdu));
  const limit = Math.min(announced?.readUInt32BE(0) || MAX_PDU, MAX_PDU);
  if (limit < FRAGMENT_HEAD + 2) throw new DimseError('protocol', 'The announced PDU length holds no data');
  return limit;
}

export function decodeRequest(body: Buffer): Titles & { contexts: ProposedContext[]; maxPdu: number } {
  return parsing('association request', () => {
    if (body.length < FIXED_FIELDS) throw new RangeError();
    const items = body.subarray(FIXED_FIELDS);
    return {
      calledAe: textOf(body.subarray(4, 20)),
      callingAe: textOf(body.subarray(20, 36)),
      contexts: itemsOf(items, ITEM.proposedContext).map((context) => ({
        id: context.readUInt8(0),
        abstractSyntax: itemsOf(context.subarray(4), ITEM.abstractSyntax).map(textOf)[0] ?? '',
        transferSyntaxes: itemsOf(context.subarray(4), ITEM.transferSyntax).map(textOf),
      })),
      maxPdu: sendLimit(items),
    };
  });
}

export function decodeAccept(body: Buffer): { results: ContextResult[]; maxPdu: number } {
  return parsing('association response', () => {
    const items = body.subarray(FIXED_FIELDS);
    return {
      results: itemsOf(items, ITEM.contextResult).map((context) => ({
        id: context.readUInt8(0),
        result: context.readUInt8(2),
        transferSyntax: itemsOf(context.subarray(4), ITEM.transferSyntax).map(textOf)[0] ?? '',
      })),
      maxPdu: sendLimit(items),
    };
  });
}

/** A P-DATA unit with one fragment. The bytes are not copied. */
export function encodeFragment({ contextId, isCommand, isLast, bytes }: Fragment): Buffer[] {
  const head = Buffer.alloc(PDU_HEAD + FRAGMENT_HEAD);
  head[0] = PDU.data;
  head.writeUInt32BE(bytes.length + FRAGMENT_HEAD, 2);
  head.writeUInt32BE(bytes.length + 2, 6);
  head[10] = contextId;
  head[11] = (isCommand ? 1 : 0) | (isLast ? 2 : 0);
  return [head, bytes];
}

/** Takes the first bytes off a list of pieces, without copying them. */
export function shiftBytes(pieces: Buffer[], length: number): Buffer[] {
  const taken: Buffer[] = [];
  for (let missing = length; missing > 0; ) {
    const piece = pieces[0];
    if (!piece) throw new RangeError();
    if (piece.length > missing) pieces[0] = piece.subarray(missing);
    else pieces.shift();
    taken.push(piece.subarray(0, missing));
    missing -= piece.length;
  }
  return taken;
}

/** A fragment that came in several pieces is given as so many: joining them would copy every image once more. */
export function decodeFragments(body: Buffer[]): Fragment[] {
  return parsing('data unit', () => {
    const fragments: Fragment[] = [];
    while (body.length) {
      const head = Buffer.concat(shiftBytes(body, FRAGMENT_HEAD));
      const [length, contextId, control] = [head.readUInt32BE(0) - 2, head[4]!, head[5]!];
      if (length < 0) throw new RangeError();
      const pieces = length ? shiftBytes(body, length) : [Buffer.alloc(0)];
      for (const [i, bytes] of pieces.entries()) {
        const isLast = (control & 2) > 0 && i === pieces.length - 1;
        fragments.push({ contextId, isCommand: (control & 1) > 0, isLast, bytes });
      }
    }
    return fragments;
  });
}
