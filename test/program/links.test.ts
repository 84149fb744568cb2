/*
 * Checks what linked viewports share when one of them changes: slices, zoom, brightness, scale and
 * pan, and the place at which another series opens. openViewer loads the given studies and answers
 * with run, which executes code in the page and returns its result. Viewports keep their state
 * between the runs of a test, so the expected numbers build on one another and the order of the
 * steps matters.
 */
import { expect, test } from 'vitest';
import type { SeriesDescription } from '../studies/study.ts';
import { openViewer } from './openViewer.ts';

/**
 * Tilts a plane about the x axis: the first direction stays and the second turns towards z. For 10
 * degrees it is about (0, 0.98, 0.17).
 */
const turned = (degrees: number) => {
  const angle = (degrees * Math.PI) / 180;
  return [
    [1, 0, 0],
    [0, Math.cos(angle), Math.sin(angle)],
  ] as SeriesDescription['plane'];
};

/** Both stacks begin at the same level and reach 60 mm. */
const fine = { description: 'fine', slices: 21, thickness: 3, rows: 32, cols: 32, spacing: 0.5 };
/**
 * Index 6 here and index 10 of the fine stack are both the middle, at level 0.
 */
const coarse = { description: 'coarse', slices: 13, thickness: 5, rows: 32, cols: 32, spacing: 1 };
const at = 'viewports().map(({ index }) => index)';

test('linked slices follow by place within a study and by distance between studies', async () => {
  const run = await openViewer(
    {
      patient: { name: 'A', id: '1' },
      series: [
        fine,
        coarse,
        { ...coarse, description: 'near', plane: turned(10) },
        { ...coarse, description: 'far', plane: turned(15) },
      ],
    },
    { patient: { name: 'B', id: '2' }, series: [{ ...coarse, centre: [0, 0, 400] }] },
  );
  // The second study lies 400 mm away, so the difference at the moment of linking is what is kept.
  // Five fine slices, stepped next, are 15 mm or three coarse ones: 6 becomes 9, and 2 becomes 5.
  // The plane tilted by 10 degrees goes along, while the one tilted by 15 stays at 6.
  expect(await run(`viewports()[4].index = 2; setLink('slices', true); return ${at}`)).toEqual([10, 6, 6, 6, 2]);
  // 15 mm further.
  expect(await run(`viewports()[0].step(5); return ${at}`)).toEqual([15, 9, 9, 6, 5]);
  // A viewport that led keeps its distance to the other study, too.
  expect(await run(`viewports()[1].step(-3); return ${at}`)).toEqual([10, 6, 6, 6, 2]);
  // With Option held one viewport moves by itself, and the others keep the new distance.
  expect(await run(`app.altDown = true; viewports()[4].step(4); app.altDown = false; return ${at}`)).toEqual([
    10, 6, 6, 6, 6,
  ]);
  // Five fine slices back are three coarse ones: 6 becomes 3 in the same study, and in the other
  // one too, counted from its new place 6.
  expect(await run(`viewports()[0].step(-5); return ${at}`)).toEqual([5, 3, 3, 6, 3]);
  // Another series in a viewport starts from the place in sight.
  expect(await run(`const [a, b] = viewports(); a.openDropped(b.series); a.step(1); a.step(1); return ${at}`)).toEqual([
    5, 5, 5, 6, 5,
  ]);
});

test('a match by eye joins the spaces of two studies', async () => {
  const run = await openViewer(
    { patient: { name: 'A', id: '1' }, series: [coarse] },
    { patient: { name: 'B', id: '2' }, series: [{ ...coarse, centre: [0, 0, 400] }] },
  );
  const press = (id: string) =>
    run(`
      const button = document.querySelector('#btn-sync');
      if (!app.sync) button.click();
      button.querySelector('.sync-more').click();
      document.querySelector('#menu [data-id=${id}]').click();
      await settled();
      return [...app.reg.values()].map((shift) => shift.map(Math.round));
    `);
  // Slice 7 of the second study is at 370 + 35 = 405 and slice 6 of the first at 0, hence the
  // shift of -405.
  const shifts = [
    [0, 0, 0],
    [0, 0, -405],
  ];
  await run(`viewports()[1].index = 7; viewports()[1].draw()`);
  expect(await press('reg')).toEqual(shifts);
  // Matching again at the same place must give the same shift and not add a second one to it.
  expect(await press('reg')).toEqual(shifts);
  expect(await run(`viewports()[0].step(2); return ${at}`)).toEqual([8, 9]);
  expect(await press('unreg')).toEqual([]);
});

test('zoom stays in its plane, brightness and scale go everywhere', async () => {
  const run = await openViewer({ series: [fine, coarse, { ...coarse, description: 'cor', plane: 'coronal' }] });
  const zoom = (factor: number) =>
    run(`
      const [one] = viewports();
      one.view.zoom = ${factor};
      one.view.panX = 7;
      one.draw();
      return viewports().map(({ view }) => [view.zoom, view.panX]);
    `);
  expect(await zoom(2)).toEqual([
    [2, 7],
    [1, 0],
    [1, 0],
  ]);
  await run(`setLink('zoom', true)`);
  // The first two viewports share a plane and now go together; the coronal one keeps its own zoom
  // and pan.
  expect(await zoom(3)).toEqual([
    [3, 7],
    [3, 7],
    [1, 0],
  ]);
  // One viewport alone, also after Option was let go and another viewport pressed.
  await run(`app.altDown = true`);
  await zoom(5);
  await run(
    `app.altDown = false; viewports()[0].draw(); setActive(viewports()[1]); await settled(); setActive(viewports()[0])`,
  );
  // The zoom link is still on, so the drawing and the change of the active viewport could have
  // spread the 5. The second one must keep its 3.
  expect(await run(`return viewports().map(({ view }) => view.zoom)`)).toEqual([5, 3, 1]);

  // Screen pixels per millimetre of the patient, rounded so that tiny differences do not count. A
  // set of size 1 means one scale everywhere, though the image pixels are 0.5 and 1 mm wide.
  const millimetre = `viewports().map((one) => (one.transform(one.image).scale / one.image.colSpacing).toFixed(3))`;
  expect(await run(`setLink('zoom', false); setLink('mm', true); return new Set(${millimetre}).size`)).toBe(1);
  await zoom(2);
  expect(await run(`return new Set(${millimetre}).size`)).toBe(1);

  await run(`setLink('wl', true); Object.assign(viewports()[0].view, { ww: 321, wc: 123 }); viewports()[0].draw()`);
  expect(await run(`return viewports().map(({ view }) => view.ww)`)).toEqual([321, 321, 321]);
});

