/** Each different word of all studies once, so that a typed word is compared with a few thousand of them. */

import { skeleton } from '../../base/spelling.ts';
import { findArea } from '../../dicom/recognising/bodyAreas.ts';

export class Word {
  /** Numbers of the studies that have it. */
  readonly studies: number[] = [];
  #sound: string | undefined;
  #area: string | undefined;
  constructor(
    readonly text: string,
    /** Words are counted from 0 on. */
    readonly number: number,
  ) {}
  get sound(): string {
    this.#sound ??= skeleton(this.text);
    return this.#sound;
  }
  /** The part of the body that it names, or empty. */
  get area(): string {
    this.#area ??= findArea(this.text);
    return this.#area;
  }
}

/** So many are looked through as fast as they are sorted in. */
const MOST_UNSORTED = 1000;

/** Finds words by their beginning. */
class Beginnings {
  #sorted: Word[] = [];
  /** Those that came since. */
  #others: Word[] = [];
  readonly #of: (word: Word) => string;

  constructor(of: (word: Word) => string) {
    this.#of = of;
  }
  add(word: Word): void {
    this.#others.push(word);
  }
  sort(): void {
    if (this.#others.length < MOST_UNSORTED) return;
    const of = this.#of;
    this.#sorted = [...this.#sorted, ...this.#others].sort((a, b) => (of(a) < of(b) ? -1 : of(a) > of(b) ? 1 : 0));
    this.#others = [];
  }
  find(beginning: string): Word[] {
    this.sort();
    const found = this.#others.filter((word) => this.#of(word).startsWith(beginning));
    for (let i = this.#placeOf(beginning); i < this.#sorted.length; i++) {
      if (!this.#of(this.#sorted[i]!).startsWith(beginning)) break;
      found.push(this.#sorted[i]!);
    }
    return found;
  }
  /** Of the first word that doesn't come before it. */
  #placeOf(beginning: string): number {
    let [from, to] = [0, this.#sorted.length];
    while (from < to) {
      const middle = (from + to) >> 1;
      if (this.#of(this.#sorted[middle]!) < beginning) from = middle + 1;
      else to = middle;
    }
    return from;
  }
}

class Words {
  readonly #words = new Map<string, Word>();
  readonly #texts = new Beginnings(({ text }) => text);
  readonly #sounds = new Beginnings(({ sound }) => sound);
  get size(): number {
    return this.#words.size;
  }
  get(text: string): Word {
    let word = this.#words.get(text);
    if (!word) {
      word = new Word(text, this.#words.size);
      this.#words.set(text, word);
      this.#texts.add(word);
      this.#sounds.add(word);
    }
    return word;
  }
  all = (): Iterable<Word> => this.#words.values();
  beginningWith = (text: string): Word[] => this.#texts.find(text);
  soundingLike = (sound: string): Word[] => this.#sounds.find(sound);

  /** Makes ready for the first search, with a stop after every few words. */
  *prepare(): Iterable<void> {
    let count = 0;
    for (const { sound, area } of this.#words.values()) if (sound + area && ++count % 500 === 0) yield;
    this.#texts.sort();
    yield;
    this.#sounds.sort();
  }
}

export const allNames = new Words();
/** Those of all other texts. */
export const allWords = new Words();
