/** Cuts a stream of samples into phrases at the pauses, and recognises each of them. */
import { RATE, type RecognisedText } from '../../../base/records/speech.ts';

/** Samples that the detector takes at a time: 32 ms. */
export const WINDOW = 512;

/** The detector tends to clip the first and the last sound of a phrase. */
const MARGIN = 0.3 * RATE;
/** A longer phrase was cut by the detector's limit, not by a pause: what follows belongs to the next one. */
const LONG_PHRASE = 19 * RATE;
const TAPE_WINDOWS = { most: 3400, kept: 2800 };

export interface Detector {
  acceptWaveform(samples: Float32Array): void;
  isDetected(): boolean;
  isEmpty(): boolean;
  front(shareMemory: false): { start: number; samples: Float32Array };
  pop(): void;
  flush(): void;
  reset(): void;
}

export type Recogniser = (samples: Float32Array) => string;

export interface Engine {
  detector: Detector;
  first: Recogniser;
  second?: Recogniser;
}

export interface SpeechListener {
  onText(phrase: RecognisedText): void;
  onVoice(speaking: boolean): void;
}

/** One dictation, from its first sample to `finish`. Positions count samples from its start. */
export function createPhraseCutter({ detector, first, second }: Engine, listener: SpeechListener) {
  let rest = new Float32Array();
  let tape: Float32Array[] = [];
  let taped = 0;
  let lastEnd = 0;
  let speaking = false;

  /** Nothing when the span is no longer on the tape. */
  function cut(from: number, to: number): Float32Array | undefined {
    const tapeStart = taped - tape.length * WINDOW;
    if (from < tapeStart || to <= from) return undefined;
    const span = new Float32Array(to - from);
    for (const [i, window] of tape.entries()) {
      const at = tapeStart + i * WINDOW;
      if (at < to && at + WINDOW > from)
        span.set(window.subarray(Math.max(0, from - at), to - at), Math.max(0, at - from));
    }
    return span;
  }

  function drain(): void {
    while (!detector.isEmpty()) {
      const { start, samples } = detector.front(false);
      detector.pop();
      const end = start + samples.length;
      const after = samples.length > LONG_PHRASE ? 0 : MARGIN;
      const widened = end > taped ? undefined : cut(Math.max(lastEnd, start - MARGIN), Math.min(taped, end + after));
      lastEnd = end;

      const plain = first(samples);
      const other = second?.(widened ?? samples) ?? '';
      const text = (widened && first(widened)) || plain || other;
      if (text) listener.onText({ text, alt: other || plain, third: other && plain });
    }
  }

  return {
    feed(samples: Float32Array): void {
      const joined = new Float32Array(rest.length + samples.length);
      joined.set(rest);
      joined.set(samples, rest.length);
      let at = 0;
      for (; at + WINDOW <= joined.length; at += WINDOW) {
        const window = joined.slice(at, at + WINDOW);
        detector.acceptWaveform(window);
        tape.push(window);
        taped += WINDOW;
      }
      rest = joined.slice(at);
      if (tape.length > TAPE_WINDOWS.most) tape = tape.slice(-TAPE_WINDOWS.kept);
      if (detector.isDetected() !== speaking) {
        speaking = !speaking;
        listener.onVoice(speaking);
      }
      drain();
    },

    /** The phrase under way ends now. */
    finish(): void {
      detector.flush();
      drain();
      detector.reset();
    },
  };
}
