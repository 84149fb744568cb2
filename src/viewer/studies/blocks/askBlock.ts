/** What needs one volume asks for a block of a joined scroll, unless its blocks make one volume together. */
import './askBlock.css';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { bindDialogKeys } from '../../../kit/dialogs/dialogKeys.ts';
import { type Modal, openModal } from '../../../kit/dialogs/modal.ts';
import { button, el } from '../../../kit/dom.ts';
import { measuredSeries, needsOneBlock } from '../../../volumes/measuredSeries.ts';
import { volumeGeometry } from '../../../volumes/volumeGeometry.ts';
import { onOtherStudy } from '../../display/shown.ts';
import type { Viewport } from '../../display/viewport.ts';
import { seriesThumb } from '../column/thumbnails.ts';
import { listedName } from '../seriesNames.ts';
import { headerGroupLabel } from '../switcher/memberLabels.ts';
import { showPhase } from '../switcher/showPhase.ts';

const WHY = 'Здесь одним списком идут серии, снятые по отдельности. Объём строится и считается по одной из них.';

const blocksOf = ({ blocks = [] }: SeriesRecord) => blocks.filter(({ images }) => images.length > 1);

/** The viewport's series makes a volume, or one of its blocks does. */
export function formsVolume(viewport: Viewport | null): boolean {
  const series = viewport?.series;
  return !!series && [series, ...blocksOf(series)].some(volumeGeometry);
}

let question: Modal | undefined;
onOtherStudy(() => question?.close());

/** Blocks often share their name: they are numbered as in the viewport's header, and each has its picture. */
function choiceOf(block: SeriesRecord, { blocks = [] }: SeriesRecord, choose: () => void): HTMLButtonElement {
  const choice = button('', choose, { className: 'button no-i18n' });
  const number = headerGroupLabel(block, { kind: 'block', members: blocks });
  choice.append(seriesThumb(block), el('span', {}, el('b', {}, number), el('br'), listedName(block)));
  return choice;
}

/** Null when the doctor chose none, or has another study before him. */
function askBlock(series: SeriesRecord, shown: SeriesRecord): Promise<SeriesRecord | null> {
  return new Promise((resolve) => {
    let chosen: SeriesRecord | null = null;
    const blocks = blocksOf(series);
    const choices = blocks.map((block) =>
      choiceOf(block, series, () => {
        chosen = block;
        modal.close();
      }),
    );
    const modal = openModal({
      title: 'По какой серии?',
      className: 'ask-block',
      content: [el('div', {}, el('p', {}, WHY), ...choices)],
      onClose: () => resolve(chosen),
    });
    question = modal;
    bindDialogKeys(modal.element, modal.close);
    choices[Math.max(0, blocks.indexOf(shown))]!.focus();
  });
}

/** The series that is reformatted or measured as a whole. Null: none is shown, or the doctor chose none. */
export async function oneSeries(viewport: Viewport | null): Promise<SeriesRecord | null> {
  const series = viewport?.series;
  if (!series || !needsOneBlock(series)) return series ?? null;
  const shown = viewport.image ? measuredSeries(series, viewport.image) : series;
  return askBlock(series, shown);
}

/** Puts that series into the viewport, for planes and slabs of its own. False when the doctor chose none. */
export async function showOneSeries(viewport: Viewport): Promise<boolean> {
  const before = viewport.series;
  const series = await oneSeries(viewport);
  if (!series || viewport.series !== before) return false;
  if (series !== before) showPhase(viewport, series, true);
  return true;
}
