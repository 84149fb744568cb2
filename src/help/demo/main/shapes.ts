/** What the drawn anatomy is made of. Millimetres: x to the patient's left, y to the back, z to the head. */
export type Triple = readonly [x: number, y: number, z: number];

/** Below 1 inside an ellipsoid, by the square of the distance from its centre. */
export function within(x: number, y: number, z: number, centre: Triple, radii: Triple): number {
  const a = (x - centre[0]) / radii[0];
  const b = (y - centre[1]) / radii[1];
  const c = (z - centre[2]) / radii[2];
  return a * a + b * b + c * c;
}

/** Numbers from 0 to 1 that are the same in every run, so that the studies are too. */
export function seededRandom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
}

/** A smooth pattern around 0 with a spread of about 1. Its zero lines wind like the folds of a cortex. */
export function waves(wavelength: number, seed: number): (x: number, y: number, z: number) => number {
  const random = seededRandom(seed);
  const k = (2 * Math.PI) / wavelength;
  const parts = Array.from({ length: 10 }, () => {
    const [up, turn] = [2 * random() - 1, 2 * Math.PI * random()];
    const flat = k * Math.sqrt(1 - up * up);
    return { x: flat * Math.cos(turn), y: flat * Math.sin(turn), z: k * up, phase: 2 * Math.PI * random() };
  });
  return (x, y, z) => {
    let sum = 0;
    for (const part of parts) sum += Math.sin(part.x * x + part.y * y + part.z * z + part.phase);
    return sum / Math.sqrt(parts.length / 2);
  };
}

/** Softens the edges of a square picture and adds noise, as a scanner would. */
export function asScanned(values: Float32Array, noise: number, seed: number): Int16Array {
  const side = Math.sqrt(values.length);
  const random = seededRandom(seed);
  const scanned = new Int16Array(values.length);
  for (let i = 0; i < values.length; i++) {
    const own = values[i]!;
    const around =
      (values[i - 1] ?? own) + (values[i + 1] ?? own) + (values[i - side] ?? own) + (values[i + side] ?? own);
    scanned[i] = Math.abs(own / 3 + around / 6 + noise * 2 * (random() + random() + random() - 1.5));
  }
  return scanned;
}
