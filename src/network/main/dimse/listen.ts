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

/** Connections with the addresses that they came from. */
type Crowd = Map<Connection, string>;

/** Takes one more in. Whoever has kept silent longest on too many connections loses one. */
function join(crowd: Crowd, newcomer: Connection, address: string): void {
  const of = (caller: string) => [...crowd].flatMap(([connection, from]) => (from === caller ? connection : []));
  let rivals = of(address);
  if (rivals.length < MOST_OF_ONE_CALLER && crowd.size >= MOST_CONNECTIONS)
    for (const caller of new Set(crowd.values())) if (of(caller).length > rivals.length) rivals = of(caller);
  if (rivals.length >= MOST_OF_ONE_CALLER || crowd.size >= MOST_CONNECTIONS) {
    const silent = rivals.reduce((a, b) => (b.silentSince < a.silentSince ? b : a));
    crowd.delete(silent);
    silent.abort();
  }
  crowd.set(newcomer, address);
}

async function accept(connection: Connection, options: ListenOptions, associated: () => void): Promise<void> {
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
  associated();
  await options.serve(new Association(connection, accepted, request.maxPdu, pduMs), request);
}

/** Fails with the system's error when the port can't be had. */
export async function listen(options: ListenOptions): Promise<Listener> {
  // Apart, so that a rush of strangers ends no transfer.
  const strangers: Crowd = new Map();
  const callers: Crowd = new Map();
  const server = createServer((socket) => {
    const address = socket.remoteAddress ?? '';
    const leave = () => strangers.delete(connection) || callers.delete(connection);
    const connection = new Connection(socket, leave);
    join(strangers, connection, address);
    const associated = () => {
      strangers.delete(connection);
      join(callers, connection, address);
    };
    accept(connection, options, associated).catch((error) => {
      connection.abort();
      options.failed(error);
    });
  });
  await once(server.listen(options.port, options.host), 'listening');
  server.on('error', options.failed);
  return { port: (server.address() as AddressInfo).port, close: () => void server.close() };
}
