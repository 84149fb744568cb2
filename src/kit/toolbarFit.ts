import { followPref, prefScale } from './preferences/preferences.ts';
import { provide } from './registry.ts';

declare module './registry.ts' {
  interface PageModules {
    KvtToolbarFit: typeof fitToolbar;
  }
}

/** Smaller buttons are hard to hit. */
const LEAST = 0.85;
/** Room around each button, and at the ends of the row. */
const AROUND_EACH = 6;
const AT_ENDS = 24;
const SETTLE_MS = 60;

/** The free space between groups and the gliding highlight take no room. */
const takesRoom = (child: HTMLElement) => !child.matches('.tb-space, .glide') && child.offsetWidth > 0;

let fit = () => {};
/** Gives the toolbar's buttons the size that the doctor chose, or what fits into the window. */
export const fitToolbar = (): void => fit();

export function startToolbarFit(toolbar: HTMLElement): void {
  fit = () => {
    const setZoom = (zoom: number) => toolbar.style.setProperty('--tb-zoom', zoom.toFixed(3));
    setZoom(1);
    const shown = ([...toolbar.children] as HTMLElement[]).filter(takesRoom);
    const need = shown.reduce((sum, child) => sum + child.getBoundingClientRect().width + AROUND_EACH, AT_ENDS);
    const size = prefScale('kvt_tb_scale');
    const least = Math.min(size, LEAST);
    setZoom(Math.max(least, Math.min(size, (toolbar.clientWidth - 4) / need)));
  };

  let timer: ReturnType<typeof setTimeout>;
  new ResizeObserver(() => {
    clearTimeout(timer);
    timer = setTimeout(fit, SETTLE_MS);
  }).observe(toolbar);
  provide('KvtToolbarFit', fitToolbar);
  followPref('kvt_tb_scale', fit);
}
