/** A binary min-heap of nodes by distance. */
export class NodeHeap {
  /**
   * Slot i of both arrays is one entry, with children in slots 2i+1 and 2i+2; slots from `size` on
   * hold leftovers. Keys are rounded to single precision.
   */
  #keys = new Float32Array(65_536);
  #nodes = new Int32Array(65_536);
  size = 0;

  push(node: number, key: number): void {
    // Growing replaces both arrays, so the local references below must be taken after it.
    if (this.size === this.#keys.length) this.#grow();
    const keys = this.#keys;
    const nodes = this.#nodes;
    let at = this.size++;
    for (let parent = (at - 1) >> 1; at > 0 && keys[parent]! > key; at = parent, parent = (at - 1) >> 1) {
      keys[at] = keys[parent]!;
      nodes[at] = nodes[parent]!;
    }
    keys[at] = key;
    nodes[at] = node;
  }

  pop(): number {
    const keys = this.#keys;
    const nodes = this.#nodes;
    const nearest = nodes[0]!;
    const last = --this.size;
    const key = keys[last]!;
    let at = 0;
    // The last entry sinks from the root, smaller children moving up past it. `child < last`
    // leaves out its old slot, which stays intact until its node is copied below.
    for (let child = 1; child < last; at = child, child = 2 * at + 1) {
      if (child + 1 < last && keys[child + 1]! < keys[child]!) child++;
      if (keys[child]! >= key) break;
      keys[at] = keys[child]!;
      nodes[at] = nodes[child]!;
    }
    keys[at] = key;
    nodes[at] = nodes[last]!;
    return nearest;
  }

  #grow(): void {
    const [keys, nodes] = [this.#keys, this.#nodes];
    this.#keys = new Float32Array(2 * keys.length);
    this.#nodes = new Int32Array(2 * nodes.length);
    this.#keys.set(keys);
    this.#nodes.set(nodes);
  }
}
