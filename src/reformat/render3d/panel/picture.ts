/** The view as a picture to pass on: what lies on its canvas, the lines over it, and the texts without the patient's name. */
import { newPicture } from '../../../export/pictures/encode.ts';
import { patientMask } from '../../../export/viewer/patientMask.ts';
import { studyOf } from '../../../viewer/display/openStudies.ts';
import { view } from '../state.ts';
import { canvas, stage } from './elements.ts';

/** Writes a text of the page where it stands over the canvas. The context draws in CSS pixels. */
function writeText(context: CanvasRenderingContext2D, element: HTMLElement, text: string): void {
  const style = getComputedStyle(element);
  const frame = canvas.getBoundingClientRect();
  const box = element.getBoundingClientRect();
  if (!text || !box.width || style.visibility === 'hidden') return;
  const [left, top] = [box.left - frame.left, box.top - frame.top];
  context.fillStyle = style.backgroundColor;
  context.fillRect(left, top, box.width, box.height);
  context.font = `${style.fontWeight} ${style.fontSize} ${style.fontFamily}`;
  context.fillStyle = style.color;
  context.textBaseline = 'middle';
  const isRight = style.textAlign === 'right';
  const isCentred = style.textAlign === 'center';
  context.textAlign = isRight ? 'right' : isCentred ? 'center' : 'left';
  const inset = Number.parseFloat(style.paddingLeft) || 0;
  const x = isRight ? left + box.width - inset : isCentred ? left + box.width / 2 : left + inset;
  const lines = text.split('\n');
  for (const [i, line] of lines.entries())
    context.fillText(line, x, top + ((i + 0.5) * box.height) / lines.length, box.width);
}

export function picture(): HTMLCanvasElement {
  const [width, height] = [canvas.clientWidth, canvas.clientHeight];
  const scale = devicePixelRatio;
  const context = newPicture(Math.round(width * scale), Math.round(height * scale));
  context.scale(scale, scale);
  for (const layer of stage.querySelectorAll('canvas'))
    if (layer.clientWidth && layer.width && layer.height) context.drawImage(layer, 0, 0, width, height);
  const mask = patientMask(studyOf(view.series));
  for (const element of stage.querySelectorAll<HTMLElement>('.v3d-text, .v3d-pin'))
    writeText(context, element, mask(element.textContent));
  return context.canvas;
}
