import { toImage } from '../../../../base/geometry/viewTransform.ts';
import { T } from '../../../../i18n/language.ts';
import { valueText } from '../../valueText.ts';
import type { Viewport } from '../../viewport.ts';

/** The column and row of the pixel under the mouse, and what it says. */
export function hoverText(viewport: Viewport): string {
  const { image, mouseAt } = viewport;
  if (!image?.pixels || !mouseAt) return '';
  const point = toImage(viewport.transform(image), mouseAt[0], mouseAt[1]);
  const [x, y] = [Math.floor(point[0]), Math.floor(point[1])];
  if (x < 0 || y < 0 || x >= image.cols || y >= image.rows) return '';
  return `(${x}, ${y})  ${T(valueText(image, image.pixels[y * image.cols + x]!))}`;
}
