/*
 * Checks that the search finds a drawn head again after it was moved and turned. Each case builds
 * two series of equal slices, the second displaced, and runs the real search on them over native
 * stacks. Only the picture module is replaced, so that no canvas is needed.
 */
import { expect, test, vi } from 'vitest';
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { nativeStack } from '../../viewer/display/viewport/nativeStack.ts';
import type { OverlayMapping } from './placing.ts';
import { search } from './search.ts';
import { newOverlay } from './state.ts';

/** Reads the nearest pixel where the page would draw on a canvas. */
vi.mock('./pictures.ts', () => ({
  windowFor: () => ({ wc: 500, ww: 1000 }),
  greyPicture: (image: ImageRecord) => image,
  sample({ cols, rows, pixels }: ImageRecord, [a, b, c, d, e, f]: OverlayMapping, width: number, height: number) {
    const levels = Uint8Array.from({ length: width * height }, (_, at) => {
      const [x, y] = [(at % width) + 0.5 - e, Math.floor(at / width) + 0.5 - f];
      // The mapping leads from overlay to output, so each output pixel's centre goes back through
      // its inverse; the determinant must not be 0.
      const [column, row] = [(d * x - c * y) / (a * d - b * c), (a * y - b * x) / (a * d - b * c)].map(Math.floor);
      const isInside = column! >= 0 && row! >= 0 && column! < cols && row! < rows;
      return isInside ? (pixels![row! * cols + column!]! * 255) / 1000 : 0;
    });
    return { levels, width, height };
  },
}));

const SIDE = 64;

/** A head with its ventricles, turned and moved to the right, in pixels of 1 mm. */
function headSeries(degrees: number, right: number): SeriesRecord {
  const [sin, cos] = [Math.sin((degrees * Math.PI) / 180), Math.cos((degrees * Math.PI) / 180)];
  const within = (x: number, y: number, rx: number, ry: number) => (x / rx) ** 2 + (y / ry) ** 2 <= 1;
  const pixels = Float32Array.from({ length: SIDE * SIDE }, (_, at) => {
    const [px, py] = [(at % SIDE) - 31.5 - right, Math.floor(at / SIDE) - 31.5];
    // Turns the pixel back into the head's own axes, where the ellipses stand upright.
    const [x, y] = [cos * px + sin * py, cos * py - sin * px];
    if (!within(x, y, 21, 28)) return 0;
    if (within(Math.abs(x) - 6, y + 3, 3, 11) || within(x, y - 18, 8, 4)) return 150;
    return within(x, y, 18, 25) ? 600 : 1000;
  });
  const place = { rowDir: [1, 0, 0], colDir: [0, 1, 0], colSpacing: 1, rowSpacing: 1, cols: SIDE, rows: SIDE };
  const slice = { ...place, supported: true, modality: 'MR', sopClass: '', imageType: '', pixels };
  const images = Array.from({ length: 9 }, (_, z) => ({ ...slice, position: [0, 0, 5 * z] }) as unknown as ImageRecord);
  return { images } as SeriesRecord;
}

// Turns are told without sign, as 0, 6 or 12: 8 comes nearest to 6, and -11 to -12.
test.each([
  [0, 0],
  [2, 0],
  [8, 6],
  [-11, 12],
])('a head that was turned by %d° is found where it lies, and told to be turned by %d°', async (degrees, turn) => {
  const [base, earlier] = [headSeries(0, 0), headSeries(degrees, 7)];
  const viewport = { image: base.images[4], index: 4, stack: nativeStack(base), view: { wc: 500, ww: 1000 } };
  const overlay = newOverlay(viewport as never, earlier);
  // The search gives up with null unless the viewport holds this very overlay.
  Object.assign(viewport, { fusion: overlay });
  const found = (await search(overlay, nativeStack(earlier), async () => {}))!;
  // The earlier head lies 7 pixels to the right, so the shift that brings it back is about -7.
  expect(Math.abs(found.x + 7)).toBeLessThanOrEqual(1);
  expect(found.turn).toBe(turn);
});
