/*
 * Checks that values come out of `unpacker` as they went into `pack`. `pass` sends a value through
 * both, and `shifted` moves each binary block to an odd offset on the way, so that `fromMark` has
 * to copy blocks of wider numbers before it can read them.
 */
import { expect, it } from 'vitest';
import { type Message, pack, unpacker } from './wire.ts';

/** What arrives, with every block at an odd place of a larger buffer, as a socket may deliver it. */
function pass(value: unknown): unknown {
  const arrived: unknown[] = [];
  const take = unpacker((result) => arrived.push(result));
  for (const message of pack(value)) take(typeof message === 'string' ? message : shifted(message));
  // The unpacker drops what it cannot read without an error, so the count is what shows a lost or
  // doubled value.
  expect(arrived).toHaveLength(1);
  return arrived[0];
}

function shifted(block: Uint8Array): Message {
  const buffer = Buffer.alloc(block.length + 1);
  buffer.set(block, 1);
  return buffer.subarray(1);
}

it.each([
  ['texts, flags and null', ['Иванов', '', true, false, null]],
  ['numbers that JSON lacks', [Number.NaN, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY, -0, 1e-7]],
  ['undefined, as a value, in a list and in a record', [undefined, { a: undefined, b: [undefined] }]],
  ['records that look like marks', [{ $: 'undefined' }, { $: { $: 'NaN' }, record: 1 }]],
  [
    'number arrays of every kind, nested',
    {
      bytes: [new Uint8Array([1, 2]), new Int8Array([-1]), new Uint8ClampedArray([255])],
      words: { a: new Int16Array([-300]), b: new Uint16Array([65535]), c: new Int32Array([-70000]) },
      floats: [new Float32Array([0.5, Number.NaN]), new Float64Array([Math.PI]), new Uint32Array(3)],
      big: [new BigInt64Array([-5n]), new BigUint64Array([5n])],
      empty: new Float64Array(0),
    },
  ],
])('passes %s', (_what, value) => {
  // Strict equality tells `{ a: undefined }` from `{}`, which `toEqual` would let pass.
  expect(pass(value)).toStrictEqual(value);
});

it('passes only the seen part of a larger array, without copying it', () => {
  const volume = new Int16Array([1, 2, 3, 4]);
  // The part starts at byte 2 and is 4 bytes long; the block must be a view of just those.
  const [, block] = pack(volume.subarray(1, 3));
  expect((block as Uint8Array).buffer).toBe(volume.buffer);
  expect(pass(volume.subarray(1, 3))).toStrictEqual(new Int16Array([2, 3]));
});
