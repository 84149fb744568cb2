/** Speech models that the real engine runs, for a language of three words: a low, a middle and a high tone. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { RATE } from '../../src/base/records/speech.ts';
import { FLOAT, type Graph, INT32, INT64, onnxModel, type Port } from './onnx.ts';

const WORDS = ['печень', 'не', 'увеличена'];

/** Each tone, and the mel bands around it. */
const TONES = [
  { hertz: 400, bands: [4, 20] },
  { hertz: 1500, bands: [22, 38] },
  { hertz: 4000, bands: [40, 58] },
] as const;
const BANDS = 64;
/** The last token is the blank. */
const BLANK = TONES.length;
const TOKENS = BLANK + 1;

const matrix = (rows: number, value: (row: number, token: number) => number): [number[], number[]] => [
  [rows, TOKENS],
  Array.from({ length: rows * TOKENS }, (_, i) => value(Math.floor(i / TOKENS), i % TOKENS)),
];

/** A word scores the energy in its bands, the blank half of all energy and a little more, so it wins in silence. */
const SCORING = {
  inputs: [
    ['audio_signal', FLOAT, ['N', BANDS, 'T']],
    ['length', INT64, ['N']],
  ],
  nodes: {
    frames: ['Transpose', ['audio_signal'], { perm: [0, 2, 1] }],
    energy: ['Exp', ['frames']],
    sums: ['MatMul', ['energy', 'weights']],
    scores: ['Add', ['sums', 'floor']],
  },
  constants: {
    weights: matrix(BANDS, (band, token) => {
      const tone = TONES[token];
      return tone ? Number(band >= tone.bands[0] && band < tone.bands[1]) : 0.5;
    }),
    floor: matrix(1, (_, token) => (token === BLANK ? 0.01 : 0)),
  },
} satisfies Omit<Graph, 'outputs'>;

const FEATURES = { subsampling_factor: 1, normalize_type: '' };

/** The recurrent state that the engine hands in and expects back. */
const state = (shape: Port[2], end = ''): Port[] => ['h', 'c'].map((name) => [name + end, FLOAT, shape]);
const KEEP_STATE: Graph['nodes'] = { hn: ['Identity', ['h']], cn: ['Identity', ['c']] };

const tokenTable = (words: string[]) =>
  [...words.map((word) => `▁${word}`), '<blk>'].map((token, id) => `${token} ${id}\n`).join('');

export type ModelFiles = Record<string, string | Uint8Array>;

/** Whatever is loud enough counts as speech. */
export const firstModel = (words = WORDS): ModelFiles => ({
  'tokens.txt': tokenTable(words),
  'model.int8.onnx': onnxModel({
    ...SCORING,
    outputs: [['scores', FLOAT, ['N', 'T', TOKENS]]],
    metadata: { ...FEATURES, vocab_size: TOKENS, model_type: 'EncDecCTCModel' },
  }),
  'silero_vad.onnx': onnxModel({
    inputs: [['input', FLOAT, [1, 'samples']], ['sr', INT64, [1]], ...state([2, 1, 64])],
    outputs: [['output', FLOAT, [1, 1]], ...state([2, 1, 64], 'n')],
    nodes: {
      sizes: ['Abs', ['input']],
      level: ['ReduceMean', ['sizes'], { axes: [1] }],
      raised: ['Mul', ['level', 'gain']],
      output: ['Tanh', ['raised']],
      ...KEEP_STATE,
    },
    constants: { gain: [[1], [50]] },
  }),
});

/** The decoder only forbids the word that was written last, so that a long tone is one word. */
export const secondModel = (words = WORDS): ModelFiles => ({
  'tokens.txt': tokenTable(words),
  LICENSE: 'For tests.',
  'encoder.int8.onnx': onnxModel({
    ...SCORING,
    outputs: [
      ['outputs', FLOAT, ['N', TOKENS, 'T']],
      ['encoded_lengths', INT64, ['N']],
    ],
    nodes: {
      ...SCORING.nodes,
      outputs: ['Transpose', ['scores'], { perm: [0, 2, 1] }],
      encoded_lengths: ['Identity', ['length']],
    },
    metadata: {
      ...FEATURES,
      vocab_size: BLANK,
      pred_rnn_layers: 1,
      pred_hidden: TOKENS,
      model_type: 'EncDecRNNTBPEModel',
    },
  }),
  'decoder.onnx': onnxModel({
    inputs: [['targets', INT32, ['N', 'U']], ['target_length', INT32, ['N']], ...state([1, 'N', TOKENS])],
    outputs: [['outputs', FLOAT, ['N', TOKENS, 'U']], ['lengths', INT32, ['N']], ...state([1, 'N', TOKENS], 'n')],
    nodes: {
      rows: ['Gather', ['penalties', 'targets']],
      outputs: ['Transpose', ['rows'], { perm: [0, 2, 1] }],
      lengths: ['Identity', ['target_length']],
      ...KEEP_STATE,
    },
    constants: { penalties: matrix(TOKENS, (last, token) => (last === token && token !== BLANK ? -1e30 : 0)) },
  }),
  'joiner.onnx': onnxModel({
    inputs: ['heard', 'expected'].map((name): Port => [name, FLOAT, ['N', TOKENS, 1]]),
    outputs: [['outputs', FLOAT, ['N', 1, 1, TOKENS]]],
    nodes: {
      sum: ['Add', ['heard', 'expected']],
      row: ['Transpose', ['sum'], { perm: [0, 2, 1] }],
      outputs: ['Unsqueeze', ['row'], { axes: [1] }],
    },
  }),
});

export function writeModel(folder: string, files: ModelFiles): string {
  mkdirSync(folder, { recursive: true });
  for (const [name, content] of Object.entries(files)) writeFileSync(join(folder, name), content);
  return folder;
}

/** The three words, 0.4 s each, between two silences given in seconds. */
export function spokenPhrase(before = 0.5, after = 1): Float32Array {
  const word = 0.4 * RATE;
  return Float32Array.from({ length: (before + after) * RATE + TONES.length * word }, (_, i) => {
    const tone = TONES[Math.floor((i - before * RATE) / word)];
    return tone ? 0.3 * Math.sin((2 * Math.PI * tone.hertz * i) / RATE) : 0;
  });
}

/** A WAV file, for the browser to play as its microphone. */
export function wavOf(samples: Float32Array): Buffer {
  const words = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer);
  const chunk = (name: string, ...content: Buffer[]) => {
    const bytes = Buffer.concat(content);
    return Buffer.concat([Buffer.from(name), words(bytes.length), bytes]);
  };
  // PCM in one channel; the rates of samples and of bytes; two bytes and sixteen bits a sample.
  const format = chunk('fmt ', words(0x0001_0001, RATE, 2 * RATE, 0x0010_0002));
  const data = chunk('data', Buffer.from(Int16Array.from(samples, (sample) => sample * 32_767).buffer));
  return chunk('RIFF', Buffer.from('WAVE'), format, data);
}
