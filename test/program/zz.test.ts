/*
 * Prints how long the viewer page takes to start, to open the report and to take in three dictated
 * phrases, three times over.
 */
import { test } from 'vitest';
import { startViewer } from './viewerPage.ts';
for (let i = 0; i < 3; i++)
test('t' + i, async () => {
  const c0 = process.cpuUsage(); let t = performance.now();
  // Wall time starts anew at each lap, while processor time adds up from `c0`; `cpuUsage` counts
  // microseconds, hence the division.
  const lap = (n: string) => { const c = process.cpuUsage(c0); console.log(n, Math.round(performance.now() - t), 'cpu', Math.round((c.user) / 1000), Math.round(c.system / 1000)); t = performance.now(); };
  const viewer = await startViewer({ series: [{ slices: 1, rows: 16, cols: 16 }] });
  lap('start');
  await viewer.run(({ Report }) => Report.toggle(true));
  await viewer.until(() => document.querySelector('.rep-section') !== null);
  lap('report');
  await viewer.run(({ Report }) => { for (const p of ['в печени киста 12 мм', 'в почке камень 5 мм', 'заключение киста печени']) Report.heard(p); });
  await viewer.until(() => /камень/i.test(document.querySelector('#report')?.textContent ?? ''));
  lap('heard');
}, 20000);
