/** The doctor pulls the panel wider and the plot taller. */
import { clamp } from '../../base/numbers.ts';
import { loadPref, savePref } from '../../kit/preferences/preferences.ts';
import { drag, panel } from './panel.ts';

interface Grip {
  handle: HTMLElement;
  key: string;
  property: string;
  range: [least: number, most: number];
  size(): number;
  /** Grows with the size. */
  place(event: MouseEvent): number;
}

function startGrip({ handle, key, property, range, size, place }: Grip): void {
  // On the panel itself, so that it holds in the chart window too.
  const apply = (pixels: number) => panel.root.style.setProperty(property, `${pixels}px`);
  const stored = Number(loadPref(key, ''));
  if (stored === clamp(stored, ...range)) apply(stored);
  handle.addEventListener('mousedown', (press) => {
    const offset = size() - place(press);
    drag(press, (event) => {
      const pixels = Math.round(clamp(offset + place(event), ...range));
      apply(pixels);
      savePref(key, String(pixels));
    });
  });
}

export function startGrips(): void {
  startGrip({
    handle: panel.widthGrip,
    key: 'osr_chart_w',
    property: '--chart-width',
    range: [300, 1000],
    size: () => panel.root.offsetWidth,
    place: ({ clientX }) => -clientX,
  });
  startGrip({
    handle: panel.heightGrip,
    key: 'osr_chart_h',
    property: '--chart-height',
    range: [160, 800],
    size: () => panel.canvas.offsetHeight,
    place: ({ clientY }) => clientY,
  });
}
