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
  /** The largest size that fits, found by halving: each try lays the whole page out. False when even `least` doesn't. */
  function shrink(least: number, isTooWide: () => boolean): boolean {
    const setSteps = (steps: number) => toolbar.style.setProperty('--bt-fit', (1 - steps * STEP).toFixed(2));
    const fitsAt = (steps: number) => {
      setSteps(steps);
      return !isTooWide();
    };
    if (fitsAt(0)) return true;
    let [tooFew, enough] = [0, Math.ceil((1 - least) / STEP - 1e-9)];
    if (!fitsAt(enough)) return false;
    while (enough - tooFew > 1) {
      const middle = (tooFew + enough) >> 1;
      if (fitsAt(middle)) enough = middle;
      else tooFew = middle;
    }
    setSteps(enough);
    return true;
  }

  let fontsLoaded = 0;
  let fittedTo = '';
  /** Several observers tell of one change, and its own wrapping changes the height alone. */
  function fit(): void {
    const scale = prefScale('kvt_tb_scale');
    const state = [toolbar.clientWidth, scale, fontsLoaded, toolbar.textContent].join();
    if (state === fittedTo) return;
    fittedTo = state;
    toolbar.classList.remove('bt-wrap');
    if (shrink(LEAST_BESIDE, filtersOverflow)) return;
    toolbar.classList.add('bt-wrap');
    shrink(LEAST_ALONE, toolsWrap);
  }

  // The modalities of the database come and go with it.
  const sizes = new ResizeObserver(fit);
  for (const element of [toolbar, filters.querySelector('#db-mods')!]) sizes.observe(element);
  // A label changes its width when it is translated, and again when the letters of its language have loaded.
  const fitSoon = () => requestAnimationFrame(fit);
  new MutationObserver(fitSoon).observe(toolbar, { characterData: true, subtree: true });
  document.fonts.addEventListener('loadingdone', () => {
    fontsLoaded++;
    fitSoon();
  });
  followPref('kvt_tb_scale', () => {
    document.documentElement.style.setProperty('--ui-tb-scale', String(prefScale('kvt_tb_scale')));
    fitSoon();
  });
}
