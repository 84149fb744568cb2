/** The microphone, as blocks of samples for the speech engine. */
import { RATE } from '../../base/records/speech.ts';

const BLOCK = 4096;
const LEVEL_STEP = 8;

export interface Microphone {
  /** Hands over the samples that do not fill a block yet. */
  close(): void;
}

interface Listener {
  /** `level` is the loudness, from 0 to 1. */
  onBlock(samples: Float32Array, level: number): void;
  /** It was unplugged, or taken away by the system. */
  onLost(): void;
}

function levelOf(samples: Float32Array): number {
  let sum = 0;
  for (let i = 0; i < samples.length; i += LEVEL_STEP) sum += samples[i]! ** 2;
  return Math.min(1, 9 * Math.sqrt((sum * LEVEL_STEP) / samples.length));
}

export async function openMicrophone({ onBlock, onLost }: Listener): Promise<Microphone> {
  const stream = await navigator.mediaDevices.getUserMedia({
    audio: { channelCount: 1, echoCancellation: false, noiseSuppression: true, autoGainControl: true },
  });
  const block = new Float32Array(BLOCK);
  let filled = 0;
  let context: AudioContext | undefined;
  let node: AudioWorkletNode | undefined;

  function handOver(): void {
    const samples = block.slice(0, filled);
    filled = 0;
    if (samples.length) onBlock(samples, levelOf(samples));
  }

  function close(): void {
    if (node) node.port.onmessage = null;
    handOver();
    for (const track of stream.getTracks()) track.stop();
    void context?.close();
  }

  try {
    context = new AudioContext({ sampleRate: RATE });
    await context.audioWorklet.addModule('microphone.worker.js');
    node = new AudioWorkletNode(context, 'microphone', { channelCount: 1, channelCountMode: 'explicit' });
    // The audio thread delivers 128 samples at a time, which divides a block.
    node.port.onmessage = ({ data }: MessageEvent<Float32Array>) => {
      block.set(data, filled);
      filled += data.length;
      if (filled === BLOCK) handOver();
    };
    context.createMediaStreamSource(stream).connect(node).connect(context.destination);
  } catch (error) {
    close();
    throw error;
  }
  for (const track of stream.getTracks()) track.onended = onLost;
  return { close };
}
