/** The built-in segmenter as a model helper: frames in, a line of JSON for each out. */
import { readFrames } from '../../../modelPacks/main/helperFrames.ts';
import { G } from '../../shortAxis/core/labels.ts';
import { segmentHeart } from './segmentHeart.ts';

const say = (message: object) => process.stdout.write(`${JSON.stringify(message)}\n`);

say({ ready: true });
for await (const { header, body } of readFrames(process.stdin)) {
  const { id, shape } = header;
  const begun = performance.now();
  try {
    if (shape.slice(0, -1).join() !== `1,1,${G},${G}`) throw new Error('bad input');
    const labels = Buffer.from(segmentHeart(new Float32Array(body.buffer))).toString('base64');
    say({ id, ok: true, labels, ms: Math.round(performance.now() - begun) });
  } catch (error) {
    say({ id, ok: false, error: (error as Error).message });
  }
}
