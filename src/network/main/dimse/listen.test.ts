/*
 * Runs the real listener on a loopback port and plays raw callers against it, comparing the PDU
 * types they get back and the failures it reports. Every test hands its own handler and time
 * limits to one helper, which also closes the port afterwards. A limit of 60 seconds is meant not
 * to run out, so that only the rule under test ends a connection.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { dataUnit, rawCall, storeOpening } from '../../../../test/network/networkRig.ts';
import { EXPLICIT } from '../../../dicom/file/syntaxes.ts';
import { type Association, readWhole } from './association.ts';
import { failureOf } from './errors.ts';
import { listen } from './listen.ts';
import { PDU, RELEASE_REQUEST } from './pdu.ts';

async function listening(serve: (association: Association) => Promise<unknown>, associationMs: number, pduMs: number) {
  const failures: unknown[] = [];
  const { port, close } = await listen({
    host: '127.0.0.1',
    port: 0,
    timeouts: { associationMs, pduMs },
    transferSyntaxes: [EXPLICIT],
    admits: () => true,
    serve: async (association) => void (await serve(association)),
    // Called in the same tick as the abort, so a failure is already listed when the caller sees
    // its connection close.
    failed: (error) => failures.push(failureOf(error)),
  });
  onTestFinished(close);
  return { port, failures };
}

const readOne = async (association: Association) => readWhole((await association.receive())!.data, 1000);

test.each([
  ['says nothing', [], [50, 60_000], [PDU.abort], 'timeout'],
  ['falls silent inside a message', [storeOpening()], [60_000, 50], [PDU.associateAccept, PDU.abort], 'timeout'],
  [
    'sends more than a message may hold',
    [storeOpening(), dataUnit(Buffer.alloc(1002), false)],
    [60_000, 60_000],
    [PDU.associateAccept, PDU.abort],
    'protocol',
  ],
])('a caller that %s is aborted', async (_, bytes, [associationMs, pduMs], answers, failure) => {
  const { port, failures } = await listening(readOne, associationMs!, pduMs!);
  expect(await rawCall(port, ...bytes).closed).toEqual(answers);
  expect(failures).toEqual([failure]);
});

const serve = async (association: Association) => {
  while (await association.receive());
};

// All callers share one address, which may hold 32 places before association. With 80 held and one
// more, 81 - 32 = 49 have to go, the longest silent first; the complete call comes last and is
// spared.
test('callers who hold back what they began give way to the next one', async () => {
  const { port } = await listening(serve, 60_000, 60_000);
  let aborted = 0;
  const held = Array.from({ length: 80 }, () => rawCall(port, storeOpening().subarray(0, -1)));
  for (const { closed } of held) void closed.then(() => aborted++);
  const { closed } = rawCall(port, storeOpening(), dataUnit(Buffer.alloc(8), true), RELEASE_REQUEST);
  expect(await closed).toEqual([PDU.associateAccept, PDU.releaseResponse]);
  await vi.waitFor(() => expect(aborted).toBeGreaterThan(40));
});

test('a rush of strangers ends no transfer', async () => {
  const { port } = await listening(serve, 60_000, 60_000);
  const { socket, pduTypes, closed } = rawCall(port, storeOpening());
  await vi.waitFor(() => expect(pduTypes()).toEqual([PDU.associateAccept]));
  // The first stranger to be closed proves that the crowd overflowed. The transfer has been silent
  // longer than any of them and would have gone first if both were counted together.
  await Promise.race(Array.from({ length: 80 }, () => rawCall(port, storeOpening().subarray(0, 50)).closed));
  socket.write(Buffer.concat([dataUnit(Buffer.alloc(8), true), RELEASE_REQUEST]));
  expect(await closed).toEqual([PDU.associateAccept, PDU.releaseResponse]);
});

test('a slow reader holds the sender back instead of filling the memory', async () => {
  const UNITS = 1000;
  let unsentAtHalf = 0;
  let read = 0;
  const { port } = await listening(
    async (association) => {
      const { data } = (await association.receive())!;
      while (read < UNITS && (await data.next())) {
        // By now 500 units of 65,000 bytes are read. The listener reads only about 2 MiB ahead, so
        // much of the other 32.5 MB must still wait in the sender's socket.
        if (++read === UNITS / 2) unsentAtHalf = socket.writableLength;
        // Slower than the sender, which would be done long before the half.
        await new Promise(setImmediate);
      }
    },
    60_000,
    60_000,
  );
  const { socket } = rawCall(port, storeOpening(), ...Array(UNITS).fill(dataUnit(Buffer.alloc(65_000), false)));
  await vi.waitFor(() => expect(read).toBe(UNITS));
  expect(unsentAtHalf).toBeGreaterThan(0);
});
