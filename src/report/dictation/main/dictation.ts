/** Who dictates. One window at a time has the microphone and the speech engine; no sound leaves from here. */
import { join } from 'node:path';
import { isRecord } from '../../../base/isRecord.ts';
import { type DictationEnd, RATE, type RecognisedText, type SpeechStart } from '../../../base/records/speech.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import { createQueue } from '../../../shell/main/files/wholeFile.ts';
import type { Program } from '../../../shell/main/program.ts';
import { cloudClientOf } from '../../cloud/main/cloudClient.ts';
import { createRecordings, createTake, type Take } from './recordings.ts';
import { createSpeechModels } from './speechModels.ts';
import { type SpeechProcess, startSpeechProcess } from './speechProcess.ts';

/**
 * Runs the speech engine and lends it to one window at a time. A start loads the engine, ends
 * whatever session is open and opens a new one; sound blocks then go to the engine and, if the
 * relay may get them, to a take, while phrases travel back to the session's window. Starts, stops
 * and interruptions share one queue, but abandoning marks the session at once and queues only the
 * clean-up. The session's state decides who still hears of phrases and endings.
 */
const LONGEST_BLOCK = 5 * RATE;
const LONGEST_UID = 128;

interface Session {
  window: ProgramWindow;
  study: string;
  /**
   * Null when the study id is unusable or the cloud way is not the relay; no sound is collected
   * then.
   */
  take: Take | null;
  /** "stopping" still hands out the last phrases; "abandoned" has nobody to hand them to. */
  state: 'listening' | 'stopping' | 'abandoned';
  stopWatching(): void;
}

/** What tells names knows the words of all reports, and is loaded only for sound that may leave the computer. */
async function recordWithoutNames(): Promise<Take> {
  const { find } = await import('../../drafting/personalData.ts');
  return createTake((text) => find(text).length > 0);
}

