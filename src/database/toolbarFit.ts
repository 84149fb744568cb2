/** The tools give way to the filters: first they shrink a little, then the filters go to a row of their own. */
import { followPref, prefScale } from '../kit/preferences/preferences.ts';

const STEP = 0.02;
const EDGE = 8;
/** How small the tools may become beside the filters, and alone in their row. */
const LEAST_BESIDE = 0.85;
const LEAST_ALONE = 0.7;
/** Tops of one row differ by less. */
const SAME_ROW = 4;

export function startToolbarFit(toolbar: HTMLElement, filters: HTMLElement): void {
  const visible = (elements: Iterable<Element>) =>
    ([...elements] as HTMLElement[]).filter((element) => element.offsetWidth > 0 && !element.matches('.glide'));

  function filtersOverflow(): boolean {
    const limit = toolbar.getBoundingClientRect().right - EDGE;
    return visible(filters.children).some((child) => child.getBoundingClientRect().right > limit + 1);
  }
  function toolsWrap(): boolean {
    const tools = visible(toolbar.children).filter((child) => child !== filters);
    const [first, last] = [tools[0], tools.at(-1)];
    return !!first && !!last && last.getBoundingClientRect().top - first.getBoundingClientRect().top > SAME_ROW;
  }
  function shrink(least: number, isTooWide: () => boolean): void {
    for (let factor = 1; ; factor -= STEP) {
      toolbar.style.setProperty('--bt-fit', factor.toFixed(2));
      if (factor <= least || !isTooWide()) return;
    }
  }

  let width = 0;
  function fit(): void {
    toolbar.classList.remove('bt-wrap');
    shrink(LEAST_BESIDE, filtersOverflow);
    if (!filtersOverflow()) return;
    toolbar.classList.add('bt-wrap');
    shrink(LEAST_ALONE, toolsWrap);
  }
  // Its own wrapping changes the height alone.
  new ResizeObserver(() => {
    if (toolbar.clientWidth === width) return;
    width = toolbar.clientWidth;
    fit();
  }).observe(toolbar);
  // A label changes its width when it is translated, and again when the letters of its language have loaded.
  const fitSoon = () => requestAnimationFrame(fit);
  new MutationObserver(fitSoon).observe(toolbar, { characterData: true, subtree: true });
  document.fonts.addEventListener('loadingdone', fitSoon);
  // The modalities of the database come and go with it.
  new ResizeObserver(fit).observe(filters.querySelector('#db-mods')!);
  followPref('kvt_tb_scale', () => {
    document.documentElement.style.setProperty('--ui-tb-scale', String(prefScale('kvt_tb_scale')));
    fit();
  });
}
