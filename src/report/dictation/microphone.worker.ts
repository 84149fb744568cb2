/** Runs on the audio thread, so that no sound is lost while the page is busy with images. */

declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(name: string, processor: new () => AudioWorkletProcessor): void;

class Microphone extends AudioWorkletProcessor {
  process([channels]: Float32Array[][]): boolean {
    if (channels?.[0]) this.port.postMessage(channels[0]);
    return true;
  }
}

registerProcessor('microphone', Microphone);

export {};
