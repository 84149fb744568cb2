import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { extname, join, normalize, sep } from 'node:path';
import type { Duplex } from 'node:stream';
import { pipeline } from 'node:stream/promises';

/** The pages' origin is the same at every start, whatever the port: they find their stored settings again. */
export const ORIGIN = 'http://quillora.localhost';
export const HOST = 'quillora.localhost';

/** A new window first asks for this address with its number, and is sent on to its page. */
export const ENTRANCE = '/.window/';

const TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

/** Markup that gets into a page, from a Word file or a series' name, can't run there with `api` in reach. */
const CONTENT_POLICY = [
  "default-src 'self'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  "media-src 'self' blob:",
  "connect-src 'self' data: blob:",
  "object-src 'none'",
  "frame-src 'none'",
  "form-action 'none'",
  "base-uri 'none'",
].join('; ');

export interface PageServerOptions {
  pages: string;
  /** The value of the cookie without which nothing is served. */
  pass: string;
  /** Waits until a new window is ready for its page; gives the page's address. */
  enter(id: number): Promise<string | null>;
  /** Answers a page's question; null when the secret is no window's. */
  answer(secret: string, question: string): string | null;
  upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void;
}

/**
 * The browser's only way out: its proxy. It serves the program's own pages and asks the network rule about every
 * other address. Any program on this computer can reach the port, so the pages need the pass that only this
 * browser was given.
 */
export class PageServer {
  refused = 0;
  allowed: (address: string) => boolean = () => false;
  readonly #options: PageServerOptions;
  readonly #server = createServer((request, response) => {
    this.#serve(request, response).catch(() => response.destroy());
  });

  constructor(options: PageServerOptions) {
    this.#options = options;
    this.#server.on('connect', (request, socket, head) => this.#tunnel(request, socket, head));
    this.#server.on('upgrade', (request, socket, head) => {
      socket.on('error', () => socket.destroy());
      if (addressOf(request)?.origin === ORIGIN && this.#hasPass(request)) options.upgrade(request, socket, head);
      else socket.destroy();
    });
  }

  /** Gives the port. */
  listen(): Promise<number> {
    return new Promise((resolve, reject) => {
      this.#server.once('error', reject);
      this.#server.listen(0, '127.0.0.1', () => resolve((this.#server.address() as AddressInfo).port));
    });
  }

  async #serve(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const address = addressOf(incoming);
    if (!address) return end(response, 400);
    if (address.origin !== ORIGIN) return this.#forward(address, incoming, response);
    if (address.pathname.startsWith(ENTRANCE)) {
      const page = await this.#options.enter(Number(address.pathname.slice(ENTRANCE.length)));
      response.setHeader('cache-control', 'no-store');
      if (page) response.setHeader('location', page);
      return end(response, page ? 302 : 404);
    }
    if (!this.#hasPass(incoming)) return end(response, 403);
    if (address.pathname === '/.ask') return this.#ask(incoming, response);
    return this.#sendPage(address.pathname, incoming, response);
  }

  #hasPass({ headers }: IncomingMessage): boolean {
    return (headers.cookie ?? '').split('; ').includes(`pass=${this.#options.pass}`);
  }

  async #ask(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const parts: Buffer[] = [];
    for await (const part of incoming) parts.push(part);
    const answer = this.#options.answer(String(incoming.headers['x-window']), Buffer.concat(parts).toString());
    if (answer === null) return end(response, 403);
    response.setHeader('content-type', 'text/plain; charset=utf-8');
    response.end(answer);
  }

  async #sendPage(path: string, incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const file = fileOf(this.#options.pages, path);
    const found = file ? await stat(file).catch(() => null) : null;
    if (!file || !found?.isFile()) return end(response, 404);
    // The browser keeps scripts it has compiled as long as the file stays the same.
    const version = `"${found.mtimeMs}-${found.size}"`;
    response.setHeader('content-security-policy', CONTENT_POLICY);
    response.setHeader('etag', version);
    response.setHeader('cache-control', 'no-cache');
    if (incoming.headers['if-none-match'] === version) return end(response, 304);
    response.setHeader('content-type', TYPES[extname(file).toLowerCase()] ?? 'application/octet-stream');
    response.setHeader('x-content-type-options', 'nosniff');
    response.setHeader('content-length', found.size);
    await pipeline(createReadStream(file), response);
  }

  #mayPass(address: string): boolean {
    if (this.allowed(address)) return true;
    this.refused++;
    return false;
  }

  async #forward(address: URL, incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    if (address.protocol !== 'http:' || !this.#mayPass(address.href)) return end(response, 403);
    const { 'proxy-connection': _, ...headers } = incoming.headers;
    const outgoing = request(address, { method: incoming.method, headers });
    const answered = new Promise<IncomingMessage>((resolve, reject) => {
      outgoing.on('response', resolve);
      outgoing.on('error', reject);
    });
    answered.catch(() => {});
    try {
      await pipeline(incoming, outgoing);
      const answer = await answered;
      response.writeHead(answer.statusCode!, answer.headers);
      await pipeline(answer, response);
    } catch {
      if (response.headersSent) response.destroy();
      else end(response, 502);
    }
  }

  /** Web sockets of the program's pages, and encrypted connections, of which only the host can be seen. */
  #tunnel({ url = '' }: IncomingMessage, socket: Duplex, head: Buffer): void {
    socket.on('error', () => socket.destroy());
    if (url === `${HOST}:80`) {
      socket.write('HTTP/1.1 200 OK\r\n\r\n');
      if (head.length) socket.unshift(head);
      this.#server.emit('connection', socket);
      return;
    }
    const target = URL.canParse(`https://${url}`) ? new URL(`https://${url}`) : null;
    if (!target || !this.#mayPass(target.href)) {
      socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
      return;
    }
    const remote = connect(Number(target.port || 443), target.hostname, () => {
      socket.write('HTTP/1.1 200 OK\r\n\r\n');
      remote.write(head);
      remote.pipe(socket).pipe(remote);
    });
    remote.on('error', () => socket.destroy());
    socket.on('close', () => remote.destroy());
  }
}

function end(response: ServerResponse, status: number): void {
  response.statusCode = status;
  response.end();
}

/** The full address that a browser asks its proxy for; the tunnel's requests name only path and host. */
function addressOf({ url = '', headers }: IncomingMessage): URL | null {
  const address = url.startsWith('/') ? `http://${headers.host}${url}` : url;
  return URL.canParse(address) ? new URL(address) : null;
}

/** The file of a page's address, never one outside the pages' folder. */
function fileOf(folder: string, path: string): string | null {
  let decoded: string;
  try {
    decoded = decodeURIComponent(path);
  } catch {
    return null;
  }
  if (decoded.includes('\0')) return null;
  const file = normalize(join(folder, decoded));
  return file.startsWith(folder + sep) ? file : null;
}
