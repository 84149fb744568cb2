const WIDTH = 200;
const HEIGHT = 28;
/** Height and phase of each line. */
const LINES = [
  [1, 0],
  [0.7, 2.1],
  [0.55, 4.2],
] as const;

function wave(size: number, phase: number): string {
  const points = Array.from({ length: 101 }, (_, i) => {
    const u = i / 100;
    const y = HEIGHT / 2 + 9 * size * Math.sin(9 * u + phase) * Math.sin(Math.PI * u) ** 2;
    return `${2 * i},${y.toFixed(2)}`;
  });
  return `<polyline points="${points.join(' ')}"/>`;
}

/** Three still wavy lines that stretch to the size of their place; the markup of a picture. */
export const restingWaves = (): string =>
  `<svg viewBox="0 0 ${WIDTH} ${HEIGHT}" preserveAspectRatio="none" fill="none" stroke="currentColor" aria-hidden="true">${LINES.map(([size, phase]) => wave(size, phase)).join('')}</svg>`;
