import { T } from '../../../../i18n/language.ts';
import { annFont } from '../../../../kit/look/textSize.ts';
import { app } from '../../app.ts';
import type { Viewport } from '../../viewport.ts';
import { cornerHeight } from '../corners/cornerTexts.ts';
import type { Layer } from '../layers.ts';

/** Lengths in millimetres, the longest that fits is shown. */
const LENGTHS = [200, 150, 100, 50, 30, 20, 10, 5];
const SHORTEST = 24;
const X = 9;

let textColour = '';

/** As the text below it, so that both read as one. */
function aidColour({ ov }: Viewport): string {
  textColour ||= getComputedStyle(ov.bl).color;
  return textColour || '#e8e8a0';
}

/** How long a bar may be between the corner texts, symmetrically about the middle. */
function room(viewport: Viewport): number {
  const [, h] = viewport.size;
  const top = cornerHeight(viewport, 'tl') + 14;
  const bottom = h - cornerHeight(viewport, 'bl') - 16;
  return Math.min(2 * Math.min(h / 2 - top, bottom - h / 2), 0.4 * h);
}

/** The centimetre ruler at the left edge. */
export const drawScaleBar: Layer = (viewport, context, image, transform) => {
  const scaled = (on: boolean) => viewport.el.classList.toggle('scaled', on);
  if (app.aids.scale !== '1' || !image.colSpacing || app.annotations === 'none') {
    scaled(false);
    return;
  }
  const perMm = transform.scale / image.colSpacing;
  const most = room(viewport);
  const mm = LENGTHS.find((length) => length * perMm <= most) ?? 0;
  if (mm * perMm < SHORTEST) {
    scaled(false);
    return;
  }
  scaled(true);
  const bottom = viewport.size[1] / 2 + (mm * perMm) / 2;
  const top = bottom - mm * perMm;
  context.save();
  context.strokeStyle = context.fillStyle = aidColour(viewport);
  context.lineWidth = 1.5;
  context.shadowColor = '#000';
  context.shadowBlur = 2;
  context.beginPath();
  context.moveTo(X, bottom);
  context.lineTo(X, top);
  const step = mm >= 20 ? 10 : 1;
  for (let at = 0; at <= mm; at += step) {
    const y = bottom - at * perMm;
    const end = at === 0 || at === mm;
    context.moveTo(X, y);
    context.lineTo(X + (end ? 8 : step === 10 || at % 5 === 0 ? 5 : 3), y);
  }
  context.font = annFont(11);
  context.textBaseline = 'middle';
  const label = T(mm >= 10 ? `${mm / 10} см` : '5 мм');
  // Twice, since one soft shadow isn't enough on a bright radiograph.
  for (let i = 0; i < 2; i++) {
    context.stroke();
    context.fillText(label, 20, top);
  }
  context.restore();
};
