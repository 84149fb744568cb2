import { expect, test } from 'vitest';
import { decodeFragments } from './pdu.ts';

test('several fragments of one PDU are found wherever the network has cut it', () => {
  // A command, then a data set in two fragments of which the last is empty.
  const body = Buffer.from('000000060103aabbccdd' + '0000000401001122' + '000000020102', 'hex');
  for (let cut = 1; cut < body.length; cut++) {
    const fragments = decodeFragments([body.subarray(0, cut), body.subarray(cut)]);
    const read = fragments.map(
      ({ bytes, isLast, isCommand }) => bytes.toString('hex') + (isLast ? ` ${isCommand} ` : ''),
    );
    expect(read.join('')).toBe('aabbccdd true 1122 false ');
  }
});
