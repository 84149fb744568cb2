/**
 * Panels on the right share the window with the images. Where they are too many, those that were opened earlier fold,
 * and one that still finds no room lies over its neighbours.
 */
import { byId } from '../../kit/dom.ts';
import { Charts } from '../charts/charts.ts';
import { notes } from '../notes/notes.ts';
import { foldRightPanel } from './rightPanel/rightPanel.ts';

const FOLDING: Record<string, () => void> = {
  chart: () => Charts.fold(true),
  notes: () => notes?.toggle(false),
  rpanel: foldRightPanel,
};
/** With less, two images side by side lose their texts. A panel that was opened earlier gives way to them. */
const COMFORTABLE = 500;
/** A folded panel leaves a strip of this width at most. */
const STRIP = 30;

/** From the one that was opened first. */
let open: HTMLElement[] = [];

const isDocked = (panel: HTMLElement) =>
  panel.offsetWidth > STRIP && !panel.classList.contains('floating') && !panel.classList.contains('detached');

export function startRoomForImages(): void {
  const main = byId('grid').parentElement!;
  const panels = () => [...main.querySelectorAll<HTMLElement>(':scope > .side-panel.right')];

  function makeRoom(): void {
    const docked = panels().filter(isDocked);
    open = [...open.filter((panel) => docked.includes(panel)), ...docked.filter((panel) => !open.includes(panel))];
    for (const panel of panels()) panel.classList.remove('over');
    const images = main.querySelector<HTMLElement>(':scope > :is(#grid, #view3d):not([hidden])');
    // Squeezed to nothing they still have a box, unlike behind a program that fills the window.
    const isNarrow = (least: number) => !!images?.getClientRects().length && images.offsetWidth < least - 4;
    const newest = open.at(-1);
    // Folded under the doctor's hands, a panel would leave what is typed into it to the viewer, as commands.
    const isInUse = (panel: HTMLElement) => panel === newest || panel.contains(document.activeElement);
    for (const panel of open) if (!isInUse(panel) && isNarrow(COMFORTABLE)) FOLDING[panel.id]?.();
    const least = images ? Number.parseFloat(getComputedStyle(images).flexBasis) : 0;
    if (newest && FOLDING[newest.id] && isNarrow(least)) newest.classList.add('over');
  }

  const sizes = new ResizeObserver(makeRoom);
  sizes.observe(main);
  const observeAll = () => panels().forEach((panel) => void sizes.observe(panel));
  observeAll();
  new MutationObserver(observeAll).observe(main, { childList: true });
}
