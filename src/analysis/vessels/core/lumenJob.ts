/** Outlines the sections of a line in short turns, from the one on the screen outwards. */

import { cross, distance, dot } from '../../../base/geometry/vectors.ts';
import type { Volume } from '../../../base/records/volumes.ts';
import { type Frames, lumenLevel, lumenPos } from '../../../volumes/vessels/lumenAlong.ts';
import { lumenOwn } from '../../../volumes/vessels/lumenAt.ts';
import type { SectionFrame } from '../../../volumes/vessels/lumenSection.ts';
import type { Lumens } from './line.ts';
import { outlineLumen } from './outlineLumen.ts';

export interface Outlines {
  frames: Frames;
  Q: Lumens;
  /** On CT the brightness of each lumen's middle; NaN where it is not measured. */
  own: number[];
}

/** A section that has moved and turned less than this (the cosine of 2°) keeps its contour. */
const SAME_PLACE_MM = 0.15;
const SAME_PLANE = 0.9994;
const SHIFTS = [0, -1, 1, -2, 2];
/** A section's contrast level comes from those within this reach. */
const LEVEL_REACH_MM = 26;

function standsAlike(one: SectionFrame, other: SectionFrame | null | undefined): boolean {
  if (!other || distance(one.c, other.c) > SAME_PLACE_MM) return false;
  return dot(cross(one.u, one.v), cross(other.u, other.v)) >= SAME_PLANE;
}

export class LumenJob implements Outlines {
  readonly frames: Frames;
  readonly Q: Lumens;
  readonly own: number[];
  /** How many sections there were to outline. */
  readonly all: number;
  /** No section was kept from the line before. */
  readonly fresh: boolean;
  readonly #volume: Volume;
  readonly #ct: boolean;
  readonly #pos: number[];
  /** Sections whose brightness is still to be measured, and those still to be outlined; both in their order. */
  readonly #levels: Set<number>;
  readonly #todo: Set<number>;

  constructor(volume: Volume, ct: boolean, frames: Frames, before: Outlines, shown: number) {
    const kept = frames.map(
      (frame, s) =>
        (frame &&
          SHIFTS.map((by) => s + by).find((t) => before.Q[t] !== undefined && standsAlike(frame, before.frames[t]))) ??
        -1,
    );
    this.frames = frames;
    this.Q = frames.map((frame, s) => frame && before.Q[kept[s]!]);
    this.own = kept.map((t) => before.own[t] ?? Number.NaN);
    const todo = [...frames.keys()]
      .filter((s) => this.Q[s] === undefined)
      .sort((s, t) => Math.abs(s - shown) - Math.abs(t - shown) || t - s);
    this.all = todo.length;
    this.fresh = kept.every((t) => t < 0);
    this.#volume = volume;
    this.#ct = ct;
    this.#pos = lumenPos(frames);
    this.#levels = new Set(ct ? todo : []);
    this.#todo = new Set(todo);
  }

  get done(): boolean {
    return !this.#todo.size;
  }

  /** Works until so many milliseconds have passed; without them to the end. */
  turn(ms = Number.POSITIVE_INFINITY): void {
    const end = performance.now() + ms;
    for (const s of this.#levels) {
      this.#measureLevel(s);
      if (performance.now() > end) return;
    }
    for (const s of this.#todo) {
      this.#outline(s);
      if (performance.now() > end) return;
    }
  }

  /** One section out of turn, with the same result as in its turn. */
  outlineNow(s: number): void {
    if (!this.#todo.has(s)) return;
    for (const t of this.#levels) if (Math.abs(this.#pos[t]! - this.#pos[s]!) <= LEVEL_REACH_MM) this.#measureLevel(t);
    this.#outline(s);
  }

  #measureLevel(s: number): void {
    this.own[s] = lumenOwn(this.#volume, this.frames[s]!);
    this.#levels.delete(s);
  }

  #outline(s: number): void {
    const level = this.#ct ? lumenLevel(this.own, this.#pos, s) : undefined;
    this.Q[s] = outlineLumen(this.#volume, this.frames[s]!, this.#ct, level);
    this.#todo.delete(s);
  }
}
