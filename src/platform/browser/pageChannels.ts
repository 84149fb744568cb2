import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import type { WebSocketServer } from 'ws';
import type { PageChannel, ProgramWindow } from '../types.ts';

/** Above every message that the bridge takes. */
const LONGEST_MESSAGE = 1_000_000_000;

/** Each kind of channel has an address of its own. */
const CHANNEL = '/.channel';
const LONG_ANSWERS = '/.answers';

/** The web sockets between the bridged pages and the main process. */
export class PageChannels {
  connect: (channel: PageChannel) => void = () => {};
  readonly #windowOf: (secret: string) => ProgramWindow | null;
  // The library loads while the browser starts.
  readonly #server: Promise<WebSocketServer> = import('ws').then(
    ({ WebSocketServer }) =>
      new WebSocketServer({ noServer: true, maxPayload: LONGEST_MESSAGE, skipUTF8Validation: true }),
  );

  constructor(windowOf: (secret: string) => ProgramWindow | null) {
    this.#windowOf = windowOf;
  }

  async upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): Promise<void> {
    const server = await this.#server;
    const window = this.#windowOf(request.headers['sec-websocket-protocol'] ?? '');
    const forLongAnswers = !!request.url?.endsWith(LONG_ANSWERS);
    if (!window || !(forLongAnswers || request.url?.endsWith(CHANNEL))) {
      socket.destroy();
      return;
    }
    server.handleUpgrade(request, socket, head, (channel) => {
      // The library closes a channel that failed, and that is what counts here.
      channel.on('error', () => {});
      this.connect({
        window,
        forLongAnswers,
        send: (message) => channel.send(message),
        onMessage(listener) {
          channel.on('message', (data: Buffer, isBinary) => listener(isBinary ? data : data.toString()));
        },
        onClose(listener) {
          channel.on('close', () => listener());
        },
      });
    });
  }
}
