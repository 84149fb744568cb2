/** The pictures of a phase, pixel for pixel: the magnitude with the velocity in colour, and the velocity in grey. */
import { clamp } from '../../../../base/numbers.ts';
import { el } from '../../../../kit/dom.ts';
import type { Brightness } from '../../shared/pictureTools.ts';
import type { FlowPlane } from '../state/planes.ts';

export type ViewKind = 'mag' | 'vel';

/** From −VENC to +VENC. */
export const STOPS = [
  [43, 108, 184],
  [143, 184, 224],
  [242, 242, 242],
  [226, 160, 143],
  [181, 48, 42],
] as const;

export interface Look {
  brightness: Brightness;
  colour: boolean;
}

const tops = new WeakMap<object, number>();

/** The brightest signal of all phases but for a few outliers. */
function topOf(images: readonly ArrayLike<number>[]): number {
  if (!tops.has(images)) {
    const sample: number[] = [];
    for (const image of images) for (let at = 0; at < image.length; at += 7) sample.push(Math.abs(image[at]! || 0));
    tops.set(images, Float32Array.from(sample).sort()[Math.floor(sample.length * 0.995)] || 1);
  }
  return tops.get(images)!;
}

export const showsColour = ({ vels, magPixels, scale }: FlowPlane, { colour }: Look): boolean =>
  colour && !!vels && !!magPixels && !!scale?.venc;

/** Red and white are forward for the plane's first vessel. */
const directionOf = ({ vessels }: FlowPlane) => vessels.find(({ res }) => res)?.res?.sign ?? 1;

function paintVelocity(rgba: Uint8ClampedArray, plane: FlowPlane, t: number): void {
  const images = plane.vels ?? plane.velPixels;
  const factor = (127.5 * directionOf(plane)) / ((plane.vels && plane.scale?.venc) || topOf(images));
  for (let at = 0; at < images[t]!.length; at++) rgba.fill(127.5 + images[t]![at]! * factor, at * 4, at * 4 + 3);
}

function paintMagnitude(rgba: Uint8ClampedArray, plane: FlowPlane, t: number, look: Look): void {
  const { c, w } = look.brightness;
  const [signal, top] = [plane.mags[t]!, topOf(plane.mags)];
  const speeds = showsColour(plane, look) ? plane.vels![t] : undefined;
  const perVenc = directionOf(plane) / (plane.scale?.venc ?? 1);
  for (let at = 0; at < signal.length; at++) {
    const level = signal[at]! / top;
    const grey = clamp((level - c) / w + 0.5, 0, 1) * 255;
    const f = speeds ? speeds[at]! * perVenc : 0;
    // Still tissue stays grey, and so does air, whose phase is noise.
    const share = clamp((Math.abs(f) - 0.04) * 6, 0, 0.85) * clamp((level - 0.08) * 8, 0, 1);
    const along = clamp((f + 1) / 2, 0, 0.9999) * 4;
    const [from, to] = [STOPS[Math.floor(along)]!, STOPS[Math.floor(along) + 1]!];
    for (let i = 0; i < 3; i++)
      rgba[at * 4 + i] = grey + share * (from[i]! + (to[i]! - from[i]!) * (along % 1) - grey) || 0;
  }
}

/** Gives the picture of a view. It is painted anew only when something that it shows has changed. */
export function phaseImage(kind: ViewKind): (plane: FlowPlane, t: number, look: Look) => HTMLCanvasElement {
  const canvas = el('canvas');
  let painted: unknown[] = [];
  return (plane, t, look) => {
    const wanted = [plane, plane.vels, t, directionOf(plane), look.brightness, look.colour];
    if (wanted.every((part, i) => part === painted[i])) return canvas;
    painted = wanted;
    const picture = new ImageData(plane.w, plane.h);
    picture.data.fill(255);
    (kind === 'mag' ? paintMagnitude : paintVelocity)(picture.data, plane, t, look);
    Object.assign(canvas, { width: plane.w, height: plane.h });
    canvas.getContext('2d')!.putImageData(picture, 0, 0);
    return canvas;
  };
}
