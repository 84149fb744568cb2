/** One breath of the bar; see progress.css. */
const BREATH_MS = 3600;

/**
 * The markup of the thin glowing bar under a list row, filled to `percent`, or breathing without one. To update
 * a live row, change the inner width and the class `breathing` of the bar that is there.
 */
export function line(percent?: number | null): string {
  const known = typeof percent === 'number';
  // Every bar breathes with the others, those of a list that was just rebuilt included.
  const phase = -Math.round(performance.now() % BREATH_MS);
  return `<span class="row-line${known ? '' : ' breathing'}" style="--phase:${phase}ms"><i style="width:${known ? percent : 100}%"></i></span>`;
}
