/** The block for the arterial input: its curve, its arteries, and the pixels that make one of them. */
import type { SeriesRecord } from '../../../base/records/series.ts';
import { el } from '../../../kit/dom.ts';
import {
  arteriesOf,
  canUndo,
  dropArteries,
  findArteries,
  removeArtery,
  setPicking,
  toggleCell,
  undoArteries,
} from '../arteryChoice.ts';
import { highlight } from '../arteryMarks.ts';
import { button, buttonRow, checkBox, choice, dot, folding, note } from '../controls.ts';
import { type ArterialInput, type ArteryRecord, arteryColour, GRID_SIDE } from '../core/arteries.ts';
import { times } from '../core/sliceTable.ts';
import { groupOf } from '../group.ts';
import { setDirty, state } from '../state.ts';
import { settingsOf } from '../storedSettings.ts';
import { drawGrid, drawInput } from './pictures.ts';

/**
 * Builds the artery section for one series and keeps it in step with the settings. Clicks on
 * arteries and grid cells go to the functions of `arteryChoice.ts`, while the leak and SVD
 * controls write to the group's settings and raise the dirty flag. `draw` renews everything from
 * settings and shared state; `drawPictures` and `showLit` touch only the canvases or the row
 * highlight. The caller has to run `draw` once after building, since some buttons start without a
 * label.
 */
const SVD_THRESHOLDS = [5, 10, 20].map((percent): [number, string] => [percent, `${percent} %`]);

/**
 * The hint on picking shows only while there is no artery. After that the pressed state of the
 * button alone tells that picking is on.
 */
function noteText(aif: ArterialInput | null, t: readonly number[]): string {
  if (!aif)
    return state.picking
      ? 'Щёлкните по артерии на исходной серии: рядом с точкой будет выбран один пиксель с самой ранней и высокой кривой.'
      : 'Без артерии карты относительные. С артерией — CBF, CBV, MTT и Tmax в единицах.';
  const [count, peak] = [aif.arteries.length, Math.round(t[aif.peakAt]!)];
  return aif.auto
    ? `Артерий: ${count} (найдены автоматически), AIF — их средняя кривая, пик на ${peak} с. На снимке — точки с номерами.`
    : `Артерий: ${count}, AIF — их средняя кривая, пик на ${peak} с. На снимке — точки с номерами.`;
}

export function arteryBlock(source: SeriesRecord) {
  const settings = settingsOf(groupOf(source));
  // Read once for the life of the block. It turns `peakAt`, which is a phase index, into seconds.
  const t = times(groupOf(source));
  /** Whose grid shows; the last artery's while this names none. */
  let chosen = Number.POSITIVE_INFINITY;
  // With three arteries, Infinity gives 2, the last one. If 2 was chosen and only two arteries
  // remain, the result is 1. With none it is -1, which finds no artery, so callers must allow for
  // undefined.
  const gridIndex = () => Math.min(chosen, arteriesOf(source).length - 1);
  // Nothing is recalculated here; the maps stay as they are until the doctor asks for new ones.
  const change = (changed: { leak: boolean } | { svd: number }) => {
    Object.assign(settings, changed);
    setDirty(true);
  };

  const input = el('canvas', { className: 'perf-picture' });
  const text = note();
  const list = el('div', { className: 'perf-arteries' });
  const find = button('', () => findArteries(source), 'Поиск по всему мозгу: самые ранние, высокие и узкие кривые');
  const point = button('', () => setPicking(true), 'Щелчок по артерии на снимке');
  const none = button('Без артерии', () => dropArteries(source));
  const undo = button(
    'Отменить',
    () => undoArteries(source),
    'Вернуть артерии, какими они были до последнего изменения',
  );
  const leak = checkBox((on) => change({ leak: on }), 'Поправка на утечку контраста (rCBV)');
  const svd = choice('Порог SVD', SVD_THRESHOLDS, (percent) => change({ svd: percent }));
  const gridText = note();
  const grid = el('canvas', { className: 'perf-picture perf-grid' });
  const gridPart = el('div', { className: 'perf-stack' }, gridText, grid);
  const more = folding(gridPart, svd.root);

  grid.addEventListener('click', ({ offsetX, offsetY }) => {
    // The width serves both directions because the cells are square. With five cells on 200
    // pixels, x 130 gives column 3 and y 50 gives row 1, so cell 8. An offset of exactly 200 would
    // give 5 and is held at 4.
    const cell = (at: number) => Math.min(GRID_SIDE - 1, Math.floor((at / grid.clientWidth) * GRID_SIDE));
    const artery = arteriesOf(source)[gridIndex()];
    if (artery) toggleCell(source, artery, cell(offsetY) * GRID_SIDE + cell(offsetX));
  });

  function row({ k, peakAt }: ArteryRecord, index: number): HTMLElement {
    const choose = () => {
      chosen = index;
      // Opened before drawing: a canvas in a closed section has no width, and its picture would be
      // skipped.
      more.open = true;
      draw();
      grid.scrollIntoView({ block: 'nearest' });
    };
    const name = button(`A${index + 1} · срез ${k + 1} · пик ${Math.round(t[peakAt]!)} с`, choose);
    name.prepend(dot(arteryColour(index)));
    const remove = button('✕', () => removeArtery(source, index), 'Убрать эту артерию');
    for (const one of [name, remove]) one.classList.add('plain');
    // Not on entering: a row that comes to lie under a resting pointer must not move the slices.
    const onmousemove = () => highlight(source, index);
    return el('div', { className: index === gridIndex() ? 'chosen' : '', onmousemove }, name, remove);
  }

  function showLit(): void {
    // Position is enough to find the row, since `draw` makes one row for each artery in the same
    // order.
    for (const [i, one] of [...list.children].entries()) one.classList.toggle('lit', i === state.lit?.index);
  }

  /** Leaves the list alone, whose rows may be under the mouse. */
  function drawPictures(): void {
    const { aif } = settings;
    const artery = aif?.arteries[gridIndex()];
    // The canvases keep their last picture here. It is not seen without an artery, because `draw`
    // hides them.
    if (!aif || !artery) return;
    drawInput(input, aif.curve);
    drawGrid(grid, artery.grid, arteryColour(gridIndex()));
    gridText.textContent = `A${gridIndex() + 1}: кривые 5 × 5 пикселей вокруг точки. Отметьте лучшие: ровная исходная линия, высокий узкий пик. Артерия — среднее отмеченных (выбрано ${artery.grid.sel.length}).`;
  }

  function draw(): void {
    const { aif } = settings;
    // Visibility is settled before the pictures are drawn further down, as a canvas that is still
    // hidden would be passed over.
    input.hidden = gridPart.hidden = list.hidden = none.disabled = !aif;
    undo.disabled = !canUndo(source);
    find.textContent = aif ? 'Найти заново' : 'Найти артерию';
    point.textContent = aif ? 'Указать ещё' : 'Указать';
    point.ariaPressed = String(state.picking);
    text.textContent = noteText(aif, t);
    // Set from the settings at each draw, so that the controls also follow changes made outside
    // this block.
    leak.input.checked = settings.leak;
    svd.show(settings.svd);
    list.replaceChildren(...arteriesOf(source).map(row));
    showLit();
    drawPictures();
  }

  const parts = [el('b', {}, 'Артерия (AIF)'), input, text, list, buttonRow(find, point, none, undo), leak.root, more];
  return { root: el('section', { className: 'perf-stack perf-aif' }, ...parts), draw, drawPictures, showLit };
}
