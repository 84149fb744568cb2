/** The speech engine's process, as the main process sees it. */
import { fork } from 'node:child_process';
import { createInterface } from 'node:readline';
import type { SpeechListener } from './phraseCutter.ts';
import { type FromEngine, LOADED, type ToEngine } from './speechMessages.ts';

/** For loading the models, and for the phrases that are left at a stop. Both take seconds. */
const LIMIT_MS = 120_000;

/** The library goes on without a detector, and would then never hear speech. */
const NO_DETECTOR = /Failed to create VoiceActivityDetector/;

export interface SpeechProcess {
  feed(samples: Float32Array): void;
  /** Resolves after the last phrase was handed out; to false when the process ended instead. */
  finish(): Promise<boolean>;
  close(): void;
}

interface Listener extends SpeechListener {
  /** The process ended by itself after it had loaded. */
  onEnd(reason: string): void;
}

/** Fails with the engine's own words when the models in `folders` do not load. */
export function startSpeechProcess(script: string, folders: string[], listener: Listener): Promise<SpeechProcess> {
  const child = fork(script, folders, {
    serialization: 'advanced',
    execArgv: [],
    stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
  });
  const kill = () => void child.kill('SIGKILL');
  // A message that cannot be delivered means that the process has ended, which is told below.
  const send = (message: ToEngine) => void child.send(message, () => {});
  let state: 'loading' | 'running' | 'ended' = 'loading';
  let complaint = '';
  let finished: (well: boolean) => void = () => {};
  let limit = setTimeout(kill, LIMIT_MS);

  const engine: SpeechProcess = {
    feed: (samples) => send({ samples }),
    async finish() {
      if (state === 'ended') return false;
      limit = setTimeout(kill, LIMIT_MS);
      send({ finish: true });
      const well = await new Promise<boolean>((resolve) => {
        finished = resolve;
      });
      clearTimeout(limit);
      return well;
    },
    close() {
      state = 'ended';
      kill();
    },
  };

  child.on('message', (message: FromEngine) => {
    if ('phrase' in message) listener.onText(message.phrase);
    else if ('speaking' in message) listener.onVoice(message.speaking);
    else finished(true);
  });

  return new Promise((resolve, reject) => {
    function ended(reason: string): void {
      const was = state;
      engine.close();
      clearTimeout(limit);
      finished(false);
      if (was === 'loading') reject(new Error(reason));
      else if (was === 'running') listener.onEnd(reason);
    }
    child.on('error', (error) => ended(error.message));
    child.on('close', (code, signal) => ended(complaint || `the speech engine ended with ${signal ?? code}`));
    createInterface({ input: child.stderr! }).on('line', (line) => {
      if (NO_DETECTOR.test(line)) ended(line);
      else if (line === LOADED && state === 'loading') {
        state = 'running';
        complaint = '';
        clearTimeout(limit);
        resolve(engine);
      } else if (line.trim() && !/^\w*Error\b/.test(complaint)) complaint = line.trim();
    });
  });
}
