/** The picker of a grid of any size. */

import './gridPicker.css';
import { byId, el } from '../../../kit/dom.ts';
import { closeMenus } from '../../../kit/menu/oneMenu.ts';
import { app } from '../../display/app.ts';
import { setLayout } from '../../display/grid/grid.ts';
import { gridSize } from '../../display/grid/gridSpec.ts';
import { leaveModes } from '../../display/modes.ts';

/**
 * The side of the square of cells, and the limit for sizes that are reached by key. `placeOf`
 * needs the same number to turn an index into a place.
 */
const MOST = 8;
const EDGE = 8;

/**
 * Filled once, row after row. The index of a cell is all that `placeOf` has to find its row and
 * column.
 */
const cells: HTMLButtonElement[] = [];
/**
 * The size that is previewed now. Mouse, focus and keys all change it through `previewCustomGrid`,
 * and `apply` reads it.
 */
let rows = 1;
let columns = 1;
let anchor: HTMLElement | null = null;

const picker = () => byId('custom-grid');

/**
 * The picker must be visible before the rest: a hidden cell takes no focus, and a hidden box
 * measures 0 by 0, which would spoil the placing.
 */
export function openCustomGrid(button: HTMLElement = byId('btn-layout')): void {
  closeMenus();
  anchor = button;
  picker().hidden = false;
  const [shownRows, shownColumns] = gridSize(app.layout);
  previewCustomGrid(shownRows, shownColumns, true);
  positionCustomGrid();
}

/**
 * Does nothing while the picker is hidden, so the window's listeners may call it at any time. It
 * hides the picker before it gives the focus back: the `focusin` that follows then finds nothing
 * to close.
 */
function closeCustomGrid(restoreFocus = true): void {
  if (picker().hidden) return;
  picker().hidden = true;
  if (restoreFocus && anchor?.isConnected) anchor.focus({ preventScroll: true });
  anchor = null;
}

/**
 * Marks the cells from the top left corner to the chosen one, six of them for 2 × 3. Only the
 * chosen cell can be reached by Tab. Focusing it calls this function again through the cell's
 * `focus` listener, but without `focus`, so that it ends there.
 */
function previewCustomGrid(newRows: number, newColumns: number, focus = false): void {
  [rows, columns] = [newRows, newColumns];
  byId('custom-grid-size').textContent = `${rows} × ${columns}`;
  for (const [i, cell] of cells.entries()) {
    const [row, column] = placeOf(i);
    const chosen = row === rows && column === columns;
    cell.classList.toggle('in-preview', row <= rows && column <= columns);
    cell.ariaSelected = String(chosen);
    cell.tabIndex = chosen ? 0 : -1;
    if (chosen && focus) cell.focus({ preventScroll: true });
  }
}

/**
 * Counts from 1: index 10 gives row 2 and column 3.
 */
const placeOf = (i: number): [row: number, column: number] => [Math.floor(i / MOST) + 1, (i % MOST) + 1];

function positionCustomGrid(): void {
  const box = picker();
  if (box.hidden) return;
  const { left, bottom } = anchor?.getBoundingClientRect() ?? { left: 12, bottom: 60 };
  // A button at 900 in a window 1000 wide puts a box of 300 at 692. `Math.max` stands outside, so
  // in a window that is too narrow the left edge stays in sight and the right one is cut.
  box.style.left = `${Math.max(EDGE, Math.min(left, innerWidth - box.offsetWidth - EDGE))}px`;
  box.style.top = `${Math.max(EDGE, Math.min(bottom + 4, innerHeight - box.offsetHeight - EDGE))}px`;
}

/**
 * Closing leaves `rows` and `columns` as they are, so the size is still at hand for `setLayout`.
 */
function apply(): void {
  closeCustomGrid();
  leaveModes('planes');
  setLayout(`${rows}x${columns}`, { uniqueOnly: true });
}

/**
 * Keeps a step within 1 to 8: ArrowUp in the first row stays there instead of going to row 0.
 */
const held = (value: number) => Math.min(MOST, Math.max(1, value));
const preview = (newRows: number, newColumns: number) => previewCustomGrid(held(newRows), held(newColumns), true);

const KEYS: Record<string, (event: KeyboardEvent) => void> = {
  ArrowUp: () => preview(rows - 1, columns),
  ArrowDown: () => preview(rows + 1, columns),
  ArrowLeft: () => preview(rows, columns - 1),
  ArrowRight: () => preview(rows, columns + 1),
  Home: ({ ctrlKey }) => preview(ctrlKey ? 1 : rows, 1),
  End: ({ ctrlKey }) => preview(ctrlKey ? MOST : rows, MOST),
  Enter: apply,
  ' ': apply,
  Escape: () => closeCustomGrid(),
};

/** Tab goes on from the button that opened the picker. */
function takeKey(event: KeyboardEvent): void {
  // No key pressed in the picker goes further up, whether it has a meaning here or not.
  event.stopPropagation();
  if (event.key === 'Tab') closeCustomGrid();
  if (!KEYS[event.key]) return;
  // Otherwise Enter would also click the focused cell and apply the grid a second time. Keys that
  // are not in `KEYS` have left by now and keep what the browser does with them.
  event.preventDefault();
  KEYS[event.key]!(event);
}

/**
 * The focus is not given back here, since it would be taken from whatever was just clicked or
 * focused.
 */
function leave({ target }: Event): void {
  if (!picker().contains(target as Node)) closeCustomGrid(false);
}

function buildCells(): void {
  const area = picker().querySelector('.grid-picker-cells')!;
  area.role = 'grid';
  for (let row = 1; row <= MOST; row++) {
    const line = el('div', { role: 'row' });
    for (let column = 1; column <= MOST; column++) {
      const cell = el('button', { type: 'button', role: 'gridcell', tabIndex: -1, ariaLabel: `${row} × ${column}` });
      cell.ariaRowIndex = String(row);
      cell.ariaColIndex = String(column);
      // Not on entering: the picker may open under a mouse that rests.
      cell.addEventListener('pointermove', () => {
        // The pointer moves many times within one cell, and only a change of cell needs a new
        // preview.
        if (row !== rows || column !== columns) previewCustomGrid(row, column, true);
      });
      cell.addEventListener('focus', () => previewCustomGrid(row, column));
      cell.addEventListener('click', apply);
      cells.push(cell);
      line.append(cell);
    }
    area.append(line);
  }
}

/**
 * Must run once, before the picker is first opened: the preview goes through `cells`, and a second
 * run would append another set to them.
 */
export function startGridPicker(): void {
  buildCells();
  picker().addEventListener('keydown', takeKey);
  // Both listen in the capturing phase, so they hear of it even when an element below stops the
  // event.
  addEventListener('mousedown', leave, true);
  addEventListener('focusin', leave, true);
  addEventListener('resize', positionCustomGrid);
}
