/** What tells on the picture which study is seen where: the curtain's line, and a chip for each side. */
import { recorded, T } from '../../i18n/language.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import type { FusionRole } from './roles.ts';

type Context = CanvasRenderingContext2D;

const LIGHT = 'rgba(236, 238, 241, 0.8)';
const PLATE = 'rgba(16, 18, 21, 0.78)';
const CHIP_HEIGHT = 20;
/** Of a chip's width, what the dot and the margins take. */
const AROUND_TEXT = 26;
const SHORTEST_TEXT = 4;

export function drawCurtain(context: Context, x: number, height: number): void {
  context.fillStyle = LIGHT;
  context.fillRect(x, 0, 1, height);
  // A dark line beside the light one shows on white too.
  context.fillStyle = 'rgba(0, 0, 0, 0.45)';
  context.fillRect(x + 1, 0, 1, height);
  const middle = Math.round(height / 2);
  context.beginPath();
  context.roundRect(x - 4.5, middle - 13, 10, 26, 5);
  context.fillStyle = PLATE;
  context.fill();
  context.strokeStyle = LIGHT;
  context.lineWidth = 1;
  context.stroke();
  context.fillStyle = LIGHT;
  for (const side of [-1.5, 1.5]) context.fillRect(x + side, middle - 5, 1, 10);
}

/** Below the texts of both upper corners. */
export function chipTop({ ov, canvas }: Viewport): number {
  const bottoms = [ov.tl, ov.tr].map((corner) => corner.offsetTop + corner.offsetHeight - canvas.offsetTop);
  return Math.max(18, Math.max(...bottoms) + 10);
}

interface ChipPlace {
  x: number;
  top: number;
  /** The part of the chip that lies at `x`. */
  align: 'left' | 'centre' | 'right';
}

export function drawChip(context: Context, role: FusionRole, { x, top, align }: ChipPlace, canvasWidth: number): void {
  context.font = `500 11px ${getComputedStyle(document.body).fontFamily}`;
  const widthOf = (text: string) => context.measureText(recorded(text)).width;
  const tag = T(role.tag);
  const tagWidth = widthOf(role.text ? `${tag}  ` : tag);
  const room = Math.max(60, { centre: canvasWidth - 16, right: x - 8, left: canvasWidth - x - 8 }[align]);
  let { text } = role;
  while (text.length > SHORTEST_TEXT && tagWidth + widthOf(text) + AROUND_TEXT > room) text = `${text.slice(0, -2)}…`;
  const width = Math.min(room, tagWidth + widthOf(text) + AROUND_TEXT);
  const left = Math.round(x - { left: 0, centre: width / 2, right: width }[align]);
  const middle = top + CHIP_HEIGHT / 2;

  context.save();
  context.beginPath();
  context.roundRect(left, top, width, CHIP_HEIGHT, 4);
  context.fillStyle = PLATE;
  context.fill();
  context.clip();
  context.beginPath();
  context.arc(left + 10, middle, 3.5, 0, 2 * Math.PI);
  context.fillStyle = role.colour;
  context.fill();
  context.textAlign = 'left';
  context.textBaseline = 'middle';
  context.fillStyle = '#eceef1';
  context.fillText(recorded(tag), left + 19, middle);
  context.fillStyle = '#aeb3ba';
  context.fillText(recorded(text), left + 19 + tagWidth, middle);
  context.restore();
}
