/*
 * Keeps finished images by slice and slab, so that a stack builds one only when `get` finds
 * nothing, then hands it to `keep`, which returns it.
 */
import type { ReformattedImage, SlabRequest } from '../base/records/volumes.ts';

/** The images that a stack has made lately. Reading one does not make it younger. */
export class ImageCache {
  readonly #images = new Map<string, ReformattedImage>();
  readonly #limit: number;

  constructor(limit: number) {
    this.#limit = limit;
  }

  get(index: number, slab?: SlabRequest | null): ReformattedImage | undefined {
    return this.#images.get(this.#key(index, slab));
  }

  keep(image: ReformattedImage, index: number, slab?: SlabRequest | null): ReformattedImage {
    // A Map iterates in insertion order, so its first key is the oldest.
    if (this.#images.size > this.#limit) this.#images.delete(this.#images.keys().next().value!);
    this.#images.set(this.#key(index, slab), image);
    return image;
  }

  #key(index: number, slab?: SlabRequest | null): string {
    // Slice 50 with a mip slab of half 4 becomes "50|mip|4".
    return slab ? `${index}|${slab.mode}|${slab.half}` : String(index);
  }
}
