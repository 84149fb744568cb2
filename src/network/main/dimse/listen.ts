/** The accepting end: waits for associations on a port. */
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { IMPLICIT } from '../../../dicom/file/syntaxes.ts';
import { Association, type Context } from './association.ts';
import { Connection } from './connection.ts';
import { DimseError, failureOf } from './errors.ts';
import { CONTEXT_RESULT, decodeRequest, encodeAccept, PDU, REJECT, type Titles } from './pdu.ts';

export interface ListenOptions {
  host: string;
  port: number;
  /** From the connection to the association request, and from one PDU to the next. */
  timeouts: { associationMs: number; pduMs: number };
  /** In the order of preference. Every abstract syntax is accepted. */
  transferSyntaxes: readonly string[];
  admits(titles: Titles): boolean;
  /** Answers messages until the release. When it fails, the association is aborted. */
  serve(association: Association, titles: Titles): Promise<void>;
  failed(error: unknown): void;
}

export interface Listener {
  port: number;
  /** Frees the port. Open associations go on. */
  close(): void;
}

/** Each may hold a PDU of several megabytes in the memory. */
const MOST_CONNECTIONS = 100;
/** Routers send over a dozen at once. */
const MOST_OF_ONE_CALLER = 32;

/** Before one more comes from this address: whoever has kept silent longest on too many connections loses one. */
function makeRoom(open: ReadonlyMap<Connection, string>, address: string): void {
  const of = (caller: string) => [...open].flatMap(([connection, from]) => (from === caller ? connection : []));
  let crowd = of(address);
  if (crowd.length < MOST_OF_ONE_CALLER) {
    if (open.size < MOST_CONNECTIONS) return;
    for (const caller of new Set(open.values())) if (of(caller).length > crowd.length) crowd = of(caller);
  }
  crowd.reduce((a, b) => (b.heardAt < a.heardAt ? b : a)).abort();
}

async function accept(connection: Connection, options: ListenOptions): Promise<void> {
  const { associationMs, pduMs } = options.timeouts;
  const first = await connection.read(associationMs).catch((error) => {
    // Somebody only looked whether the port is open.
    if (failureOf(error) !== 'closed') throw error;
  });
  if (!first) return;
  if (first.type !== PDU.associateRequest) throw new DimseError('protocol', 'No association request');
  const request = decodeRequest(Buffer.concat(first.body));
  if (!options.admits(request)) return connection.close(REJECT);

  const accepted: Context[] = [];
  const results = request.contexts.map(({ id, abstractSyntax, transferSyntaxes }) => {
    const transferSyntax = options.transferSyntaxes.find((syntax) => transferSyntaxes.includes(syntax));
    if (!transferSyntax) return { id, result: CONTEXT_RESULT.transferSyntaxesNotSupported, transferSyntax: IMPLICIT };
    accepted.push({ id, abstractSyntax, transferSyntax });
    return { id, result: CONTEXT_RESULT.accepted, transferSyntax };
  });
  await connection.write([encodeAccept(request, results)], associationMs);
  await options.serve(new Association(connection, accepted, request.maxPdu, pduMs), request);
}

/** Fails with the system's error when the port can't be had. */
export async function listen(options: ListenOptions): Promise<Listener> {
  const open = new Map<Connection, string>();
  const server = createServer((socket) => {
    const address = socket.remoteAddress ?? '';
    makeRoom(open, address);
    const connection = new Connection(socket, () => open.delete(connection));
    open.set(connection, address);
    accept(connection, options).catch((error) => {
      connection.abort();
      options.failed(error);
    });
  });
  await once(server.listen(options.port, options.host), 'listening');
  server.on('error', options.failed);
  return { port: (server.address() as AddressInfo).port, close: () => void server.close() };
}
