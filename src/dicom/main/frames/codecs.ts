/** The compiled codecs. Each is loaded for the first frame that needs it and kept. */
import loadCharls from '@cornerstonejs/codec-charls/decodewasmjs';
import loadJpeg from '@cornerstonejs/codec-libjpeg-turbo-8bit/decodewasmjs';
import loadOpenjpeg from '@cornerstonejs/codec-openjpeg/decodewasmjs';
import type { DecodedFrame } from '../../../base/records/images.ts';

interface Codec {
  load: LoadCodec;
  decoder: (module: CodecModule) => (new () => FrameDecoder) | undefined;
}

const CODECS = {
  JPEG: { load: loadJpeg, decoder: (module) => module.JPEGDecoder },
  'JPEG-LS': { load: loadCharls, decoder: (module) => module.JpegLSDecoder },
  'JPEG 2000': { load: loadOpenjpeg, decoder: (module) => module.J2KDecoder },
} satisfies Record<string, Codec>;
export type CodecName = keyof typeof CODECS;

const loaded = new Map<CodecName, Promise<CodecModule>>();
/** What a codec complained about during the present frame. */
let complaints: string[] = [];

function codecModule(name: CodecName): Promise<CodecModule> {
  let module = loaded.get(name);
  if (!module) {
    module = CODECS[name].load({ print: complain, printErr: complain });
    loaded.set(name, module);
  }
  return module;
}

/** Progress and errors come on the same line of output. */
function complain(line: string): void {
  const text = /^\[ERROR\]\s*(.+)/.exec(line)?.[1];
  if (text) complaints.push(text.trim());
}

export async function decodeWith(name: CodecName, frame: Uint8Array): Promise<DecodedFrame> {
  const module = await codecModule(name);
  const Decoder = CODECS[name].decoder(module)!;
  complaints = [];
  let decoder: FrameDecoder | undefined;
  try {
    decoder = new Decoder();
    decoder.getEncodedBuffer(frame.length).set(frame);
    decoder.decode();
    const { width, height, bitsPerSample, componentCount: components } = decoder.getFrameInfo();
    // JPEG 2000 gives up without failing.
    if (!width) throw new Error(complaints[0] ?? 'the frame is damaged');
    const pixels = Uint8Array.from(decoder.getDecodedBuffer());
    const byPlane = components > 1 && decoder.getInterleaveMode?.() === 0;
    return { pixels: byPlane ? byPixel(pixels, width * height, components) : pixels, bitsPerSample, components };
  } catch (error) {
    const reason = reasonOf(module, error);
    // After some failures a codec answers no more; the next frame gets a fresh one.
    loaded.delete(name);
    throw new Error(`${name}: ${reason}`);
  } finally {
    release(decoder);
  }
}

/** The codecs throw the address of their error. */
function reasonOf(module: CodecModule, error: unknown): string {
  if (error instanceof Error) return error.message;
  const message = typeof error === 'number' ? module.getExceptionMessage?.(error) : undefined;
  return [message ?? []].flat().findLast(Boolean) ?? complaints[0] ?? 'the frame is damaged';
}

function release(decoder: FrameDecoder | undefined): void {
  try {
    decoder?.delete();
  } catch {
    // Its codec has given up, and goes as a whole.
  }
}

function byPixel(planes: Uint8Array, count: number, components: number): Uint8Array {
  const size = planes.length / (count * components);
  const pixels = new Uint8Array(planes.length);
  let from = 0;
  for (let component = 0; component < components; component++)
    for (let pixel = 0; pixel < count; pixel++)
      for (let byte = 0; byte < size; byte++) pixels[(pixel * components + component) * size + byte] = planes[from++]!;
  return pixels;
}
