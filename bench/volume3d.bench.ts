/*
 * Finds the longest task that blocks the page while a made-up chest CT is opened in 3D, loses its
 * bones, is saved as STL and gets the bones back. `chest` gives the value at each point of the
 * written series, and `WORK` presses the buttons in the page. The program is started once, but
 * each round loads the study again.
 */
import { join } from 'node:path';
import type { Spot } from '../test/studies/phantoms.ts';
import { writeStudy } from '../test/studies/study.ts';
import type { Measurement } from './measurement.ts';
import { startProgram, workFolder } from './runningProgram.ts';

const LIMIT_MS = 200;

/** A chest with a filled aorta, a spine and ribs. */
function chest({ x, y, z }: Spot): number {
  // Stretching y makes the body an ellipse: the limit of 160 is reached at x = 160 or at y = 160 /
  // 1.4, about 114.
  const fromMiddle = Math.hypot(x, y * 1.4);
  const fromSpine = Math.hypot(x, y - 60);
  // The first match wins, so the spine goes before the aorta and the body. Its core within 15 is
  // soft, and the shell from 15 to 18 is bone.
  if (fromSpine < 18) return fromSpine < 15 ? 180 : 1000;
  if (Math.hypot(x - 15, y - 25) < 13) return 380;
  // Ribs are rings 10 thick, repeated every 30 along z. Adding 300 keeps the sum positive for this
  // series, as `%` of a negative number is never above 0 and would pass the test: z = -115 gives
  // 185 % 30 = 5, a rib, and z = -95 gives 25, none.
  if (Math.abs(fromMiddle - 140) < 4 && (z + 300) % 30 < 10) return 1000;
  return fromMiddle < 160 ? 40 : -1000;
}

/** Gives the page's longest task, which mouse and keys would have waited for. The picture is kept small. */
const WORK = `(async () => {
  const status = () => document.getElementById('status').textContent;
  const press = async (action, answer) => {
    document.querySelector('#view3d [data-action=' + action + ']').click();
    for (const end = Date.now() + 120000; !status().includes(answer); await new Promise((go) => setTimeout(go, 20)))
      if (Date.now() > end) throw new Error(status());
  };
  document.getElementById('view3d').style.cssText = 'flex: none; height: 400px; width: 300px';
  const tasks = [];
  const observer = new PerformanceObserver((list) => tasks.push(...list.getEntries()));
  observer.observe({ type: 'longtask' });
  await View3d.open(app.active.series, 'vr');
  await press('bones', 'Кости убраны');
  await press('stl', 'STL сохранён');
  await press('bones', 'Кости возвращены');
  tasks.push(...observer.takeRecords());
  observer.disconnect();
  // Tasks of less than 50 ms are not reported.
  return Math.max(50, ...tasks.map(({ duration }) => duration));
})()`;

export default {
  name: 'The longest stall while 512 × 512 × 300 opens in 3D, loses its bones and is saved as STL / 200 ms',
  aim: 1,
  rounds: 1,
  async prepare() {
    const folder = await workFolder();
    const { files } = await writeStudy(join(folder.path, 'study'), {
      series: [{ modality: 'CT', slices: 300, rows: 512, cols: 512, spacing: 0.7, thickness: 1, phantom: chest }],
    });
    const program = await startProgram(join(folder.path, 'user'));
    return {
      async program() {
        // Anew each time, or the volume and its bone mask would be there already.
        await program.evaluateInViewer(`clearStudy(''); loadPaths(${JSON.stringify(files)})`, files);
        // The last argument is what the save dialog answers, so the export needs no user and lands
        // in the work folder.
        return Number(await program.evaluateInViewer(WORK, [], join(folder.path, 'surface.stl')));
      },
      plain: async () => LIMIT_MS,
      end: async () => {
        await program.end();
        await folder.remove();
      },
    };
  },
} satisfies Measurement;
