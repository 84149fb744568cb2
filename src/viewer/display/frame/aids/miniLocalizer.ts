/** A small picture of a crossing series that shows where the slice lies. */

import { hasPatientPlane, normalOf, type PlacedImage } from '../../../../base/geometry/imagePlane.ts';
import { dot } from '../../../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../../../base/records/images.ts';
import { paintImage } from '../../../../dicom/painting/paintImage.ts';
import { T } from '../../../../i18n/language.ts';
import { el } from '../../../../kit/dom.ts';
import { annScale } from '../../../../kit/look/textSize.ts';
import { changePref } from '../../../../kit/preferences/preferences.ts';
import { showStatus } from '../../../../kit/status/status.ts';
import { app } from '../../app.ts';
import { perViewport } from '../../perViewport.ts';
import { ensurePixels, isLoaded } from '../../pixels/pixelCache.ts';
import { regAt, sameSpace } from '../../spaces.ts';
import type { Viewport } from '../../viewport.ts';
import type { Layer } from '../layers.ts';
import { cutLine, withinImage } from '../planeCut.ts';

/**
 * Bounds for the longer side of the picture. It takes a fifth of the viewport's shorter side, so
 * below 350 it would fall under 70 and isn't drawn.
 */
const LARGEST = 130;
const SMALLEST = 70;
/** Series whose planes stand less steeply on the slice show nothing. */
const STEEP_ENOUGH = 0.45;
/** A short series is a scout, which other series beat when they cross as well. */
const SHORT_SERIES = 8;
/**
 * Added to a score where less is better: a scout at right angles gets 0.15, so it loses to a long
 * series at 0.1 and beats one at 0.2.
 */
const SHORT_PENALTY = 0.15;

/**
 * What a viewport remembers between frames: the choice of source, the state of its canvas and its
 * button.
 */
interface Kept {
  /** The source was chosen for this image. */
  image?: ImageRecord;
  /**
   * Null records that no series crosses steeply enough, so that the search isn't repeated for the
   * same image.
   */
  source?: PlacedImage | null;
  /**
   * The source that the canvas holds now. It differs from the chosen one until that one's pixels
   * are read and painted.
   */
  painted?: ImageRecord;
  /** The source whose pixels are being read for this viewport. */
  awaited?: ImageRecord;
  canvas: HTMLCanvasElement;
  close?: HTMLButtonElement;
}

const keptOf = perViewport((): Kept => ({ canvas: document.createElement('canvas') }));

/**
 * Chooses the middle image of the series in the same study that stands most steeply on the slice.
 * The image must have a patient plane, as its normal is taken without a check.
 */
function locSource(viewport: Viewport, image: PlacedImage): PlacedImage | null {
  const kept = keptOf(viewport);
  // Runs with each frame, so the answer is kept until another image is shown.
  if (kept.image === image) return kept.source ?? null;
  const study = app.studies.find(({ series }) => series.includes(viewport.series!));
  const normal = normalOf(image)!;
  let best: PlacedImage | null = null;
  let least = STEEP_ENOUGH;
  for (const series of study?.series ?? []) {
    const { images } = series;
    const middle = images[Math.floor(images.length / 2)];
    if (series === viewport.series || !middle?.filePath || !middle.supported || !hasPatientPlane(middle)) continue;
    if (!sameSpace(middle, image)) continue;
    // The product of the normals is 0 for planes at right angles and grows as they near parallel;
    // its sign only tells which way a normal points.
    const score = Math.abs(dot(normalOf(middle)!, normal)) + (images.length < SHORT_SERIES ? SHORT_PENALTY : 0);
    // Since the least score starts at the threshold, this one test both rejects flat planes and
    // finds the best. On a tie the earlier series stays.
    if (score < least) [best, least] = [middle, score];
  }
  Object.assign(kept, { image, source: best });
  return best;
}

/** Each viewport waits for itself, since several may show the same source. */
function readSource(viewport: Viewport, source: ImageRecord): void {
  const kept = keptOf(viewport);
  // Frames that are drawn during the read come here again and must not start another one.
  if (!source.supported || kept.awaited === source) return;
  kept.awaited = source;
  void ensurePixels(source).then(() => {
    kept.awaited = undefined;
    // By now the viewport may have moved on to an image with another source, and then this one is
    // no reason to draw.
    if (kept.source === source) viewport.draw();
  });
}

export const drawMiniLocalizer: Layer = (viewport, ...frame) => {
  // Cleared first, so that whichever way the drawing below gives up, no rectangle of an earlier
  // frame remains.
  viewport.locRect = null;
  draw(viewport, ...frame);
  // Hidden only now: under the mouse it would lose the click if it went away and came back with each frame.
  const { close } = keptOf(viewport);
  if (close && !viewport.locRect) close.hidden = true;
};

