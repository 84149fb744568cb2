/*
 * Checks what the viewer remembers of a study and of a playing film. Most tests send source text
 * to the page through `run`, where it works with the viewer's own globals; the last one passes a
 * function. To restore a study they note the file paths, clear the study and load the same paths
 * again, so the paths must be read before the clearing. Results come back as plain values and are
 * compared here.
 */
import { expect, test } from 'vitest';
import { gradient } from '../studies/phantoms.ts';
import type { SeriesDescription } from '../studies/study.ts';
import { openViewer } from './openViewer.ts';
import { startViewer } from './viewerPage.ts';

test('a study comes back with its viewports, planes, slabs and brightness', async () => {
  // Twenty slices of 24 by 24 pixels at 1 mm leave enough planes in the coronal and oblique
  // directions for the steps of 5 and 4 below.
  const slices = { slices: 20, rows: 24, cols: 24, spacing: 1, thickness: 1, phantom: gradient('slice', 100, 5) };
  const run = await openViewer({
    series: [
      { description: 'A', ...slices },
      { description: 'B', ...slices },
      { description: 'C', ...slices },
    ],
  });
  // Makes one string of what each viewport shows, so that the states before and after compare as a
  // whole. The window width is rounded, so a tiny difference in it does not count.
  const state = `
    const state = () => JSON.stringify(viewports().map(({ series, orientation, obl, slab, index, view }) =>
      [series.desc, orientation, obl, slab, index, view.zoom, Math.round(view.ww), view.rot]));`;
  // Each viewport gets a change of its own: an oblique plane, a coronal one, and a slab with zoom,
  // width and rotation. The oblique axes are unit vectors with `n` = `u` × `v`, which turns the
  // plane by about 37° around z. `obl` is emptied after the clearing, so that the plane can come
  // back only from what was stored.
  const [before, after, told] = (await run(`${state}
    const [one, two, turned] = viewports();
    turned.obl = { u: [0.8, 0.6, 0], v: [0, 0, -1], n: [-0.6, 0.8, 0] };
    await turned.setOrientation('oblique');
    turned.step(4);
    await one.setOrientation('coronal');
    one.step(5);
    await two.setSlab('mip', Infinity);
    Object.assign(two.view, { zoom: 2, ww: 77, rot: 1 });
    two.preset = 'auto';
    setActive(two);
    const before = state();
    const paths = app.images.map(({ filePath }) => filePath);
    clearStudy('');
    turned.obl = null;
    await loadPaths(paths);
    // The notice goes after a while.
    const told = document.body.innerText;
    await settled();
    return [before, state(), told];
  `)) as string[];
  expect(after).toBe(before);
  expect(told).toContain('Продолжаем с того места, где остановились');
  // The second viewport is active again. Its width of 77 was set by hand, and its preset returns
  // as `custom`, not as the `auto` it had.
  expect(await run('return [viewports().indexOf(app.active), viewports()[1].preset]')).toEqual([1, 'custom']);
});

test('a colour picture in a viewport does not keep the study from being remembered', async () => {
  const colours: SeriesDescription['phantom'] = [gradient('col', 0, 9), gradient('row', 0, 9), 30];
  const run = await openViewer({ series: [{ rows: 8, cols: 8, phantom: colours }] });
  // The first value proves that the picture really is in colour; without it the test could pass on
  // a grey one.
  expect(await run(`saveSession(); return [!!viewports()[0].image.rgb, Object.keys(localStorage).join()]`)).toEqual([
    true,
    expect.stringContaining('kvt_work_'),
  ]);
});

test('a film keeps to its range, and goes back and forth when asked to', async () => {
  const run = await openViewer({ series: [{ slices: 10, rows: 8, cols: 8, phantom: 7 }] });
  // The wrapped `draw` notes the slice number, counted from 1, when it differs from the last one
  // noted. The film starts on slice 4, which stands in for an empty list, so redrawing it adds
  // nothing. More than nine may be noted between two looks at the list, hence the `slice`.
  const played = await run(`
    localStorage.setItem('osr_cine_bounce', '1');
    localStorage.setItem('osr_cine_fps', '30');
    const seen = [];
    const [one] = viewports();
    const draw = one.draw;
    one.draw = function () { if (Cine.vp && one.index + 1 !== (seen.at(-1) ?? 4)) seen.push(one.index + 1); draw.call(one); };
    setActive(one);
    one.index = 3;
    document.activeElement?.blur();
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: ' ', code: 'Space', bubbles: true }));
    Object.assign(Cine, { from: 3, to: 7 });
    while (seen.length < 9) await new Promise((resolve) => setTimeout(resolve, 20));
    cineStop();
    return [seen.slice(0, 9), !!document.querySelector('.cine-bar')];
  `);
  // The range 3 to 7 counts from 0 and means slices 4 to 8. The film climbs to 8, turns, goes down
  // to 4 and turns again, showing neither end twice.
  expect(played).toEqual([[5, 6, 7, 8, 7, 6, 5, 4, 5], false]);

  // The range of ten slices would hold the film on the last of eight.
  const range = await run(`
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: ' ', code: 'Space', bubbles: true }));
    const [one] = viewports();
    await one.setOrientation('coronal');
    await until(() => Cine.to === one.stack.count - 1);
    return [Cine.from, Cine.to < 9];
  `);
  // The eight coronal planes run from 0 to 7, so the end must lie below the 9 of the ten original
  // slices, and the start is no longer the 3 set for the first film.
  expect(range).toEqual([0, true]);
});

test('a restored study takes no links from the one before, and keeps the brightness of each viewport', async () => {
  const viewer = await startViewer({ series: [{ rows: 8 }, { rows: 8, description: 'second' }] });
  await viewer.showAllSeries();
  // The link is switched on after the clearing, as if left over from another study. If it survived
  // the loading, one viewport's brightness could spread to the other, and the widths 77 and 78
  // would not both come back.
  const restored = await viewer.run(async ({ app, clearStudy, loadPaths, setLink }) => {
    for (const [i, one] of app.viewports.entries()) Object.assign(one.view, { ww: 77 + i });
    const paths = app.images.map(({ filePath }) => filePath);
    clearStudy('');
    setLink('wl', true);
    await loadPaths(paths);
    return [app.link.wl, ...app.viewports.map(({ view }) => view.ww)];
  });
  expect(restored).toEqual([false, 77, 78]);
});
