/** The built-in segmenter as a model helper: the phases of a beat in, a line of JSON with their labels out. */
import { readFrames } from '../../../modelPacks/main/helperFrames.ts';
import { G } from '../../shortAxis/core/labels.ts';
import { segmentBeat } from './segmentHeart.ts';

const say = (message: object) => process.stdout.write(`${JSON.stringify(message)}\n`);

say({ ready: true });
for await (const { header, body } of readFrames(process.stdin)) {
  const { id, shape } = header;
  const begun = performance.now();
  try {
    const [, phases = 0, ...grid] = shape;
    if (shape[0] !== 1 || grid.slice(0, -1).join() !== `${G},${G}`) throw new Error('bad input');
    const samples = new Float32Array(body.buffer);
    const size = samples.length / phases;
    const volumes = Array.from({ length: phases }, (_, t) => samples.subarray(t * size, (t + 1) * size));
    const labels = Buffer.concat(segmentBeat(volumes)).toString('base64');
    say({ id, ok: true, labels, ms: Math.round(performance.now() - begun) });
  } catch (error) {
    say({ id, ok: false, error: (error as Error).message });
  }
}
