/** A model's child process: started on first use, fed with frames, answering with one line of JSON each. */
import { spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import { isRecord } from '../../../base/isRecord.ts';
import { encodeFrame } from './helperFrames.ts';

/** A frame takes seconds, loading a model on a slow computer a minute or two. A helper that is silent for longer hangs. */
const SILENCE_MS = 5 * 60_000;

export interface HelperCommand {
  executable: string;
  script: string;
  folder: string;
}

export interface HelperOptions {
  /** Asked at every start. */
  command(): HelperCommand;
  /** The helper's first line tells whether its model is loaded; nothing is written before it. */
  sendsReady: boolean;
  /** What waiting requests fail with when the helper ends by itself. */
  closedText: string;
}

interface HelperReply {
  labels: Uint8Array;
  ms: number;
}

type OnStep = (step: number, of: number) => void;

export interface ModelHelper {
  request(
    header: { shape: number[]; [field: string]: unknown },
    samples: ArrayBufferView,
    onStep?: OnStep,
  ): Promise<HelperReply>;
  /** Ends the process; waiting requests fail with "stopped". The next request starts a new one. */
  stop(): void;
  readonly busy: boolean;
}

interface Waiting {
  frame: Buffer;
  samples: number;
  resolve(reply: HelperReply): void;
  reject(error: Error): void;
  onStep?: OnStep;
}

function parseLine(line: string): Record<string, unknown> | undefined {
  try {
    const message: unknown = JSON.parse(line);
    return isRecord(message) ? message : undefined;
  } catch {
    // Model runners print what they like.
    return undefined;
  }
}

/** One process from its start to its end. */
function startProcess({ command, sendsReady, closedText }: HelperOptions, onEnd: () => void) {
  const { executable, script, folder } = command();
  const child = spawn(executable, [script], { cwd: folder, stdio: ['pipe', 'pipe', 'ignore'], windowsHide: true });
  const waiting = new Map<unknown, Waiting>();
  let ready = !sendsReady;
  let ended = false;
  let silence: NodeJS.Timeout | undefined;

  function expectWord(): void {
    clearTimeout(silence);
    if (waiting.size) silence = setTimeout(() => end('Помощник не отвечает'), SILENCE_MS);
  }

  function end(reason: string): void {
    if (ended) return;
    ended = true;
    clearTimeout(silence);
    onEnd();
    child.kill();
    for (const request of waiting.values()) request.reject(new Error(reason));
    waiting.clear();
  }

  function hearReady(message: Record<string, unknown>): void {
    if (ready) return;
    ready = message.ready === true;
    if (ready) for (const { frame } of waiting.values()) child.stdin.write(frame);
    else end(String(message.error || 'model'));
  }

  function hearReply(message: Record<string, unknown>, request: Waiting): void {
    if (Array.isArray(message.progress)) {
      request.onStep?.(Number(message.progress[0]), Number(message.progress[1]));
      return;
    }
    waiting.delete(message.id);
    const labels = Buffer.from(typeof message.labels === 'string' ? message.labels : '', 'base64');
    if (message.ok !== true) request.reject(new Error(String(message.error ?? 'model')));
    else if (labels.length !== request.samples) request.reject(new Error('bad reply'));
    else request.resolve({ labels, ms: Number(message.ms) || 0 });
  }

  createInterface({ input: child.stdout }).on('line', (line) => {
    const message = parseLine(line);
    const request = waiting.get(message?.id);
    if (message && 'ready' in message) hearReady(message);
    else if (message && request) hearReply(message, request);
    if (!ended) expectWord();
  });
  child.on('error', (error) => end(error.message));
  // Unlike "exit", this comes after the last line.
  child.on('close', () => end(closedText));
  // Unheard, a write to a dead helper would end the main process.
  child.stdin.on('error', () => end(closedText));

  function send(id: number, request: Waiting): void {
    waiting.set(id, request);
    if (waiting.size === 1) expectWord();
    if (ready) child.stdin.write(request.frame);
  }
  return { waiting, send, end };
}

export function createModelHelper(options: HelperOptions): ModelHelper {
  let running: ReturnType<typeof startProcess> | undefined;
  let lastId = 0;
  return {
    request: (header, samples, onStep) =>
      new Promise((resolve, reject) => {
        running ??= startProcess(options, () => {
          running = undefined;
        });
        const id = ++lastId;
        const frame = encodeFrame({ id, ...header }, samples);
        running.send(id, { frame, samples: sampleCount(header.shape), resolve, reject, onStep });
      }),
    stop: () => running?.end('stopped'),
    get busy() {
      return !!running?.waiting.size;
    },
  };
}

const sampleCount = (shape: readonly number[]): number => shape.reduce((product, size) => product * size, 1);

/** Whether a page's `shape` describes this many samples. */
export function isShapeOf(shape: unknown, samples: number): shape is number[] {
  const sound = Array.isArray(shape) && shape.every((size) => Number.isInteger(size) && size > 0);
  return sound && sampleCount(shape) === samples;
}

export const failureOf = (error: unknown) => ({ error: error instanceof Error ? error.message : String(error) });
