/** The inert viewport that shows the other echo of the source's slice, with the source's regions. */
import type { ImageRecord } from '../../../base/records/images.ts';
import { setBorrowedRegions } from '../../../export/pictures/snapshot.ts';
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { app } from '../../../viewer/display/app.ts';
import { viewerEvents } from '../../../viewer/display/events.ts';
import { type Layer, setLayer } from '../../../viewer/display/frame/layers.ts';
import type { Viewport } from '../../../viewer/display/viewport.ts';
import { drawMeasures, regionsAreInTable } from '../../../viewer/measurements/drawMeasures.ts';
import { measureNum } from '../../../viewer/measurements/lists/viewportLists.ts';
import { showRows } from '../../../viewer/measurements/rows.ts';
import { drawMark } from '../../../viewer/measurements/shapes/drawing/drawMark.ts';
import { labelText } from '../../../viewer/measurements/shapes/labelText.ts';
import { fix } from '../core/numberText.ts';
import { teOf } from '../series/imageChecks.ts';
import { comparison } from '../series/pairs.ts';
import { regions } from '../series/regions.ts';

/**
 * With a null phase the label gives the echo time instead, to three decimals. Callers pass null
 * when the phase is unknown or does not matter.
 */
export function echoLabel(image: ImageRecord | null, inPhase: boolean | null): string {
  if (inPhase === null) return T(`TE ${fix(teOf(image ?? undefined), 3)} мс`);
  return T(inPhase ? 'В фазе (IP)' : 'В противофазе (OP)');
}

/** In the viewport's header; an empty text takes it away. */
export function setEchoLabel({ head, parts }: Viewport, text: string): void {
  head.querySelector('.liver-echo')?.remove();
  if (text) parts.tags.before(el('span', { className: 'liver-echo' }, text));
}

/**
 * `inert` keeps clicks and keyboard focus out of the viewport, so it can only follow the source.
 * Passing false gives it back as an ordinary viewport.
 */
export function setPartner(viewport: Viewport, isPartner: boolean): void {
  viewport.el.inert = isPartner;
  viewport.el.classList.toggle('liver-partner', isPartner);
}

/**
 * Runs before each frame but acts only on those of the liver source. The partner's own frames fail
 * that test, so drawing it from here does not start the sync again.
 */
function syncLiverPair(source: Viewport): void {
  const { liver } = app;
  const partner = liver?.partner;
  if (!partner || source !== liver.source || !app.viewports.includes(partner)) return;
  const { series, orientation, slab, fusion } = source;
  // An echo can be matched only to a plain stored slice. A reformatted, slab or fused view counts
  // as no image, which empties the partner.
  const image = orientation === 'native' && slab.mode === 'none' && !fusion ? source.image : null;
  // The search for the other echo runs only when the source's image changes. Zooming or windowing
  // the same slice reuses `liver.comparison`.
  if (image !== liver.lastImage) {
    liver.lastImage = image;
    const found = series && comparison(series, image);
    liver.comparison = found;
    setEchoLabel(source, found ? echoLabel(image, found.sourceInPhase) : '');
    // The partner has the opposite phase of the source. When the phase is null both labels fall
    // back to their echo times.
    setEchoLabel(
      partner,
      found ? echoLabel(found.image, found.sourceInPhase === null ? null : !found.sourceInPhase) : '',
    );
    if (!found) partner.clear();
  }
  const match = liver.comparison;
  if (!match) return;
  // The index is set on every sync, while `setSeries` is called only when the partner must change
  // to another series.
  partner.index = match.series.images.indexOf(match.image);
  if (partner.series !== match.series) partner.setSeries(match.series, partner.index);
  // It takes no input, and a drop of the signal is seen only through the same window.
  partner.copyWindowLevel(source);
  // Copies the fields into the partner's own view object, so the two viewports never share one.
  Object.assign(partner.view, source.view);
  partner.draw();
}

/**
 * Gives the source's regions, without those of hidden findings, only while the partner really
 * shows the matched image. On any other image they would mark the wrong anatomy.
 */
function borrowedRegions() {
  const { source, partner, comparison: match } = app.liver!;
  if (!source || !match || partner?.image !== match.image) return [];
  return regions(source).filter(({ findingHidden }) => !findingHidden);
}

const drawBorrowed: Layer = (viewport, context, image, transform) => {
  const bottom = app.mlabels === 'bottom';
  const rows = borrowedRegions().map((mark, i) => {
    // The number is that of the source's own list, so a region is called the same in both
    // viewports. If `measureNum` gives 0, the position counts instead: the first region becomes 1.
    const number = measureNum(app.liver!.source!, mark) || i + 1;
    // The shape comes from the source, but the label text below is worked out on the partner's
    // image, so its values are those of the other echo.
    drawMark(context, transform, image, mark, false, { badge: bottom ? number : 0 });
    return { number, mark, text: labelText(image, mark), selected: false };
  });
  showRows(viewport, bottom && !regionsAreInTable(viewport) ? rows : []);
};

/**
 * Connects the sync, the drawing and the snapshots. The measurement layer is replaced for all
 * viewports, so it must hand every one but the partner on to `drawMeasures`.
 */
export function startPartner(): void {
  viewerEvents.on('beforeFrame', syncLiverPair);
  setLayer('measurements', (viewport, ...rest) =>
    (viewport === app.liver?.partner ? drawBorrowed : drawMeasures)(viewport, ...rest),
  );
  // Undefined means that the viewport borrows nothing; an empty list means a partner with no
  // regions to show.
  setBorrowedRegions((place) => (place === app.liver?.partner ? borrowedRegions() : undefined));
}
