/** One breath of the bar; see progress.css. */
const BREATH_MS = 3600;

/**
 * The markup of the thin glowing bar under a list row, filled to `percent`, or breathing without one. `fillLine`
 * updates a live row.
 */
export function line(percent?: number | null): string {
  const known = typeof percent === 'number';
  // Every bar breathes with the others, those of a list that was just rebuilt included.
  const phase = -Math.round(performance.now() % BREATH_MS);
  return `<span class="row-line${known ? '' : ' breathing'}" style="--phase:${phase}ms"><i style="width:${known ? percent : 100}%"></i></span>`;
}

/** Moves a bar that is there. When the total has just become known it jumps, instead of shrinking from full. */
export function fillLine(bar: Element, percent: number | null): void {
  const level = bar.firstElementChild as HTMLElement;
  const jumps = bar.classList.contains('breathing') && percent !== null;
  if (jumps) level.style.transition = 'none';
  bar.classList.toggle('breathing', percent === null);
  level.style.width = `${percent ?? 100}%`;
  if (!jumps) return;
  level.getBoundingClientRect();
  level.style.transition = '';
}
