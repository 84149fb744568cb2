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
/**
 * Gives the toolbar's buttons the size that the doctor chose, or what fits into the window. Where that is too little,
 * those that can be spared leave the row, in the order of their `data-spare`.
 */
export const fitToolbar = (): void => fit();

/** The commands whose buttons have left the row. A menu offers them. */
export const sparedCommands = (): string[] =>
  [...document.querySelectorAll<HTMLElement>('#toolbar .spared')].flatMap((spared) =>
    [spared, ...spared.querySelectorAll<HTMLElement>('[data-command]')].flatMap(({ dataset }) => dataset.command ?? []),
  );

export function startToolbarFit(toolbar: HTMLElement): void {
  fit = () => {
    const setZoom = (zoom: number) => toolbar.style.setProperty('--tb-zoom', zoom.toFixed(3));
    const need = () =>
      ([...toolbar.children] as HTMLElement[])
        .filter(takesRoom)
        .reduce((sum, child) => sum + child.getBoundingClientRect().width + AROUND_EACH, AT_ENDS);
    setZoom(1);
    const spare = [...toolbar.querySelectorAll<HTMLElement>('[data-spare]')];
    for (const one of spare) one.classList.remove('spared');
    const size = prefScale('kvt_tb_scale');
    const least = Math.min(size, LEAST);
    const room = toolbar.clientWidth - 4;
    for (const one of spare.sort((a, b) => Number(a.dataset.spare) - Number(b.dataset.spare))) {
      if (need() * least <= room) break;
      one.classList.add('spared');
    }
    setZoom(Math.max(least, Math.min(size, room / need())));
  };

  let timer: ReturnType<typeof setTimeout>;
  new ResizeObserver(() => {
    clearTimeout(timer);
    timer = setTimeout(fit, SETTLE_MS);
  }).observe(toolbar);
  provide('KvtToolbarFit', fitToolbar);
  followPref('kvt_tb_scale', fit);
}
