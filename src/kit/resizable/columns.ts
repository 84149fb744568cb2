/*
 * Makes the columns of a table adjustable by pulling, and fits a column to its contents on a
 * double click. The widths live in the closure of `addColumnLines` and stay undefined until
 * something was stored or changed, so an untouched table keeps its own layout. The first change
 * fixes the widths of all columns at once. Each change passes through `setWidth` to `apply`, and
 * is stored when the pull ends or the fit is done.
 */
import { createLine } from './line.ts';
import { isWidth, storedWidths, storeWidths, within } from './widths.ts';

const LEAST_MEASURED = 24;
const LEAST_PULLED = 32;
const LEAST_FITTED = 40;
const MOST_FITTED = 900;
/** More rows would hold up the window. */
const ROWS_MEASURED = 800;
const AIR = 8;
const TITLE = 'Потяните, чтобы изменить ширину. Двойной щелчок подгонит столбец под текст';

/** From the left end of a cell's texts and pictures to their right end, also where the cell cuts them off. */
function contentWidth(cell: HTMLElement): number {
  const range = document.createRange();
  // Skipping, unlike rejecting, still visits the children, so text deep inside other elements is
  // found.
  const walker = document.createTreeWalker(cell, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT, (node) =>
    node.nodeType === Node.TEXT_NODE || (node as Element).matches('img, svg, canvas')
      ? NodeFilter.FILTER_ACCEPT
      : NodeFilter.FILTER_SKIP,
  );
  // With nothing found the difference is minus infinity, which the final `Math.max` turns into 0.
  let [left, right] = [Infinity, -Infinity];
  while (walker.nextNode()) {
    range.selectNode(walker.currentNode);
    const place = range.getBoundingClientRect();
    // A place without width would otherwise stretch the span to wherever it lies.
    if (!place.width) continue;
    left = Math.min(left, place.left);
    right = Math.max(right, place.right);
  }
  return Math.max(0, right - left);
}

function fittedWidth(table: HTMLTableElement, column: number): number {
  table.classList.add('measured');
  const rows = [...(table.tHead?.rows ?? []), ...[...table.tBodies].flatMap((body) => [...body.rows])];
  // Header rows come first, so the limit cannot cut them off before body rows. Content of 100.2
  // with paddings of 6 and 6 gives 113, and 121 with the air.
  const widths = rows.slice(0, ROWS_MEASURED).map((row) => {
    const cell = row.cells[column];
    if (!cell) return 0;
    const { paddingLeft, paddingRight } = getComputedStyle(cell);
    return Math.ceil(contentWidth(cell) + Number.parseFloat(paddingLeft) + Number.parseFloat(paddingRight)) + AIR;
  });
  table.classList.remove('measured');
  return within(LEAST_FITTED, Math.max(...widths), MOST_FITTED);
}

/** A narrow window may leave a column out; then it is the width that its style gives it. */
const naturalWidth = (header: HTMLElement): number =>
  header.getBoundingClientRect().width || Number.parseFloat(getComputedStyle(header).width) || 0;

/** Gives every column but the last a line to pull. Until a width is changed the table keeps its natural layout. */
export function addColumnLines(table: HTMLTableElement, name: string): void {
  const headers = [...(table.tHead?.rows[0]?.cells ?? [])];
  const container = table.parentElement!;
  const stored = storedWidths(name);
  let widths: number[] | undefined =
    Array.isArray(stored) && stored.length === headers.length && stored.every(isWidth) ? stored : undefined;

  function apply(): void {
    if (!widths) return;
    const sum = widths.reduce((total, width) => total + width, 0);
    // Widths adding up to 900 in a container of 1000 leave 100 for the last column. The spare is
    // never written into `widths`, so it is worked out afresh when the container changes.
    const spare = Math.max(0, container.clientWidth - sum);
    const last = headers.length - 1;
    table.classList.add('set-columns');
    headers.forEach((header, i) => {
      header.style.width = `${widths![i]! + (i === last ? spare : 0)}px`;
    });
    table.style.width = `${sum + spare}px`;
  }

  const current = () => widths ?? headers.map((header) => Math.max(LEAST_MEASURED, Math.ceil(naturalWidth(header))));
  const setWidth = (column: number, width: number) => {
    // `with` returns a copy, in which the other columns keep the widths they have now.
    widths = current().with(column, width);
    apply();
  };
  const store = () => widths && storeWidths(name, widths);

  headers.slice(0, -1).forEach((header, column) => {
    const line = createLine('column-line', TITLE, {
      begin() {
        // Taken once per pull, because the distance counts from the press and not from the
        // previous movement.
        const before = current()[column]!;
        return (distance) => setWidth(column, Math.max(LEAST_PULLED, before + distance));
      },
      end: store,
      reset() {
        setWidth(column, fittedWidth(table, column));
        store();
      },
    });
    header.append(line);
  });
  new ResizeObserver(apply).observe(container);
  apply();
}
