/*
 * Checks how dictated sound is packed, cut into phrases and kept, with no speech model or real
 * window. The phrase tests play a ramp, whose sample values are their own positions, past a
 * scripted detector, and a recogniser that prints its first and last sample shows which span the
 * cutter gave it. The recordings run against a stub window and a fake clock.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { RATE } from '../../../base/records/speech.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import { pack } from './muLaw.ts';
import { createPhraseCutter, type Detector, type Recogniser } from './phraseCutter.ts';
import { createRecordings, createTake } from './recordings.ts';

test('samples are packed as G.711 µ-law', () => {
  // Half scale shows the sum: 0.5 becomes 16,318, with the bias 16,450, so exponent 7 and mantissa
  // 0, and 0x70 inverted is 0x8f. 3 is clamped to 1, -1e-6 rounds to zero without a sign, and NaN
  // counts as silence.
  const samples = Float32Array.of(0, -1e-6, 1, 3, -1, -3, 0.5, -0.5, 0.25, 0.001, -0.001, Number.NaN);
  expect([...pack(samples)]).toEqual([0xff, 0xff, 0x80, 0x80, 0, 0, 0x8f, 0x0f, 0x9f, 0xfb, 0x7b, 0xff]);
});

/** Each sample's value is its position, so this tells which span it was given. */
const span: Recogniser = (samples) => `${samples[0]}-${samples[0]! + samples.length}:${samples.at(-1)! + 1}`;
const ramp = (from: number, to: number) => Float32Array.from({ length: to - from }, (_, i) => from + i);

/** What is heard when the detector finds these phrases only at the end of the sound. */
function heardIn(length: number, phrases: number[][], first = span, second?: Recogniser) {
  let found: number[][] = [];
  const detector: Detector = {
    acceptWaveform() {},
    isDetected: () => false,
    isEmpty: () => found.length === 0,
    front: () => ({ start: found[0]![0]!, samples: ramp(found[0]![0]!, found[0]![1]!) }),
    pop: () => void found.shift(),
    flush() {
      // A copy, since `pop` shifts phrases out of it.
      found = [...phrases];
    },
    reset() {},
  };
  const onText = vi.fn();
  const cutter = createPhraseCutter({ detector, first, second }, { onText, onVoice() {} });
  // 5000 is no multiple of the 512-sample window, so the cutter has to carry a remainder from
  // block to block.
  for (let at = 0; at < length; at += 5000) cutter.feed(ramp(at, Math.min(length, at + 5000)));
  cutter.finish();
  return onText.mock.calls.flat();
}

// The margin is 4800 samples. In the first case the second phrase starts at 20,000, where the one
// before ended, instead of 17,200, and stops at 51,200, the last whole window of 51,300 samples.
test.each([
  [
    'by 0.3 s, not into the last phrase or past the end',
    51_300,
    [
      [10_000, 20_000],
      [22_000, 50_000],
    ],
    [
      [5200, 24_800],
      [20_000, 51_200],
    ],
  ],
  ['only at its start when it is very long', 400_000, [[10_000, 315_000]], [[5200, 315_000]]],
  ['not at all when the tape has run past it', 2_000_000, [[10_000, 20_000]], [[10_000, 20_000]]],
  ['after the tape was cut back', 2_000_000, [[1_900_000, 1_910_000]], [[1_895_200, 1_914_800]]],
])('a phrase is widened %s', (_name, length, phrases, spans) => {
  expect(heardIn(length, phrases).map(({ text }) => text)).toEqual(spans.map(([a, b]) => `${a}-${b}:${b}`));
});

test('the second recogniser stands in for the first, and silence of both is no phrase', () => {
  const deaf = () => '';
  expect(heardIn(9000, [[0, 8000]], deaf, () => 'да')).toEqual([{ text: 'да', alt: 'да', third: '' }]);
  expect(heardIn(9000, [[0, 8000]], deaf, deaf)).toEqual([]);
});

test('a recording is kept from one second to fifteen minutes', () => {
  const take = createTake(() => false);
  take.add(new Float32Array(RATE));
  // 16,000 samples are 31 whole windows, 15,872 samples, which is still short of a second.
  expect(take.audio()).toBe(null);
  take.add(new Float32Array(RATE));
  expect(take.audio()).toHaveLength(62 * 512);
  take.add(new Float32Array(899 * RATE));
  expect(take.audio()).toBe(null);
});

test('the twelve newest recordings are kept for half an hour, for their own window and study', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const [own, other] = [1, 2].map((id) => ({ id, on: () => () => {} }) as unknown as ProgramWindow);
  const recordings = createRecordings();
  for (let i = 1; i <= 13; i++) recordings.keep(Uint8Array.of(i), own!, 'study');
  const kept = (take: number, window = own!, study = 'study') => recordings.audioOf(take, window, study)?.[0];
  expect([kept(1), kept(2), kept(2, other), kept(2, own, 'another')]).toEqual([undefined, 2, undefined, undefined]);
  // This moves the clock without firing timers, so it is the expiry time that refuses the
  // recording here.
  vi.setSystemTime(Date.now() + 31 * 60_000);
  expect(kept(13)).toBe(undefined);
});
