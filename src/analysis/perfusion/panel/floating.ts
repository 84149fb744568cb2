/** In a window without the program's steps the panel floats over the images. */
import { clamp } from '../../../base/numbers.ts';
import { panel as charts } from '../../../viewer/charts/panel.ts';
import { followMouse } from './drag.ts';

/** Keeps it beside the charts until the doctor moves it by its header. Gives what ends that. */
export function float(root: HTMLElement, header: HTMLElement): () => void {
  root.classList.add('perf-floating');
  document.body.append(root);
  const besideCharts = new ResizeObserver(() => {
    const width = charts.root.ownerDocument === document ? charts.root.offsetWidth : 0;
    root.style.right = `${width ? width + 24 : 16}px`;
  });
  besideCharts.observe(charts.root);
  header.addEventListener('mousedown', (press) => {
    if (press.button || (press.target as Element).closest('button')) return;
    const { left, top, width } = root.getBoundingClientRect();
    followMouse(press, ({ clientX, clientY }) => {
      besideCharts.disconnect();
      Object.assign(root.style, {
        right: 'auto',
        left: `${clamp(left + clientX - press.clientX, 0, innerWidth - width)}px`,
        top: `${clamp(top + clientY - press.clientY, 0, innerHeight - 40)}px`,
      });
    });
  });
  return () => besideCharts.disconnect();
}
