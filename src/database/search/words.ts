/**
 * The words of all studies, each kept once with the studies that have it. A typed word is compared with the words; which
 * studies it is found in is then known without looking at them.
 */
import { skeleton } from '../../base/spelling.ts';

class Word {
  /** Numbers of the studies. */
  readonly studies: number[] = [];
  #sound: string | undefined;
  constructor(readonly text: string) {}
  get sound(): string {
    this.#sound ??= skeleton(this.text);
    return this.#sound;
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

/** Tells by its number whether a study is among those that were found. */
type FoundIn = (study: number) => boolean;

class Words {
  readonly #words = new Map<string, Word>();
  readonly #texts = new Beginnings(({ text }) => text);
  readonly #sounds = new Beginnings(({ sound }) => sound);
  #studies = 0;

  /** Takes in the words of a study, given in their normal form. */
  add(study: number, text: string): void {
    this.#studies = Math.max(this.#studies, study + 1);
    for (const part of new Set(text.split(' '))) {
      if (!part) continue;
      let word = this.#words.get(part);
      if (!word) {
        word = new Word(part);
        this.#words.set(part, word);
        this.#texts.add(word);
        this.#sounds.add(word);
      }
      word.studies.push(study);
    }
  }

  /** Makes ready for the first search, with a stop after every few words. */
  *prepare(): Iterable<void> {
    let count = 0;
    for (const word of this.#words.values()) if (word.sound && ++count % 500 === 0) yield;
    this.#texts.sort();
    yield;
    this.#sounds.sort();
  }

  // Nobody looks for words before somebody asks, and most don't.
  beginningWith = (text: string): FoundIn => this.#studiesWith(() => this.#texts.find(text));
  soundingLike = (sounds: string[]): FoundIn =>
    this.#studiesWith(() => sounds.flatMap((one) => this.#sounds.find(one)));
  fitting = (fits: (word: Word) => boolean): FoundIn =>
    this.#studiesWith(() => {
      const found: Word[] = [];
      for (const word of this.#words.values()) if (fits(word)) found.push(word);
      return found;
    });

  #studiesWith(find: () => Word[]): FoundIn {
    let found: Uint8Array | undefined;
    return (study) => {
      if (!found) {
        found = new Uint8Array(this.#studies);
        for (const { studies } of find()) for (const one of studies) found[one] = 1;
      }
      return found[study] === 1;
    };
  }
}

export const allWords = new Words();
export const allNames = new Words();
