/** A server on this computer that stands in for the maker's services or the language model. */
import { createServer, type IncomingHttpHeaders, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { gunzipSync } from 'node:zlib';
import { onTestFinished } from 'vitest';

export interface Received {
  path: string;
  headers: IncomingHttpHeaders;
  /** Inflated, when it came compressed. */
  body: Buffer;
}

/** A request is answered by whatever `answer` does with the response, also by nothing. */
export async function localServer(answer: (request: Received, response: ServerResponse) => unknown) {
  const received: Received[] = [];
  const server = createServer(async (request, response) => {
    const sent = await buffer(request);
    const { url = '', headers } = request;
    received.push({ path: url, headers, body: headers['content-encoding'] === 'gzip' ? gunzipSync(sent) : sent });
    answer(received.at(-1)!, response);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`, received };
}
