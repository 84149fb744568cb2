/**
 * The words of all studies, each kept once and known by its number. A typed word is compared with every one of them
 * first; which studies have a fitting one is then a matter of numbers.
 */
import { skeleton } from './spelling.ts';

class Word {
  #sound: string | undefined;
  constructor(readonly text: string) {}
  get sound(): string {
    this.#sound ??= skeleton(this.text);
    return this.#sound;
  }
}

class Words {
  readonly #numbers = new Map<string, number>();
  readonly #words: Word[] = [];

  /** Takes the words of a normal form in. */
  numbersOf(text: string): number[] {
    const own: number[] = [];
    for (const part of text.split(' ')) {
      if (!part) continue;
      let number = this.#numbers.get(part);
      if (number === undefined) {
        number = this.#words.push(new Word(part)) - 1;
        this.#numbers.set(part, number);
      }
      own.push(number);
    }
    return own;
  }

  /** Finds out how the words sound, with a stop after every few. */
  *prepare(): Iterable<void> {
    for (const [i, word] of this.#words.entries()) if (word.sound && i % 500 === 0) yield;
  }

  /** Tells by their numbers whether one of some words fits. The comparison is made when it is first needed. */
  any(fits: (word: Word) => boolean): (own: number[]) => boolean {
    let fitting: Uint8Array | null | undefined;
    return (own) => {
      if (fitting === undefined) fitting = this.#compare(fits);
      // Mostly no word fits at all, and then no study has to be looked at.
      if (fitting === null) return false;
      for (let i = 0; i < own.length; i++) if (fitting[own[i]!]) return true;
      return false;
    };
  }

  /** A 1 for each word that fits; null when none does. */
  #compare(fits: (word: Word) => boolean): Uint8Array | null {
    const fitting = new Uint8Array(this.#words.length);
    for (let i = 0; i < fitting.length; i++) if (fits(this.#words[i]!)) fitting[i] = 1;
    return fitting.includes(1) ? fitting : null;
  }
}

export const allWords = new Words();
export const allNames = new Words();
