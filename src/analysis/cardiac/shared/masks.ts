/** Masks of `w` × `h` bytes, row by row: 1 inside, 0 outside. Neighbours share an edge. */

export type Mask = Uint8Array;

export function indicesOf(mask: Mask): number[] {
  const indices: number[] = [];
  for (let at = mask.indexOf(1); at >= 0; at = mask.indexOf(1, at + 1)) indices.push(at);
  return indices;
}

/** Visits the pixels that are connected to `seeds` through pixels that `takes`. It is asked again for a visited one. */
export function flood(seeds: readonly number[], w: number, h: number, takes: (index: number) => boolean): void {
  const waiting = seeds.filter(takes);
  for (let at = waiting.pop(); at !== undefined; at = waiting.pop()) {
    const x = at % w;
    if (x > 0 && takes(at - 1)) waiting.push(at - 1);
    if (x < w - 1 && takes(at + 1)) waiting.push(at + 1);
    if (at >= w && takes(at - w)) waiting.push(at - w);
    if (at < w * (h - 1) && takes(at + w)) waiting.push(at + w);
  }
}

export function fillHoles(mask: Mask, w: number, h: number): Mask {
  const filled = new Uint8Array(w * h).fill(1);
  const border: number[] = [];
  for (let x = 0; x < w; x++) border.push(x, w * (h - 1) + x);
  for (let y = 0; y < h; y++) border.push(y * w, y * w + w - 1);
  flood(border, w, h, (at) => {
    if (mask[at] || !filled[at]) return false;
    filled[at] = 0;
    return true;
  });
  return filled;
}

export function dilate(mask: Mask, w: number, h: number, times = 1): Mask {
  let wide = mask.slice();
  for (let pass = 0; pass < times; pass++) {
    const before = wide;
    wide = before.slice();
    for (let at = 0; at < w * h; at++) {
      if (!before[at]) continue;
      if (at % w > 0) wide[at - 1] = 1;
      if (at % w < w - 1) wide[at + 1] = 1;
      if (at >= w) wide[at - w] = 1;
      if (at < w * (h - 1)) wide[at + w] = 1;
    }
  }
  return wide;
}

/** A dab of a brush, in place: the pixels whose centres lie within `r` of the point. */
export function disc(mask: Mask, w: number, h: number, cx: number, cy: number, r: number, value: 0 | 1): void {
  for (let y = Math.max(0, Math.floor(cy - r)); y <= Math.min(h - 1, Math.ceil(cy + r)); y++)
    for (let x = Math.max(0, Math.floor(cx - r)); x <= Math.min(w - 1, Math.ceil(cx + r)); x++)
      if ((x + 0.5 - cx) ** 2 + (y + 0.5 - cy) ** 2 <= r * r) mask[y * w + x] = value;
}

/** The largest piece; of equal ones the first. */
export function largest(mask: Mask, w: number, h: number): Mask {
  const unseen = mask.slice();
  let best: number[] = [];
  for (let start = unseen.indexOf(1); start >= 0; start = unseen.indexOf(1, start)) {
    const piece: number[] = [];
    flood([start], w, h, (at) => {
      if (!unseen[at]) return false;
      unseen[at] = 0;
      piece.push(at);
      return true;
    });
    if (piece.length > best.length) best = piece;
  }
  for (const at of best) unseen[at] = 1;
  return unseen;
}
