/** The speech engine. It has a process of its own, since the library ends the process over a damaged model. */
import { writeSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { RATE } from '../../../base/records/speech.ts';
import { createPhraseCutter, type Engine, type Recogniser, WINDOW } from './phraseCutter.ts';
import { type FromEngine, LOADED, type ToEngine } from './speechMessages.ts';

// Native code, which stays out of the bundle.
const { OfflineRecognizer, Vad } = createRequire(import.meta.url)('sherpa-onnx-node');

/**
 * Three times the 20 s that `maxSpeechDuration` sets below.
 */
const DETECTOR_BUFFER_S = 60;

/**
 * The model is loaded once, here; the function it returns then takes a whole phrase and blocks
 * until the text is there.
 */
function recogniser(folder: string, model: object): Recogniser {
  const offline = new OfflineRecognizer({
    featConfig: { sampleRate: RATE, featureDim: 64 },
    modelConfig: { ...model, tokens: join(folder, 'tokens.txt'), numThreads: 2, provider: 'cpu' },
  });
  return (samples) => {
    // A new stream for each phrase, so that no sound carries over from the one before.
    const stream = offline.createStream();
    stream.acceptWaveform({ sampleRate: RATE, samples });
    offline.decode(stream);
    // Blank text has to become an empty string, because the phrase cutter falls back to another
    // result with `||`.
    return offline.getResult(stream).text.trim();
  };
}

function transducer(folder: string): Recogniser {
  const [encoder, decoder, joiner] = ['encoder.int8', 'decoder', 'joiner'].map((name) => join(folder, `${name}.onnx`));
  return recogniser(folder, { transducer: { encoder, decoder, joiner }, modelType: 'nemo_transducer' });
}

function load(folder: string, secondFolder?: string): Engine {
  // Two values are tied to the phrase cutter: it hands over exactly WINDOW samples at a time, and
  // it takes a phrase of more than 19 s for one cut by the 20 s limit.
  const sileroVad = {
    model: join(folder, 'silero_vad.onnx'),
    threshold: 0.5,
    minSilenceDuration: 0.45,
    minSpeechDuration: 0.2,
    maxSpeechDuration: 20,
    windowSize: WINDOW,
  };
  return {
    first: recogniser(folder, { nemoCtc: { model: join(folder, 'model.int8.onnx') } }),
    detector: new Vad({ sileroVad, sampleRate: RATE, numThreads: 1 }, DETECTOR_BUFFER_S),
    second: secondFolder ? transducer(secondFolder) : undefined,
  };
}

const engine = load(process.argv[2]!, process.argv[3]);
const send = (message: FromEngine) => void process.send?.(message);
/**
 * A new cutter counts positions from zero again, to match the detector that `finish` has reset;
 * the loaded models are shared.
 */
const nextDictation = () =>
  createPhraseCutter(engine, { onText: (phrase) => send({ phrase }), onVoice: (speaking) => send({ speaking }) });

let dictation = nextDictation();

process.on('message', (message: ToEngine) => {
  if ('samples' in message) return dictation.feed(message.samples);
  // This sends the last phrases before it returns, so `finished` follows them.
  dictation.finish();
  dictation = nextDictation();
  send({ finished: true });
});
// The leading line break ends any unfinished output, as the parent compares the whole line.
writeSync(2, `\n${LOADED}\n`);
