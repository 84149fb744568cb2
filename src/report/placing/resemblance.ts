// no-i18n-file: Russian endings
/** How alike texts are: by the groups of four letters that their words share. */
import { low } from '../../base/wordEdges.ts';

const GROUP = 4;
/** A vertebra, and a pair of them: which ones they are tells nothing of the kind of a remark. */
const LEVELS = /(?<![a-zа-я])(?:th|[clst])\d\d?([-–](?:th|[clst])?\d\d?)?(?![a-zа-я\d])/g;
/** The groups of a text. A short word is one by itself. */
export function groupsOf(text: string): Set<string> {
  const groups = new Set<string>();
  const words = low(text)
    .replace(LEVELS, (_, pair) => (pair ? ' §§ ' : ' § '))
    .match(/[а-яa-z]+|§+/g);
  for (const word of words ?? []) {
    const whole = ` ${word} `;
    for (let at = 0; at === 0 || at + GROUP <= whole.length; at++) groups.add(whole.slice(at, at + GROUP));
  }
  return groups;
}

/** Of each title the three most similar examples count: the first whole, the others less. */
const SHARES = [1, 1 / 2, 1 / 3];

/** Examples under the titles that they belong to. */
export class Examples {
  readonly titles: string[] = [];
  /** The title of each example. */
  private readonly titleOf: number[] = [];
  private readonly holders = new Map<string, number[]>();
  private readonly weights = new Map<string, number>();
  private lengths = new Float64Array();
  /** What a text has in common with each example; all 0 between two texts. */
  private shared = new Float64Array();

  add(title: string, groups: ReadonlySet<string>): void {
    let at = this.titles.indexOf(title);
    if (at < 0) at = this.titles.push(title) - 1;
    const example = this.titleOf.push(at) - 1;
    for (const group of groups) {
      const holders = this.holders.get(group);
      if (holders) holders.push(example);
      else this.holders.set(group, [example]);
    }
  }

  /** After the last of them: how much a group tells follows from all examples. */
  close(): void {
    this.lengths = new Float64Array(this.titleOf.length);
    this.shared = new Float64Array(this.titleOf.length);
    const counts = new Uint32Array(this.titles.length);
    for (const [group, holders] of this.holders) {
      const weight = this.certaintyOf(holders, counts);
      this.weights.set(group, weight);
      for (const example of holders) this.lengths[example]! += weight;
    }
    this.lengths = this.lengths.map(Math.sqrt);
  }

  /** How surely a group tells the title: the fewer share it, and the less evenly, the more. */
  private certaintyOf(holders: readonly number[], counts: Uint32Array): number {
    for (const example of holders) counts[this.titleOf[example]!]!++;
    let entropy = 0;
    for (const example of holders) {
      const share = counts[this.titleOf[example]!]! / holders.length;
      counts[this.titleOf[example]!] = 0;
      if (share) entropy -= share * Math.log(share);
    }
    return this.unknown - entropy;
  }

  /** One that no example has tells of another title. */
  private get unknown(): number {
    return Math.log(this.titles.length + 1);
  }

  weightOf(group: string): number {
    return this.weights.get(group) ?? this.unknown;
  }

  /** For each title how well its examples resemble a text: 0 for not at all, at most 11/6. */
  likeness(groups: ReadonlySet<string>): number[] {
    const { shared, lengths, titleOf } = this;
    let length = 0;
    const found: number[] = [];
    for (const group of groups) {
      const weight = this.weightOf(group);
      length += weight;
      for (const example of this.holders.get(group) ?? []) {
        if (!shared[example]) found.push(example);
        shared[example]! += weight;
      }
    }
    const best = new Float64Array(this.titles.length * SHARES.length);
    for (const example of found) {
      const value = shared[example]! / (lengths[example]! * Math.sqrt(length));
      shared[example] = 0;
      insert(best, titleOf[example]! * SHARES.length, value);
    }
    return this.titles.map((_, title) =>
      SHARES.reduce((sum, share, place) => sum + share * best[title * SHARES.length + place]!, 0),
    );
  }
}

/** Keeps the largest values in their order, from `first` on. */
function insert(values: Float64Array, first: number, value: number): void {
  let at = first + SHARES.length;
  while (at > first && values[at - 1]! < value) {
    if (at < first + SHARES.length) values[at] = values[at - 1]!;
    at--;
  }
  if (at < first + SHARES.length) values[at] = value;
}
