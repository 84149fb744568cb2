/** The texts in the corners of an image and the letters at its sides. */

import { orientationLabel } from '../../../../base/geometry/planes.ts';
import { screenDir } from '../../../../base/geometry/viewTransform.ts';
import type { ImageRecord } from '../../../../base/records/images.ts';
import type { ReformattedImage } from '../../../../base/records/volumes.ts';
import { xrayDisplay } from '../../../../dicom/header/xrayDisplay.ts';
import { frameText } from '../../../../dicom/recognising/shownFrame.ts';
import { T } from '../../../../i18n/language.ts';
import { el } from '../../../../kit/dom.ts';
import { annScale } from '../../../../kit/look/textSize.ts';
import { pref } from '../../../../kit/preferences/preferences.ts';
import { use } from '../../../../kit/registry.ts';
import { fmtDate } from '../../../../kit/wording/dates.ts';
import { decimals, fmtVal } from '../../../../kit/wording/numbers.ts';
import { app } from '../../app.ts';
import { numberedSeriesTitle, ptName } from '../../names.ts';
import { SLAB_NAMES } from '../../viewport/slabTexts.ts';
import { CORNERS, SIDES, type TextPlace } from '../../viewport/viewportElements.ts';
import type { Viewport } from '../../viewport.ts';
import { fullCorners } from './fullCorners.ts';
import type { CornerLines, Lines } from './imageLines.ts';
import { positionLine, thicknessLine } from './imageLines.ts';
import { radiographLines } from './radiographLines.ts';

/** Below this width the texts are set smaller, and may be fewer. */
const NARROW = 520;
/** Below this one, width and centre of the brightness don't fit beside each other. */
const CRAMPED = 270;

/** What was last written, so that a moving mouse rewrites only what it changes. */
const written = new WeakMap<HTMLElement, string>();

/** The rows of measured values stand above the lower corners, however high these are. */
export function followCornerHeights({ el: element, ov }: Viewport): void {
  const watch = new ResizeObserver(() => {
    element.style.setProperty('--br-h', `${ov.br.offsetHeight}px`);
    element.style.setProperty('--bl-h', `${ov.bl.offsetHeight}px`);
  });
  watch.observe(ov.br);
  watch.observe(ov.bl);
}

/** The same for all viewports. */
const heights = new Map<string, number>();

/**
 * How high a corner's texts stand. To measure them lays the page out, which takes longer than to draw the slice, so it is
 * done only when something changes that the height depends on: no text is ever wrapped.
 */
export function cornerHeight({ el: { className }, ov }: Viewport, corner: 'tl' | 'bl'): number {
  const box = ov[corner];
  if (!box.childElementCount) return 0;
  const rows = [corner, box.childElementCount, box.firstElementChild?.className, annScale(), className].join();
  const known = heights.get(rows);
  if (known) return known;
  const height = box.offsetHeight;
  // A viewport that isn't shown has no height yet.
  if (height) heights.set(rows, height);
  return height;
}

export function fillCornerTexts(viewport: Viewport, image: ImageRecord | null): void {
  const narrow = viewport.size[0] < NARROW;
  viewport.el.classList.toggle('narrow', narrow);
  const level = image ? app.annotations : 'none';
  const letters = level === 'none' ? [] : sideLetters(viewport, image!);
  SIDES.forEach((side, i) => {
    writeLines(viewport, side, [letters[i]]);
  });
  const short = narrow && pref('osr_ann_small') === 'short';
  const lines = level === 'none' || level === 'graphic' ? {} : cornerLines(viewport, image!, short);
  const named = !short && level !== 'anon' && image?.patientName ? ptName(image.patientName) : '';
  for (const corner of CORNERS) {
    let texts = lines[corner] ?? [];
    if (corner === 'br' && viewport.size[0] < CRAMPED) texts = texts.flatMap((line) => (line ? partsOf(line) : []));
    // The upper corners hold recorded names, which are never translated; their own words are translated where written.
    const translated = corner === 'bl' || corner === 'br' ? texts.map(translatedParts) : texts;
    writeLines(viewport, corner, translated, corner === 'tl' ? named : '');
  }
}

/** The parts of a line stand two blanks apart. */
const partsOf = (line: string): string[] => line.split('  ');
const translatedParts = (line: Lines[number]) => (line ? partsOf(line).map(T).join('  ') : '');

/** The patient's sides at the top, the bottom, the left and the right of the viewport. */
function sideLetters(viewport: Viewport, image: ImageRecord): string[] {
  const transform = viewport.transform(image);
  const towards = (dx: number, dy: number) => orientationLabel(screenDir(image, transform, dx, dy));
  return [towards(0, -1), towards(0, 1), towards(-1, 0), towards(1, 0)];
}

function writeLines({ ov }: Viewport, place: TextPlace, lines: Lines, name = ''): void {
  const box = ov[place];
  const shown = lines.filter((line): line is string => !!line);
  const withEye = name !== '' && shown[0] === name;
  const key = [withEye && app.hideName, ...shown].join('\n');
  if (written.get(box) === key) return;
  written.set(box, key);
  // A new element makes the browser look through the rules of the whole page, a changed text doesn't.
  if (!withEye && box.childElementCount === shown.length && !box.querySelector('.name-line')) {
    shown.forEach((line, i) => {
      (box.children[i]!.firstChild as Text).data = line;
    });
    return;
  }
  const rows = shown.map((line) => el('div', { textContent: line }));
  if (withEye) {
    rows[0]!.classList.add('name-line');
    rows[0]!.replaceChildren(el('span', { textContent: name }), use('eyeBtn')?.() ?? '');
  }
  box.replaceChildren(...rows);
}

function windowLabel({ view, preset }: Viewport, image: ImageRecord): string {
  const option = xrayDisplay(image, preset);
  if (option && 'lut' in option) return T('Таблица VOI DICOM');
  return `WL: ${fmtVal(view.wc)}  WW: ${fmtVal(view.ww)}`;
}

/** Which slice is shown, and of how many. */
function sliceLines(viewport: Viewport, image: Partial<ReformattedImage>): Lines {
  const { slab } = image;
  return [
    use('Notes')?.isKey(viewport) && '★ Ключевое',
    `Изобр. ${viewport.index + 1} / ${viewport.stack?.count ?? 1}`,
    frameText(viewport.image),
    slab && `${SLAB_NAMES[slab.mode]} ${decimals(image.sliceThickness, 1)} мм (${slab.slices} ср.)`,
  ];
}

function cornerLines(viewport: Viewport, image: ImageRecord, short: boolean): CornerLines {
  const level = app.annotations;
  const slice = sliceLines(viewport, image);
  const brightness = windowLabel(viewport, image);
  const radiograph = radiographLines(image);
  if (level === 'basic') return { tr: radiograph, bl: [...slice, thicknessLine(image)], br: [brightness] };
  const br = [
    brightness,
    `Масштаб: ${Math.round(viewport.view.zoom * 100)}%`,
    `${image.cols}×${image.rows}`,
    viewport.hover,
  ];
  if (level !== 'standard') return { ...fullCorners(viewport, image, slice, radiograph, short, level === 'anon'), br };
  return {
    tl: short ? [] : [ptName(image.patientName), image.patientId && `ID: ${image.patientId}`, fmtDate(image.studyDate)],
    tr: [...radiograph, viewport.series && numberedSeriesTitle(viewport.series)],
    bl: [...slice, positionLine(image), thicknessLine(image)],
    br,
  };
}