test('a pan moves and draws the viewports of other planes as well', async () => {
  const run = await openViewer({ series: [fine, { ...coarse, plane: 'coronal' }] });
  const seen = await run(`
    setLink('zoom', true);
    app.tools.left = 'pan';
    const [one, other] = viewports();
    const { left, top } = one.canvas.getBoundingClientRect();
    const event = (type, by) =>
      one.canvas.dispatchEvent(new MouseEvent(type, { buttons: 1, bubbles: true, clientX: left + 50 + by, clientY: top + 50 }));
    event('mousedown', 0);
    event('mousemove', 20);
    event('mouseup', 20);
    await settled();
    const picture = other.canvas.toDataURL();
    other.draw();
    return [other.view.panX, picture === other.canvas.toDataURL()];
  `);
  // The picture was taken before the extra draw. If both are equal, the pan had already redrawn
  // the other viewport and not just changed its numbers.
  expect(seen).toEqual([20, true]);
});

test('one press lets the viewports go, the next one links what was linked', async () => {
  const run = await openViewer({ series: [fine, coarse] });
  const press = `document.querySelector('#btn-sync').click(); return [app.sync, app.link.zoom, app.cursorOn, told()]`;
  // Put on globalThis so that the later runs can call it.
  await run(`globalThis.told = () => document.querySelector('#status').innerText.trim(); app.cursorOn = true`);
  expect(await run(press)).toEqual([false, false, false, '']);
  expect(await run(press)).toEqual([true, false, false, expect.stringMatching(/^Связаны: срезы · /)]);
  // Linked by hand, the zoom must go off with the next press and come back with the one after. The
  // cursor, switched on at the beginning, stays off after the first press.
  await run(`setLink('zoom', true)`);
  expect(await run(press)).toEqual([false, false, false, '']);
  expect(await run(press)).toEqual([true, true, false, expect.stringMatching(/^Связаны: срезы, масштаб · /)]);
});

test('a new series opens at the place in sight of linked viewports, as near as before', async () => {
  // Larger and 2 mm off the centre, so the same pan in pixels would bring another point of the
  // patient to the middle.
  const wide = { ...fine, description: 'wide', rows: 48, cols: 48, centre: [2, 0, 0] as [number, number, number] };
  const run = await openViewer({ series: [fine, coarse, wide, { ...coarse, description: 'cor', plane: 'coronal' }] });
  // The slice, the zoom and the patient's point in the middle of the second viewport.
  await run(`
    globalThis.seen = () => {
      const [, one] = viewports();
      const { position: [x, y, z], colSpacing } = one.image;
      const { a, d, e, f } = one.transform(one.image);
      const [width, height] = one.size;
      const middle = [x + ((width / 2 - e) / a - 0.5) * colSpacing, y + ((height / 2 - f) / d - 0.5) * colSpacing];
      return [one.series.desc, z, one.view.zoom, ...middle.map((mm) => Number(mm.toFixed(2)))];
    };
    await setLayout('1x2');
    const [, second] = viewports();
    setActive(second);
    setLink('slices', true);
    second.step(5);
    Object.assign(second.view, { zoom: 3, panX: 40, panY: -30 });
    second.draw();
  `);
  // The patient's point in the middle before any series is changed. Series in the same plane must
  // show it again.
  const [, , , x, y] = (await run('return seen()')) as number[];
  const ways = {
    'second.openDropped(app.studies[0].series[2])': ['wide', 24],
    "commandOf('prevSeries').run()": ['coarse', 25],
    "document.querySelector('#btn-series').click(); document.querySelector('#menu .menu-item').click()": ['fine', 24],
  };
  // The viewport stood at coarse slice 6 + 5 = 11, level 25. The slices 3 mm apart have none
  // there, so the nearest one, 24, is shown, and back in the coarse series it is 25 again.
  for (const [way, [series, level]] of Object.entries(ways))
    expect(await run(`const [, second] = viewports(); ${way}; return seen()`)).toEqual([series, level, 3, x, y]);
  // Another plane opens as it does by itself, and the place is still known after it.
  expect(await run(`commandOf('prevSeries').run(); return seen().slice(0, 3)`)).toEqual(['cor', 15.5, 1]);
  expect(await run(`commandOf('nextSeries').run(); return seen()`)).toEqual(['fine', 24, 3, x, y]);
  // So does the plane in sight when it is cut from a series of another one: here its last slice.
  const cut = await run(`
    commandOf('prevSeries').run();
    commandOf('axial').run();
    await until(() => viewports()[1].orientation === 'axial');
    return seen().slice(0, 3);
  `);
  // Cut from 32 rows 1 mm apart, the levels reach from -15.5 to 15.5. The place at 24 lies beyond
  // them, so the end slice is the nearest.
  expect(cut).toEqual(['cor', 15.5, 3]);
});
