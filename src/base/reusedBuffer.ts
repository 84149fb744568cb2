/** A new buffer is so much larger than asked for; one that is too large by that twice is let go. */
const HEADROOM = 1.5;

/**
 * A buffer of at least so many bytes: the one before where it fits. A turned plane has another size in every frame,
 * and fresh memory costs more than filling it.
 */
export function reusedBuffer(before: ArrayBuffer | undefined, bytes: number): ArrayBuffer {
  const fits = before && before.byteLength >= bytes && before.byteLength <= bytes * HEADROOM * HEADROOM;
  return fits ? before : new ArrayBuffer(Math.ceil(bytes * HEADROOM));
}
