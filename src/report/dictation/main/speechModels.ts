/** The speech models on this computer, and their download. */
import { totalmem } from 'node:os';
import type { SpeechDownload, SpeechProgress } from '../../../base/records/speech.ts';
import { installPack, WRONG_DIGEST } from '../../../services/main/download.ts';
import { makerAddresses, publishedFile, SPEECH_ARCHIVES } from '../../../services/main/maker.ts';
import { holdsFiles, packFolder } from '../../../services/main/modelFolder.ts';
import type { Program } from '../../../shell/main/program.ts';

/**
 * The voice detector comes with the first model, so the second cannot run without this pack.
 */
const MODEL_FILES = ['model.int8.onnx', 'tokens.txt', 'silero_vad.onnx'];
const SECOND = ['encoder.int8.onnx', 'decoder.onnx', 'joiner.onnx', 'tokens.txt'];

/**
 * `files` decide whether a model counts as installed, `required` is what a new pack must contain.
 * A second model without its LICENSE is therefore still used once it is there.
 */
const MODELS = {
  first: { variable: 'OSTV_SPEECH_DIR', name: 'ru-1', files: MODEL_FILES, required: MODEL_FILES },
  second: { variable: 'OSTV_SPEECH2_DIR', name: 'ru-2', files: SECOND, required: [...SECOND, 'LICENSE'] },
};

type Model = keyof typeof MODELS;

/** A computer that is sold with 8 GB reports a little less. */
const SECOND_MODEL_MEMORY = 7.5e9;
const PROGRESS_EVERY_MS = 200;

export function createSpeechModels({ platform, bridge }: Program) {
  const folder = (model: Model) => packFolder(platform, MODELS[model].variable, 'speech', MODELS[model].name);
  const has = (model: Model) => holdsFiles(folder(model).path, MODELS[model].files);
  // Undefined for an external folder, so nothing is ever downloaded into one.
  const archive = (model: Model) =>
    folder(model).external ? undefined : publishedFile(makerAddresses().downloads, SPEECH_ARCHIVES[model]);
  const supportsSecond = () => totalmem() > SECOND_MODEL_MEMORY;
  // Shared by both models: while one is downloading, a request for either gets null.
  let busy = false;

  async function install(model: Model): Promise<void> {
    const file = archive(model);
    if (!file) throw new Error('unpublished');
    let last: SpeechProgress = { done: 0, total: 0 };
    let told = 0;
    await installPack(file, folder(model).path, {
      required: MODELS[model].required,
      // The latest figures are noted before the throttle, so `onUnpack` can repeat them even if
      // they were never sent. `told` starts at 0, which lets the first report through at once.
      onProgress(progress) {
        last = progress;
        if (Date.now() - told <= PROGRESS_EVERY_MS) return;
        told = Date.now();
        bridge.broadcast('speech.onProgress', progress);
      },
      // With an unknown total of 0, the bytes received stand in for it.
      onUnpack: () => bridge.broadcast('speech.onProgress', { ...last, total: last.total || last.done, unpack: true }),
    });
  }

  return {
    state: () => ({
      model: has('first'),
      second: has('second'),
      secondSupported: supportsSecond(),
      published: { first: Boolean(archive('first')), second: Boolean(archive('second')) },
    }),

    /** The folders of the models that can be run, the first one first; empty without it. */
    usable(): string[] {
      // The order matters, as the engine's process takes its first argument for the first model. A
      // second model on disk is left out when the computer has too little memory.
      if (!has('first')) return [];
      return [folder('first').path, ...(has('second') && supportsSecond() ? [folder('second').path] : [])];
    },

    async download(model: Model): Promise<SpeechDownload | null> {
      if (busy) return null;
      if (model === 'second' && !supportsSecond()) return { error: 'unsupported' };
      if (has(model)) return { ok: true };
      // Set before the first `await`, so two calls cannot both get past the check above.
      busy = true;
      try {
        await install(model);
        return { ok: true };
      } catch (error) {
        // Failures become an answer instead of a rejection, among them `unpublished` from
        // `install`.
        const { message } = error as Error;
        return { error: message === WRONG_DIGEST ? 'bad archive checksum' : message };
      } finally {
        busy = false;
      }
    },
  };
}
