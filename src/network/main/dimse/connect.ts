/** The requesting end: opens an association, works on it and ends it. */
import { createConnection } from 'node:net';
import { IMPLICIT } from '../../../dicom/file/syntaxes.ts';
import { Association, type Context } from './association.ts';
import { COMMAND, SOP_CLASS, STATUS } from './command.ts';
import { Connection } from './connection.ts';
import { DimseError } from './errors.ts';
import {
  CONTEXT_RESULT,
  decodeAccept,
  encodeRequest,
  PDU,
  type ProposedContext,
  rejectionOf,
  type Titles,
} from './pdu.ts';

/** Context IDs are the odd numbers of one byte. */
export const MOST_CONTEXTS = 128;

export type Proposal = Omit<ProposedContext, 'id'>;

export interface Peer extends Titles {
  host: string;
  port: number;
}

export interface ConnectOptions {
  proposals: readonly Proposal[];
  /** SOP classes for which we offer to be the SCP. */
  provided?: readonly string[];
  pduTimeoutMs?: number;
  /** Ends the association at once, whatever it waits for. */
  signal?: AbortSignal;
}

const CONNECT_MS = 8000;
const ASSOCIATION_MS = 15_000;
const PDU_MS = 60_000;
const RELEASE_MS = 8000;

/** A service whose messages hold texts only. Every peer has to speak the implicit syntax. */
export const service = (abstractSyntax: string): Proposal => ({ abstractSyntax, transferSyntaxes: [IMPLICIT] });

export function requireContext(association: Association, abstractSyntax: string): Context {
  const context = association.contextFor(abstractSyntax);
  if (!context) throw new DimseError('unsupported');
  return context;
}

async function negotiate(connection: Connection, peer: Peer, options: ConnectOptions): Promise<Association> {
  const proposed = options.proposals.slice(0, MOST_CONTEXTS).map((proposal, i) => ({ ...proposal, id: 2 * i + 1 }));
  await connection.connected(CONNECT_MS);
  await connection.write([encodeRequest(peer, proposed, options.provided)], ASSOCIATION_MS);
  const { type, body } = await connection.read(ASSOCIATION_MS);
  if (type === PDU.associateReject) {
    connection.close();
    throw new DimseError(rejectionOf(Buffer.concat(body)));
  }
  if (type !== PDU.associateAccept) throw new DimseError('protocol', 'No association response');
  const { results, maxPdu } = decodeAccept(Buffer.concat(body));
  const contexts = results.flatMap(({ id, result, transferSyntax }) => {
    const proposal = proposed.find((one) => one.id === id);
    const agreed = result === CONTEXT_RESULT.accepted && proposal?.transferSyntaxes.includes(transferSyntax);
    return agreed ? { id, abstractSyntax: proposal!.abstractSyntax, transferSyntax } : [];
  });
  return new Association(connection, contexts, maxPdu, options.pduTimeoutMs ?? PDU_MS);
}

/** The association is released after the work, or aborted when that fails. */
export async function withAssociation<T>(
  peer: Peer,
  options: ConnectOptions,
  work: (association: Association) => Promise<T>,
): Promise<T> {
  const connection = new Connection(createConnection({ host: peer.host, port: peer.port }));
  const stop = () => connection.abort();
  options.signal?.addEventListener('abort', stop);
  try {
    options.signal?.throwIfAborted();
    const association = await negotiate(connection, peer, options);
    const result = await work(association);
    await association.release(RELEASE_MS);
    return result;
  } catch (error) {
    connection.abort();
    throw error;
  } finally {
    options.signal?.removeEventListener('abort', stop);
  }
}

/** Whether the peer answers a C-ECHO with Success. */
export function verify(peer: Peer): Promise<boolean> {
  return withAssociation(peer, { proposals: [service(SOP_CLASS.verification)] }, async (association) => {
    const context = association.contextFor(SOP_CLASS.verification);
    return !!context && (await association.request(context, { field: COMMAND.echo })).status === STATUS.success;
  });
}
