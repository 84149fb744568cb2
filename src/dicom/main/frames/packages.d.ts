/** The codecs come without types. Each of the compiled ones gives a decoder class with the same members. */
interface FrameDecoder {
  /** Room for the compressed frame. */
  getEncodedBuffer(length: number): Uint8Array;
  decode(): void;
  /** A view into the codec's memory: gone with the decoder. */
  getDecodedBuffer(): Uint8Array;
  getFrameInfo(): { width: number; height: number; bitsPerSample: number; componentCount: number };
  /** JPEG-LS: 0 when the samples are stored by plane. */
  getInterleaveMode?(): number;
  delete(): void;
}

interface CodecModule {
  J2KDecoder?: new () => FrameDecoder;
  JpegLSDecoder?: new () => FrameDecoder;
  JPEGDecoder?: new () => FrameDecoder;
  getExceptionMessage?(exception: number): string | string[];
}

type LoadCodec = (options: { print(line: string): void; printErr(line: string): void }) => Promise<CodecModule>;

declare module '@cornerstonejs/codec-openjpeg/decodewasmjs' {
  const load: LoadCodec;
  export default load;
}
declare module '@cornerstonejs/codec-charls/decodewasmjs' {
  const load: LoadCodec;
  export default load;
}
declare module '@cornerstonejs/codec-libjpeg-turbo-8bit/decodewasmjs' {
  const load: LoadCodec;
  export default load;
}

declare module 'jpeg-lossless-decoder-js' {
  export class Decoder {
    constructor(buffer: null, bytesPerSample: number);
    decompress(buffer: ArrayBufferLike, offset: number, length: number): ArrayBuffer;
    stream: { index: number };
    yLoc: number;
    yDim: number;
    /** The predictor, 1 to 7. */
    selection: number;
    restartInterval: number;
    select7(component?: number): number;
  }
}
