/**
 * Runs in the main frame of each bridged page before the page's own scripts, and gives the bridge its link to the
 * main process. It takes what it needs from the page's world at once, so that nothing the page replaces later ever
 * sees the window's secret.
 */
import type { PageLink } from '../../pageLink.ts';

/** Both stand in the function around this script. */
declare const secret: string;
declare const startBridge: (link: PageLink) => void;

const { apply } = Reflect;
const { WebSocket: Socket, Worker: Thread, XMLHttpRequest: Request, Promise: Later, console: pageConsole } = globalThis;
const { debug } = pageConsole;
const { open, send, setRequestHeader } = Request.prototype;
const responseText = Object.getOwnPropertyDescriptor(Request.prototype, 'responseText')!.get!;
const sendToSocket = Socket.prototype.send;
const sendToThread = Thread.prototype.postMessage;
const listen = EventTarget.prototype.addEventListener;
const { getUserMedia } = MediaDevices.prototype;
const dataOf = Object.getOwnPropertyDescriptor(MessageEvent.prototype, 'data')!.get!;

/** The devtools hear what is logged; they alone can tell a file's path or open the microphone. */
const askShell = (question: string, subject: unknown) =>
  new Later<string>((resolve) => apply(debug, pageConsole, [question, subject, resolve]));

MediaDevices.prototype.getUserMedia = async function (constraints) {
  const types = ['audio', 'video'].filter((type) => constraints?.[type as 'audio' | 'video']);
  await askShell('quillora: media', types.join());
  return apply(getUserMedia, this, [constraints]);
};

startBridge({
  connect() {
    const socket = new Socket('ws://quillora.localhost/.channel', secret);
    socket.binaryType = 'arraybuffer';
    let waiting: (string | Uint8Array)[] | null = [];
    const post = (message: string | Uint8Array) => apply(sendToSocket, socket, [message]);
    apply(listen, socket, [
      'open',
      () => {
        for (const message of waiting!) post(message);
        waiting = null;
      },
    ]);
    return {
      send(message) {
        if (waiting) waiting[waiting.length] = message;
        else post(message);
      },
      onMessage(listener) {
        apply(listen, socket, [
          'message',
          (event: MessageEvent) => {
            const data = apply(dataOf, event, []) as string | ArrayBuffer;
            listener(typeof data === 'string' ? data : new Uint8Array(data));
          },
        ]);
      },
    };
  },
  receiveInThread(onMessage, onChange) {
    const thread = new Thread('/answers.worker.js');
    apply(listen, thread, ['error', () => onChange(false)]);
    apply(listen, thread, [
      'message',
      (event: MessageEvent) => {
        const data = apply(dataOf, event, []) as string | ArrayBuffer | boolean;
        if (typeof data === 'boolean') onChange(data);
        else onMessage(typeof data === 'string' ? data : new Uint8Array(data));
      },
    ]);
    apply(sendToThread, thread, [secret]);
  },
  ask(question) {
    const request = new Request();
    apply(open, request, ['POST', 'http://quillora.localhost/.ask', false]);
    apply(setRequestHeader, request, ['x-window', secret]);
    apply(send, request, [question]);
    return apply(responseText, request, []) as string;
  },
  pathOf: (file) => (file instanceof File ? askShell('quillora: path of', file) : Later.resolve('')),
});
