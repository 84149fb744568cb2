/** The tables through which grey levels become colours. */

type Stop = readonly [at: number, red: number, green: number, blue: number];

/** 256 colours of three bytes, from stops that rise from 0 to 1. */
function makeLut(stops: readonly Stop[]): Uint8Array {
  const table = new Uint8Array(768);
  let k = 0;
  for (let i = 0; i < 256; i++) {
    const t = i / 255;
    while (k < stops.length - 2 && t > stops[k + 1]![0]) k++;
    const [from, ...first] = stops[k]!;
    const [to, ...last] = stops[k + 1]!;
    const part = Math.min(1, Math.max(0, (t - from) / (to - from)));
    for (let c = 0; c < 3; c++) {
      const value = first[c]! + (last[c]! - first[c]!) * part;
      // Sums of decimal fractions fall just short of the exact halves that the tables hold.
      table[i * 3 + c] = Math.floor(Math.min(255, Math.max(0, value)) + 0.5 + 1e-9);
    }
  }
  return table;
}

export const CLUTS = {
  gray: makeLut([
    [0, 0, 0, 0],
    [1, 255, 255, 255],
  ]),
  hot: makeLut([
    [0, 0, 0, 0],
    [0.4, 230, 0, 0],
    [0.75, 255, 200, 0],
    [1, 255, 255, 255],
  ]),
  rainbow: makeLut([
    [0, 0, 0, 130],
    [0.2, 0, 0, 255],
    [0.4, 0, 255, 255],
    [0.6, 0, 255, 0],
    [0.8, 255, 255, 0],
    [1, 255, 0, 0],
  ]),
  coolwarm: makeLut([
    [0, 59, 76, 192],
    [0.5, 221, 221, 221],
    [1, 180, 4, 38],
  ]),
  green: makeLut([
    [0, 0, 0, 0],
    [0.6, 0, 200, 60],
    [1, 190, 255, 190],
  ]),
  magenta: makeLut([
    [0, 0, 0, 0],
    [0.6, 220, 0, 200],
    [1, 255, 200, 250],
  ]),
  ice: makeLut([
    [0, 0, 0, 0],
    [0.4, 0, 60, 200],
    [0.75, 0, 210, 255],
    [1, 255, 255, 255],
  ]),
  viridis: makeLut([
    [0, 68, 1, 84],
    [0.25, 59, 82, 139],
    [0.5, 33, 145, 140],
    [0.75, 94, 201, 98],
    [1, 253, 231, 37],
  ]),
};

export type ColourTable = keyof typeof CLUTS;

export const CLUT_NAMES: Record<ColourTable, string> = {
  gray: 'Серый',
  hot: 'Огонь',
  rainbow: 'Радуга',
  coolwarm: 'Холод–тепло',
  green: 'Зелёный',
  magenta: 'Пурпур',
  ice: 'Лёд',
  viridis: 'Viridis',
};

/** A CSS background that shows the table from left to right. */
export function clutGradient(key: ColourTable): string {
  const colours = [0, 64, 128, 192, 255].map((i) => `rgb(${CLUTS[key].slice(i * 3, i * 3 + 3).join(',')})`);
  return `linear-gradient(90deg,${colours.join(',')})`;
}

/** Stands in place of an icon in menus of tables. */
export function clutSwatch(key: string): string {
  return Object.hasOwn(CLUTS, key)
    ? `<span class="mi-swatch" style="background:${clutGradient(key as ColourTable)}" aria-hidden="true"></span>`
    : '';
}
