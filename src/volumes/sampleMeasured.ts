/**
 * The value at a place between the voxels of a map with holes: the mean of the neighbours that have a value, the
 * nearer the heavier. NaN where none has one, and outside the grid.
 */
export function sampleMeasured(
  data: Float32Array,
  nx: number,
  ny: number,
  nz: number,
  fi: number,
  fj: number,
  fk: number,
): number {
  if (outside(fi, nx) || outside(fj, ny) || outside(fk, nz)) return Number.NaN;
  const i0 = Math.min(Math.max(0, Math.floor(fi)), nx - 1);
  const j0 = Math.min(Math.max(0, Math.floor(fj)), ny - 1);
  const k0 = Math.min(Math.max(0, Math.floor(fk)), nz - 1);
  const di = fi - i0;
  const dj = fj - j0;
  const dk = fk - k0;
  let sum = 0;
  let weights = 0;
  for (let k = 0; k < 2; k++) {
    const wk = k ? dk : 1 - dk;
    if (wk <= 0 || k0 + k >= nz) continue;
    for (let j = 0; j < 2; j++) {
      const wj = wk * (j ? dj : 1 - dj);
      if (wj <= 0 || j0 + j >= ny) continue;
      for (let i = 0; i < 2; i++) {
        const weight = wj * (i ? di : 1 - di);
        if (weight <= 0 || i0 + i >= nx) continue;
        const value = data[((k0 + k) * ny + j0 + j) * nx + i0 + i]!;
        if (Number.isNaN(value)) continue;
        sum += value * weight;
        weights += weight;
      }
    }
  }
  return weights > 0 ? sum / weights : Number.NaN;
}

/** Turned planes put exact edges a few rounding units beyond them. */
const EDGE = 1e-7;

function outside(at: number, size: number): boolean {
  return !(at >= -EDGE && at <= size - 1 + EDGE);
}
