/** What stands over an exported picture: the patient's sides and the slice, what programs show, and the doctor's marks. */
import { clamp } from '../../base/numbers.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { ViewTransform } from '../../base/records/views.ts';
import { frameText } from '../../dicom/recognising/shownFrame.ts';
import { drawProgramLayers } from '../../viewer/display/frame/layers.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import { slabText } from '../../viewer/display/viewport/slabTexts.ts';
import { drawMark } from '../../viewer/measurements/shapes/drawing/drawMark.ts';
import type { Mark } from '../../viewer/measurements/shapes/mark.ts';
import { paintVertebrae } from '../../viewer/measurements/vertebrae/paintVertebrae.ts';
import { patientMask } from '../viewer/patientMask.ts';
import { scaledTransform } from './asShown.ts';
import { drawPictureLabels } from './pictureLabels.ts';
import { pictureMeasurements, type RenderSource } from './snapshot.ts';

export interface MarkOptions {
  measures: boolean;
  /** Side letters, the slice number and the mammography view. */
  labels: boolean;
  /** Only for a picture that goes out under the patient's name: with overlays, captured screens and notes as written. */
  named?: boolean;
  /** The room that the picture gets on paper, in millimetres: its values can be read there like the captions. */
  paper?: PaperRoom;
}

export interface PaperRoom {
  width: number;
  height: number;
}

/** Marks have their screen size on a picture of this side, and grow with larger ones. */
const SCREEN_SIDE = 640;
/** The least millimetres on paper for what is a pixel of a mark on the screen. */
const PAPER_PIXEL = 0.22;

/** `shownScale` is that of a picture which shows a viewport as it is seen. */
export function drawPictureMarks(
  context: CanvasRenderingContext2D,
  image: ImageRecord,
  t: ViewTransform,
  { stack, markup, viewport }: RenderSource,
  index: number,
  { measures, labels, named, paper }: MarkOptions,
  shownScale?: number,
): void {
  const { width, height } = context.canvas;
  const usual = shownScale ?? clamp(Math.min(width, height) / SCREEN_SIDE, 1, 3);
  const size = paper ? Math.max(usual, PAPER_PIXEL * Math.max(width / paper.width, height / paper.height)) : usual;
  const inMarkUnits = scaledTransform(t, 1 / size);
  if (measures) paintVertebrae(context, image, t, markup.vertebrae, size);
  context.setTransform(size, 0, 0, size, 0, 0);
  if (measures && viewport?.stack === stack && viewport.index === index)
    drawProgramLayers(viewport, context, image, inMarkUnits);
  const slice = [`${index + 1} / ${stack.count}`, frameText(image), slabText(image)].filter(Boolean).join(' · ');
  // Values make room for these texts, and where there is none they lie over them.
  const taken = labels ? drawPictureLabels(context, image, inMarkUnits, slice) : [];
  if (!measures) return;
  const mask = patientMask(named ? null : studyOf(markup.series));
  // The others make room for what the doctor has placed himself.
  const isPlaced = ({ type, lab }: Mark) => Number(type === 'text' || !!lab);
  const marks = pictureMeasurements(stack, image, index, markup).sort((a, b) => isPlaced(b) - isPlaced(a));
  for (const mark of marks) {
    const shown = mark.type === 'text' ? { ...mark, text: mask(mark.text ?? '') } : mark;
    drawMark(context, inMarkUnits, image, shown, false, { taken });
  }
}
