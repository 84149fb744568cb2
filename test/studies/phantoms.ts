/** Pictures with known values. A phantom is a number or tells the value at a place; phantoms nest in each other. */

/** What one image of a series shows. */
export interface Shot {
  /** Place in the series, from 0. */
  index: number;
  slice: number;
  phase: number;
  /** Seconds since the first phase. */
  seconds: number;
  /** b-value in s/mm² and echo time in ms; 0 in a series without them. */
  b: number;
  te: number;
}

/** The centre of one pixel. */
export interface Spot extends Shot {
  col: number;
  row: number;
  /** Patient coordinates in millimetres. */
  x: number;
  y: number;
  z: number;
}

export type Phantom = number | ((spot: Spot) => number);

export function valueAt(phantom: Phantom, spot: Spot): number {
  return typeof phantom === 'number' ? phantom : phantom(spot);
}

type Inside = { value: Phantom; background?: Phantom };

/** A rectangle of pixels, both corners included, on every slice or from one slice to another. */
export function block(
  from: [col: number, row: number, slice?: number],
  to: [col: number, row: number, slice?: number],
  { value, background = 0 }: Inside,
): Phantom {
  return (spot) => {
    const within = (at: number, low: number, high: number) => at >= low && at <= high;
    const inside =
      within(spot.col, from[0], to[0]) &&
      within(spot.row, from[1], to[1]) &&
      within(spot.slice, from[2] ?? 0, to[2] ?? Number.POSITIVE_INFINITY);
    return valueAt(inside ? value : background, spot);
  };
}

/** A ball in patient coordinates: the same in every series, whatever its plane. */
export function sphere(centre: [x: number, y: number, z: number], radius: number, inside: Inside): Phantom {
  const [x, y, z] = centre;
  return (spot) => {
    const near = (spot.x - x) ** 2 + (spot.y - y) ** 2 + (spot.z - z) ** 2 <= radius ** 2;
    return valueAt(near ? inside.value : (inside.background ?? 0), spot);
  };
}

/** start + step × pixel (or slice, or millimetre) along one direction. */
export function gradient(along: 'col' | 'row' | 'slice' | 'x' | 'y' | 'z', start = 0, step = 1): Phantom {
  return (spot) => start + step * spot[along];
}

/** Diffusion: the signal at b = 0 and the coefficient in 10⁻⁶ mm²/s. */
export function diffusion(signal: number, adc: number): Phantom {
  return ({ b }) => signal * Math.exp(-b * adc * 1e-6);
}

/** The value of each phase, the last one for all that follow. */
export function course(...values: Phantom[]): Phantom {
  return (spot) => valueAt(values[Math.min(spot.phase, values.length - 1)] ?? 0, spot);
}

/** Grain that is the same in every run, for pictures that should not compress to nothing. */
export function grain(value: Phantom, amplitude: number): Phantom {
  return (spot) => {
    const seed = Math.sin(spot.col * 12.9898 + spot.row * 78.233 + spot.index * 37.719) * 43758.5453;
    return valueAt(value, spot) + Math.round((seed - Math.floor(seed) - 0.5) * 2 * amplitude);
  };
}
