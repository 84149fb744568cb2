/** What an exported picture says of itself: the patient's sides, the slice, the mammography view. */
import { orientationLabel } from '../../base/geometry/planes.ts';
import { screenDir } from '../../base/geometry/viewTransform.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { ViewTransform } from '../../base/records/views.ts';
import { T } from '../../i18n/language.ts';
import { canvasSize } from '../../viewer/display/frame/canvasSize.ts';
import { mammogramView } from '../../viewer/display/frame/corners/radiographLines.ts';
import type { Box } from '../../viewer/measurements/shapes/drawing/labels.ts';

const FAMILY = 'Inter, "Noto Sans Georgian", sans-serif';
const SIDE_COLOUR = '#d8a56c';
const TEXT_COLOUR = '#e3e5e8';

/**
 * Empty for other radiographs, so nothing is written. When the tags contradict each other about
 * the side, the warning takes the place of the view, so that no doubtful side is printed.
 */
function mammographyLabel({ radiograph }: ImageRecord): string {
  if (!radiograph?.mammography) return '';
  const view = radiograph.sideConflict ? T('Сторона: теги DICOM расходятся') : mammogramView(radiograph);
  return [view, radiograph.partial ? T('Частичная проекция') : ''].filter(Boolean).join(' · ');
}

/** Gives the places where something was written. */
export function drawPictureLabels(
  context: CanvasRenderingContext2D,
  image: ImageRecord,
  t: ViewTransform,
  slice: string,
): Box[] {
  const written: Box[] = [];
  const [w, h] = canvasSize(context);
  // A 32nd of the shorter side, but at least 12: a side of 640 gives 20, one of 300 would give 9
  // and gets 12.
  const size = Math.max(12, Math.round(Math.min(w, h) / 32));
  const write = (text: string, x: number, y: number, align: CanvasTextAlign, baseline: CanvasTextBaseline) => {
    if (!text) return;
    context.textAlign = align;
    context.textBaseline = baseline;
    // The last argument squeezes a longer text into the width instead of letting it run off the
    // picture.
    context.fillText(text, x, y, w - size);
    const box = context.measureText(text);
    const [left, top] = [box.actualBoundingBoxLeft, box.actualBoundingBoxAscent];
    const [right, bottom] = [box.actualBoundingBoxRight, box.actualBoundingBoxDescent];
    // The measured distances count from the anchor point, so this holds for each alignment.
    // Right-aligned at x = 630 with 80 to the left and 0 to the right, the box begins at 550 and
    // is 80 wide.
    written.push({ x: x - left, y: y - top, w: left + right, h: top + bottom });
  };
  // Directions are those of the screen, with y pointing down: (0, -1) asks what lies towards the
  // top edge.
  const side = (dx: number, dy: number) => orientationLabel(screenDir(image, t, dx, dy));
  context.save();
  context.shadowColor = '#000';
  context.shadowBlur = 3;

  context.font = `700 ${size}px ${FAMILY}`;
  context.fillStyle = SIDE_COLOUR;
  write(side(0, -1), w / 2, size, 'center', 'middle');
  write(side(0, 1), w / 2, h - size, 'center', 'middle');
  write(side(-1, 0), size / 2, h / 2, 'left', 'middle');
  write(side(1, 0), w - size / 2, h / 2, 'right', 'middle');

  context.font = `600 ${Math.round(0.8 * size)}px ${FAMILY}`;
  context.fillStyle = TEXT_COLOUR;
  write(slice, size / 2, h - 0.4 * size, 'left', 'alphabetic');
  write(mammographyLabel(image), w - size / 2, size / 2, 'right', 'top');
  context.restore();
  // The boxes are in the caller's units, and drawPictureMarks passes them on as places already
  // taken.
  return written;
}