export function createDictation(program: Program) {
  const { bridge, platform, log } = program;
  const models = createSpeechModels(program);
  const recordings = createRecordings();
  /** Starts and stops wait for the engine, and must not overtake each other. */
  const inTurn = createQueue();
  let engine: { process: SpeechProcess; models: string } | null = null;
  let session: Session | null = null;

  const isDictating = (window: ProgramWindow) => session?.window === window && session.state === 'listening';

  const listener = {
    onText(phrase: RecognisedText): void {
      if (!session || session.state === 'abandoned') return;
      session.take?.follow(Object.values(phrase));
      bridge.send(session.window, 'speech.onText', phrase);
    },
    onVoice(speaking: boolean): void {
      if (session?.state === 'listening') bridge.send(session.window, 'speech.onVoice', speaking);
    },
    onEnd(reason: string): void {
      log.record('speech', reason);
      // Cleared before the session is ended, so that finish() finds no engine and reports false
      // instead of waiting for a process that is gone.
      engine = null;
      // A stop that is under way tells the window by itself.
      const ended = session;
      if (ended?.state === 'listening') void inTurn(() => interrupt(ended, 'engine'));
    },
  };

  function unload(): void {
    engine?.process.close();
    engine = null;
  }

  /** A model that was installed meanwhile is loaded when nobody dictates. */
  async function load(folders: string[]): Promise<void> {
    // A running engine is kept during a session or while the folder list is the same. If it was
    // loaded for "a" and the list is now "a,b", it is replaced once no session is open.
    if (engine && (session || engine.models === folders.join())) return;
    unload();
    const run = (some: string[]) =>
      startSpeechProcess(join(platform.paths.resources, 'main/speech.child.js'), some, listener);
    const process = await run(folders).catch((error: Error) => {
      if (folders.length === 1) throw error;
      log.record('speech', `trying without the second model: ${error.message}`);
      return run(folders.slice(0, 1));
    });
    // The full list is noted even when only the first model could be loaded. The next start then
    // finds the same list and does not try the failing second model again while this engine lives.
    engine = { process, models: folders.join() };
  }

  /** False when the engine failed before it gave the last phrase. */
  async function finish(ending: Session): Promise<boolean> {
    if (ending.state === 'listening') ending.state = 'stopping';
    // The session stays set during this wait, because the last phrases arrive now and onText needs
    // to know their window.
    const well = (await engine?.process.finish()) ?? false;
    ending.stopWatching();
    session = null;
    return well;
  }

  async function interrupt(ending: Session, reason: DictationEnd): Promise<void> {
    // The session may have ended while this waited for its turn.
    if (session !== ending) return;
    await finish(ending);
    // The state is read again after the wait, since the window may have closed or reloaded
    // meanwhile.
    if (ending.state !== 'abandoned') bridge.send(ending.window, 'speech.onEnded', reason);
  }

  function abandon(): void {
    const ending = session;
    if (!ending) return;
    // Set outside the queue, so phrases stop at once even if another start or stop is still
    // running.
    ending.state = 'abandoned';
    void inTurn(async () => session === ending && finish(ending));
  }

  async function start(window: ProgramWindow, uid: unknown): Promise<SpeechStart | null> {
    const folders = models.usable();
    if (!folders.length) return { error: 'no-model' };
    try {
      await load(folders);
    } catch (error) {
      const { message } = error as Error;
      log.record('speech', message);
      return { error: 'engine', detail: message.slice(0, 200) };
    }
    // A window that starts again has its old session ended without a message; another window is
    // told that it was replaced.
    if (session) await (session.window === window ? finish(session) : interrupt(session, 'replaced'));
    const study = typeof uid === 'string' && uid.length <= LONGEST_UID ? uid : '';
    const take = study && (await cloudClientOf(program).mode()) === 'server' ? await recordWithoutNames() : null;
    if (window.destroyed || program.state.locked) return null;
    // The engine can end during the waits above, and onEnd then leaves null here.
    if (!engine) return { error: 'engine', detail: 'the speech engine ended' };
    const watches = (['closed', 'gone', 'loaded'] as const).map((event) => window.on(event, abandon));
    const stopWatching = () => {
      for (const stop of watches) stop();
    };
    session = { window, study, take, state: 'listening', stopWatching };
    return { ok: true };
  }

  async function stop(window: ProgramWindow): Promise<number | true> {
    const ending = session;
    if (ending?.window !== window) return true;
    const well = await finish(ending);
    if (ending.state === 'abandoned') return true;
    if (!well) bridge.send(window, 'speech.onEnded', 'engine');
    // Sound is kept only after a proper finish. The answer is then what the recordings return for
    // it, and true means that there is nothing to fetch.
    const audio = well && ending.take?.audio();
    return audio ? recordings.keep(audio, window, ending.study) : true;
  }

  bridge.handle('speech.state', () => ({ ...models.state(), listening: session?.state === 'listening' }));
  bridge.handle('speech.get', (_source, second) => models.download(second === true ? 'second' : 'first'));
  bridge.handle('speech.start', ({ window }, study) => inTurn(() => start(window, study)));
  bridge.handle('speech.stop', ({ window }) => inTurn(() => stop(window)));
  bridge.hear('speech.audio', (_source, samples) => {
    if (!(samples instanceof Float32Array) || samples.length > LONGEST_BLOCK) return;
    session?.take?.add(samples);
    engine?.process.feed(samples);
  });
  // Quitting may still be put off. A process that is left ends by itself when this one does.
  platform.on('beforeQuit', () => session || unload());

  return {
    recordings,
    isDictating,
    // Both fields are gathered because a request may carry a list or a single type. A dictating
    // window asking for "audio" is allowed, while "audio" with "video" is refused.
    micAllowed(window: ProgramWindow, permission: string, details: unknown): boolean {
      const types = isRecord(details) ? [details.mediaTypes, details.mediaType].flat() : [];
      return permission === 'media' && isDictating(window) && !types.includes('video');
    },
    endShift(): void {
      // Abandoning comes first: a stop still waiting for the engine then sees the new state and
      // adds no recording after the clearing.
      abandon();
      recordings.clear();
    },
  };
}