const draw: Layer = (viewport, context, image) => {
  const kept = keptOf(viewport);
  if (app.aids.loc !== '1' || image.perf || app.annotations === 'none' || !hasPatientPlane(image)) return;
  const [w, h] = viewport.size;
  const box = Math.min(LARGEST, 0.2 * Math.min(w, h));
  if (box < SMALLEST) return;
  const source = locSource(viewport, image);
  if (!source) return;
  // Once painted it needs its pixels no more.
  if (kept.painted !== source && !isLoaded(source)) {
    // This frame goes without the picture; the redraw after the read comes back here with the
    // pixels loaded.
    readSource(viewport, source);
    return;
  }
  // Height of a pixel against its width. With 256 columns, 128 rows and an aspect of 2, the rows
  // count as 256, so a box of 130 gives a picture of 130 by 130.
  const aspect = source.rowSpacing / source.colSpacing;
  const s = box / Math.max(source.cols, source.rows * aspect);
  const [bw, bh] = [source.cols * s, source.rows * aspect * s];
  const x0 = Math.round(w - bw - 18);
  const y0 = Math.round(viewport.ov.tr.offsetHeight + 12);
  // The picture must end above the middle of the right edge, with a gap that grows with the text
  // size; otherwise it is left out.
  if (y0 + bh > h / 2 - 14 * annScale()) return;

  if (kept.painted !== source) {
    // A width of 0 is replaced as well as a missing one, whereas 0 is a valid centre and is kept.
    const levels = { ww: source.windowWidth || 600, wc: source.windowCenter ?? 300, invert: false };
    paintImage(kept.canvas, source, levels, 'gray');
    kept.painted = source;
  }
  // Set only after the last early return, because the caller hides the button whenever this is
  // null.
  viewport.locRect = [x0, y0, bw, bh];
  context.save();
  context.fillStyle = '#000';
  context.fillRect(x0 - 1, y0 - 1, bw + 2, bh + 2);
  context.imageSmoothingEnabled = true;
  context.drawImage(kept.canvas, x0, y0, bw, bh);
  context.strokeStyle = 'rgba(255, 255, 255, 0.35)';
  context.lineWidth = 1;
  context.strokeRect(x0 - 0.5, y0 - 0.5, bw + 1, bh + 1);
  drawSlice(context, source, image, x0, y0, s, s * aspect);
  context.restore();
  placeClose(viewport, kept, x0 + bw - 20, y0 + 2);
};

/**
 * Marks where the slice's plane cuts the source. The corner x0, y0 and the scales sx, sy, one for
 * columns and one for rows, turn source pixels into canvas units.
 */
function drawSlice(
  context: CanvasRenderingContext2D,
  source: PlacedImage,
  image: PlacedImage,
  x0: number,
  y0: number,
  sx: number,
  sy: number,
): void {
  // Both positions go through regAt before the planes are cut. The copy keeps the source's own
  // record unchanged.
  const here = { ...source, position: regAt(source, source.position) };
  const line = cutLine(here, normalOf(image)!, regAt(image, image.position), 0);
  const ends = line && withinImage(line, source.cols, source.rows);
  if (!ends) return;
  context.strokeStyle = 'rgb(80, 170, 255)';
  context.lineWidth = 1.5;
  context.beginPath();
  context.moveTo(x0 + sx * ends[0][0], y0 + sy * ends[0][1]);
  context.lineTo(x0 + sx * ends[1][0], y0 + sy * ends[1][1]);
  context.stroke();
}

function placeClose(viewport: Viewport, kept: Kept, left: number, top: number): void {
  kept.close ??= closeButton(viewport);
  const { canvas } = viewport;
  kept.close.hidden = false;
  // The rectangle is measured from the canvas, but the button is a child of the viewport's
  // element, so the canvas's offset is added.
  kept.close.style.left = `${canvas.offsetLeft + left}px`;
  kept.close.style.top = `${canvas.offsetTop + top}px`;
}

/** The mouse shows it while it is over the little picture. */
function closeButton(viewport: Viewport): HTMLButtonElement {
  const title = T('Скрыть мини-локалайзер. Вернуть — Настройки → Просмотр');
  const button = el('button', { type: 'button', className: 'loc-close', textContent: '✕', title });
  button.addEventListener('mousedown', (event) => {
    event.preventDefault();
    event.stopPropagation();
    changePref('osr_aid_loc', '0');
    showStatus('Мини-локалайзер скрыт. Вернуть — Настройки → Просмотр');
  });
  button.addEventListener('mouseleave', () => button.classList.remove('show'));
  viewport.el.append(button);
  viewport.locX = button;
  return button;
}
