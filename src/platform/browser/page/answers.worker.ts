/**
 * Receives a page's long answers from the main process. They come in many small parts, each of which would interrupt the
 * page while it draws, and wait until it has drawn.
 */
const page = globalThis as unknown as {
  onmessage: (event: MessageEvent) => void;
  postMessage(message: string | ArrayBuffer | boolean, transfer?: Transferable[]): void;
  close(): void;
};

/** The page's one message is its window's secret. It hears whether the channel is open, and then what comes. */
page.onmessage = ({ data: secret }: MessageEvent<string>) => {
  const socket = new WebSocket('ws://quillora.localhost/.answers', secret);
  socket.binaryType = 'arraybuffer';
  socket.onopen = () => page.postMessage(true);
  socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) =>
    page.postMessage(data, typeof data === 'string' ? [] : [data]);
  socket.onclose = () => {
    page.postMessage(false);
    page.close();
  };
};
