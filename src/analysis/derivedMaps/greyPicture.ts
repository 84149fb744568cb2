import { clamp } from '../../base/numbers.ts';

/** Paints values pixel for pixel, black at 0 and white at `top`. Those above `greenAbove` are tinted green. */
export function paintGrey(
  canvas: HTMLCanvasElement,
  { pixels, rows, cols }: { pixels: ArrayLike<number>; rows: number; cols: number },
  top: number,
  greenAbove = Number.POSITIVE_INFINITY,
): void {
  Object.assign(canvas, { width: cols, height: rows });
  const picture = new ImageData(cols, rows);
  const { data } = picture;
  for (let i = 0; i < rows * cols; i++) {
    const value = pixels[i]!;
    const grey = clamp((value / top) * 255, 0, 255);
    const tinted = value > greenAbove;
    const level = tinted ? 0.55 * grey : grey;
    data[4 * i] = data[4 * i + 2] = level;
    data[4 * i + 1] = tinted ? level + 90 : level;
    data[4 * i + 3] = 255;
  }
  canvas.getContext('2d')!.putImageData(picture, 0, 0);
}
