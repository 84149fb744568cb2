/** The full build of the JPEG codec, which also encodes. */
declare module '@cornerstonejs/codec-libjpeg-turbo-8bit/wasmjs' {
  interface JpegEncoder {
    /** Room for the pixels. */
    getDecodedBuffer(info: ReturnType<FrameDecoder['getFrameInfo']>): Uint8Array;
    setQuality(quality: number): void;
    encode(): void;
    getEncodedBuffer(): Uint8Array;
    delete(): void;
  }
  export interface JpegCodec {
    JPEGDecoder: new () => FrameDecoder;
    JPEGEncoder: new () => JpegEncoder;
  }
  export default function load(): Promise<JpegCodec>;
}
