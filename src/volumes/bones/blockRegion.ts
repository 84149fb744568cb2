import { timeSlicer } from '../../base/yielding.ts';
import { type BlockGrid, neighbourFinder } from './boneBlocks.ts';

/** Blocks between two looks at the clock. */
const RUN = 20_000;

type Test = (block: number) => boolean;

/** Region growing over the faces of blocks, between frames. One queue serves one region after another. */
export class BlockRegion {
  /** The blocks of the region, in the order in which they joined. Each is also set to 1 in `marks`. */
  private readonly queue: Int32Array;
  private size = 0;
  private marks: Uint8Array = new Uint8Array();
  private readonly eachNeighbour: ReturnType<typeof neighbourFinder>;
  private readonly pause = timeSlicer();

  constructor(grid: BlockGrid) {
    this.queue = new Int32Array(grid.mx * grid.my * grid.mz);
    this.eachNeighbour = neighbourFinder(grid);
  }

  start(marks: Uint8Array, seed: number): void {
    this.marks = marks;
    this.size = 0;
    this.add(seed);
  }

  async startWhere(marks: Uint8Array, belongs: Test): Promise<void> {
    this.marks = marks;
    this.size = 0;
    const scan = (from: number, end: number) => {
      for (let block = from; block < end; block++) if (belongs(block)) this.add(block);
    };
    for (let from = 0; from < marks.length; from += RUN) {
      scan(from, Math.min(marks.length, from + RUN));
      await this.pause();
    }
  }

  /** Adds the neighbours of the region's blocks from place `from` on. Gives the place of the first that was added. */
  async spread(from: number, takes: Test): Promise<number> {
    const end = this.size;
    const join = (block: number) => {
      if (!this.marks[block] && takes(block)) this.add(block);
    };
    for (let next = from; next < end; next++) {
      this.eachNeighbour(this.queue[next]!, join);
      if (next % RUN === 0) await this.pause();
    }
    return end;
  }

  async flood(takes: Test, rounds = Number.POSITIVE_INFINITY): Promise<void> {
    for (let round = 0, front = 0; round < rounds && front < this.size; round++)
      front = await this.spread(front, takes);
  }

  addTo(mask: Uint8Array): void {
    for (let n = 0; n < this.size; n++) mask[this.queue[n]!] = 1;
  }

  /** Visits each connected piece of the unmarked blocks that belong. */
  async eachPiece(marks: Uint8Array, belongs: Test, visit: (piece: Int32Array) => void): Promise<void> {
    const seedIn = (from: number, end: number) => {
      for (let block = from; block < end; block++) if (!marks[block] && belongs(block)) return block;
      return end;
    };
    for (let from = 0; from < marks.length; from += RUN) {
      const end = Math.min(marks.length, from + RUN);
      for (let seed = seedIn(from, end); seed < end; seed = seedIn(seed, end)) {
        this.start(marks, seed);
        await this.flood(belongs);
        visit(this.queue.subarray(0, this.size));
      }
      await this.pause();
    }
  }

  private add(block: number): void {
    this.marks[block] = 1;
    this.queue[this.size++] = block;
  }
}
