/** Finds the landmarks of one frame and ends. It runs under the heart pack's runtime, with that pack's model runner. */
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { CELLS, decode, isModelView, MODEL_FILES } from '../core/landmarkGrid.ts';

/**
 * Has to stay above the base64 size of a frame, four characters for every three of its 4 * CELLS *
 * CELLS bytes, plus the JSON around it.
 */
const LONGEST_INPUT = 400_000;

async function readInput(): Promise<string> {
  let text = '';
  for await (const chunk of process.stdin.setEncoding('utf8')) {
    text += chunk;
    if (text.length > LONGEST_INPUT) process.exit(2);
  }
  return text;
}

async function findLandmarks() {
  const { view, data } = JSON.parse(await readInput());
  if (!isModelView(view)) throw new Error('Invalid view');
  // The copy gives the bytes a buffer of their own, starting at zero. A Buffer may share a larger
  // pool, and `bytes.buffer` would then be that pool.
  const bytes = new Uint8Array(Buffer.from(data, 'base64'));
  if (bytes.length !== 4 * CELLS * CELLS) throw new Error('Invalid input size');
  const samples = new Float32Array(bytes.buffer);
  if (!samples.every(Number.isFinite)) throw new Error('Invalid pixels');

  // Resolved from the pack's folder, so the runner is found beside `helper.js` and not beside this
  // script.
  const runner = createRequire(join(process.env.OSTV_LAX_RUNTIME!, 'helper.js'))('onnxruntime-node');
  const model = await runner.InferenceSession.create(join(process.env.OSTV_LAX_MODELS!, MODEL_FILES[view]), {
    executionProviders: ['cpu'],
    intraOpNumThreads: 3,
    interOpNumThreads: 1,
  });
  const { logits } = await model.run({ image: new runner.Tensor('float32', samples, [1, 1, CELLS, CELLS]) });
  const answer = decode(logits.data);
  await model.release();
  return answer;
}

/**
 * Exits only once the text is written, since an earlier exit could cut off output to a pipe.
 */
const end = (output: object, code: number) => process.stdout.write(JSON.stringify(output), () => process.exit(code));

findLandmarks().then(
  (answer) => end(answer, 0),
  (error: Error) => end({ error: error.message }, 1),
);
