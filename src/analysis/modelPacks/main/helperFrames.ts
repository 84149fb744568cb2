/** A request on a helper's standard input: a JSON header and the samples, each after its length in four bytes. */

export interface FrameHeader {
  id: number;
  /** The slowest dimension first. */
  shape: number[];
  [field: string]: unknown;
}

export interface HelperFrame {
  header: FrameHeader;
  body: Uint8Array;
}

function lengthOf(bytes: ArrayBufferView): Buffer {
  const field = Buffer.alloc(4);
  field.writeUInt32LE(bytes.byteLength);
  return field;
}

export function encodeFrame(header: FrameHeader, samples: ArrayBufferView): Buffer {
  const text = Buffer.from(JSON.stringify(header));
  const body = new Uint8Array(samples.buffer, samples.byteOffset, samples.byteLength);
  return Buffer.concat([lengthOf(text), text, lengthOf(body), body]);
}

/** The helper's side. Each body has a buffer of its own, so that it can be read as wider numbers. */
export async function* readFrames(input: AsyncIterable<Buffer>): AsyncGenerator<HelperFrame> {
  const chunks = input[Symbol.asyncIterator]();
  let rest: Buffer = Buffer.alloc(0);

  async function take(count: number): Promise<Uint8Array | undefined> {
    const bytes = new Uint8Array(count);
    for (let filled = 0; filled < count; ) {
      if (!rest.length) {
        const next = await chunks.next();
        if (next.done) return undefined;
        rest = next.value;
      }
      const copied = rest.copy(bytes, filled);
      filled += copied;
      rest = rest.subarray(copied);
    }
    return bytes;
  }
  async function takeField(): Promise<Uint8Array | undefined> {
    const length = await take(4);
    return length && take(new DataView(length.buffer).getUint32(0, true));
  }

  for (;;) {
    const header = await takeField();
    const body = header && (await takeField());
    if (!body) return;
    yield { header: JSON.parse(Buffer.from(header).toString()), body };
  }
}
