/** What follows the mouse while no button is held. */
import type { Viewport } from '../display/viewport.ts';
import { toImage } from '../geometry/viewTransform.ts';
import { valueText } from '../measure/valueText.ts';
import type { ImageRecord } from '../records/images.ts';
import type { ImagePoint } from '../records/points.ts';
import { isPressed } from './press.ts';

/** The pixel under the mouse, and what it says. */
export function pixelText(image: ImageRecord, point: ImagePoint): string {
  // Rounds down, not towards zero: (3.7, 5.2) is pixel (3, 5), while -0.3 becomes -1 and is
  // refused below instead of counting as column 0.
  const [x, y] = point.map(Math.floor) as ImagePoint;
  if (!image.pixels || x < 0 || y < 0 || x >= image.cols || y >= image.rows) return '';
  // Pixels lie row by row: with 512 columns, pixel (3, 2) is at 2 * 512 + 3 = 1027.
  return `(${x}, ${y})  ${valueText(image, image.pixels[y * image.cols + x]!)}`;
}

export function hover(viewport: Viewport, { offsetX, offsetY }: MouseEvent): void {
  const { image } = viewport;
  if (!image?.pixels) return;
  const point = toImage(viewport.transform(image), offsetX, offsetY);
  viewport.hover = pixelText(image, point);
  // During a press the text is still kept, but the overlays are not redrawn from here.
  if (!isPressed()) viewport.overlays(image);
}
