/*
 * Sends mouse and key events to a viewer's canvas and checks what they change: window, zoom,
 * slice, marks, labels and the 3D cursor. `open` shows two like series and leaves helpers in the
 * page, which turn points of the image into events. The tests hand code to `run`; `fresh` comes
 * first in it and resets tools, marks and view, as the checks of a test share one page. What it
 * does not reset, such as linked zoom, a check has to put back itself.
 */
import { expect, test } from 'vitest';
import { block } from '../studies/phantoms.ts';
import { openViewer } from './openViewer.ts';

/** Two viewports of 64 × 64 mm with a bright block of 20 × 20, in which a hole of 4 × 4 is cut. */
async function open(): Promise<(code: string) => Promise<unknown>> {
  const phantom = block([20, 20], [39, 39], {
    value: block([28, 28], [31, 31], { value: 0, background: 100 }),
  });
  // At 1 mm per pixel, lengths and areas can be read straight from the coordinates: the block is
  // 20 × 20 mm, or 4 cm².
  const image = { slices: 9, rows: 64, cols: 64, spacing: 1, thickness: 2, phantom };
  const run = await openViewer({ series: [image, { ...image, description: 'second' }] });
  // Slice 4 is loaded last, so both viewports rest on the middle one, where `fresh` returns the
  // first. The transform is taken at the press and kept until the next, so a picture that zooms or
  // moves under a drag does not shift the later events. `drag` measures in viewport pixels and
  // goes there in two halves; `stroke` visits image points. The `buttons` mask is 1, 4, 2 for the
  // left, middle and right button, and 0 on release.
  await run(`
    const one = viewports()[0];
    // A slice takes no press while its pixels are on their way.
    for (const index of [0, 1, 2, 3, 5, 6, 7, 8, 4]) {
      for (const each of viewports()) Object.assign(each, { index }).draw();
      await settled();
    }
    let transform;
    // Events over points of the image, as it lay at the press.
    const eventAt = (name, [x, y], { button = 0, dx = 0, dy = 0, ...keys } = {}) => {
      if (name === 'mousedown') transform = one.transform(one.image);
      const { a, b, c, d, e, f } = transform;
      const { left, top } = one.canvas.getBoundingClientRect();
      const buttons = name === 'mouseup' ? 0 : [1, 4, 2][button];
      const at = { clientX: left + a * x + c * y + e + dx, clientY: top + b * x + d * y + f + dy };
      one.canvas.dispatchEvent(new MouseEvent(name, { bubbles: true, cancelable: true, button, buttons, ...at, ...keys }));
    };
    globalThis.one = one;
    globalThis.eventAt = eventAt;
    globalThis.down = (point, keys) => eventAt('mousedown', point, keys);
    globalThis.click = (point, keys) => { down(point, keys); eventAt('mouseup', point, keys); };
    globalThis.double = (point) => { click(point); click(point); eventAt('dblclick', point); };
    /** By viewport pixels. */
    globalThis.drag = (point, dx, dy, keys) => {
      down(point, keys);
      for (const part of [0.5, 1]) eventAt('mousemove', point, { dx: dx * part, dy: dy * part, ...keys });
      eventAt('mouseup', point, { dx, dy, ...keys });
    };
    /** By image pixels. */
    globalThis.stroke = (points, keys) => {
      down(points[0], keys);
      for (const point of points) eventAt('mousemove', point, keys);
      eventAt('mouseup', points.at(-1), keys);
    };
    globalThis.fresh = (tool = 'wl') => {
      app.tools = { left: tool, right: 'zoom' };
      app.measures.clear();
      app.multi.clear();
      Object.assign(app, { selected: null, cursorOn: false, locate: null });
      Object.assign(one, { draft: null, index: 4 });
      Object.assign(one.view, { ww: 400, wc: 40, zoom: 1, panX: 0, panY: 0 });
      drawAll();
    };
    globalThis.drawAll = () => viewports().forEach((each) => each.draw());
    globalThis.rounded = (value) => JSON.parse(JSON.stringify(value, (_, each) =>
      typeof each === 'number' ? Math.round(each * 100) / 100 : each));
    // Mouse events know whole pixels only.
    globalThis.marks = () => measureList(one).map(({ type, pts }) => [type, ...pts.flat().map(Math.round)].join(' '));
    globalThis.told = () => document.getElementById('status').textContent;
  `);
  return run;
}

test('viewing tools', async () => {
  const run = await open();
  const after = (code: string) => run(`fresh(); ${code}; return rounded([one.view.ww, one.view.wc, one.index])`);
  // Width and centre both change by 4/3 per pixel here: 150 across adds 200 to 400, and 30 down
  // adds 40 to 40.
  expect(await after(`drag([5, 5], 150, 30)`)).toEqual([600, 80, 4]);
  expect(await after(`app.tools.left = 'scroll'; drag([5, 5], 0, 13)`)).toEqual([400, 40, 6]);
  const place = (code: string) =>
    run(`fresh(); ${code}; return rounded([one.view.zoom, one.view.panX, one.view.panY, viewports()[1].view.panX])`);
  // 2.72 is e rounded: 150 pixels upwards multiply the zoom of 1 by it. The other viewport stays,
  // as nothing is linked.
  expect(await place(`drag([5, 5], 0, -150, { button: 2 })`)).toEqual([2.72, 0, 0, 0]);
  // With the link on, the last number shows that the second viewport pans along. The link is
  // switched off again because `fresh` leaves it alone.
  expect(
    await place(`app.link.zoom = true; app.tools.left = 'pan'; drag([5, 5], 7, 9); app.link.zoom = false`),
  ).toEqual([1, 7, 9, 7]);
  // The browser takes that for a double click.
  const twice = `fresh(); for (const _ of [1, 2]) drag([5, 5], 30, 0); eventAt('dblclick', [5, 5]); return !!app.maxVp`;
  expect(await run(twice)).toBe(false);
  // A viewport that was drawn just before it became narrower is drawn again: clicks would miss a stretched picture.
  expect(
    await run(`
      fresh();
      one.step(1);
      Notes.toggle(true);
      await until(() => one.canvas.width === one.canvas.clientWidth * devicePixelRatio);
      const { width, clientWidth } = one.canvas;
      Notes.toggle(false);
      return width / devicePixelRatio - clientWidth;
    `),
  ).toBe(0);
  // The value under a resting mouse follows the slices.
  expect(
    await run(`
      fresh();
      eventAt('mousemove', [23.5, 30.5]);
      const { ov } = one;
      const before = ov.br.innerText;
      one.stack.get(5).pixels.fill(7);
      one.canvas.dispatchEvent(new WheelEvent('wheel', { deltaY: 120, cancelable: true }));
      return [before, ov.br.innerText].map((text) => text.split('\\n').at(-1));
    `),
  ).toEqual(['(23, 30)  Сигнал: 100', '(23, 30)  Сигнал: 7']);
  // The second button ends what the first one did.
  expect(
    await after(`down([5, 5]); eventAt('mousemove', [5, 5], { dx: 30 });
    drag([5, 5], 0, -150, { button: 2 }); eventAt('mousemove', [5, 5], { dx: 300 })`),
  ).toEqual([440, 40, 4]);
});

/** By what the drag that follows changes. The left button's tool stands before the gesture. */
const PRESSES: [situation: string, tool: string, gesture: string, changed: string][] = [
  ['an empty place works the tool', 'wl', `drag([5, 5], 30, 0)`, 'view'],
  ['the outline of a region picks it up', 'length', `stroke([[10, 30], [12, 30]])`, 'oval 12 20 32 40'],
  ['its inside is free for the tool', 'length', `stroke([[18, 30], [24, 30]])`, 'length 18 30 24 30'],
  ['a pencil draws over it', 'draw', `stroke([[10, 30], [14, 30], [18, 34]])`, 'draw 10 30 14 30 18 34'],
  ['a corner changes it', 'wl', `stroke([[10, 20], [6, 16]])`, 'oval 6 16 30 40'],
  ['Alt works the tool over a corner', 'wl', `drag([10, 20], 30, 0, { altKey: true })`, 'view'],
  ['the selecting tool selects from inside', 'select', `click([18, 30])`, 'selected'],
  ['and catches what its frame holds', 'select', `stroke([[2, 2], [50, 50]])`, 'selected'],
  ['its frame may begin inside', 'select', `stroke([[18, 30], [50, 50]])`, ''],
  ['a click with a drawing tool selects from inside', 'length', `click([18, 30])`, 'selected'],
  ['a level drag draws no region, which would have no area', 'oval', `stroke([[40, 50], [55, 50]])`, ''],
  ['the middle button works its own tool', 'length', `drag([10, 30], 30, 0, { button: 1 })`, 'view'],
  ['the right button drags its tool', 'wl', `drag([10, 30], 0, 30, { button: 2 })`, 'zoom'],
  [
    'a length on the right button begins at the press',
    'wl',
    `app.tools.right = 'length';
    stroke([[18, 30], [24, 30]], { button: 2 })`,
    'length 18 30 24 30',
  ],
];

test('a press near a measurement goes to the first that wants it', async () => {
  const run = await open();
  // One oval is put in place, the gesture is made, and what differs is put into words. Marks are
  // compared as strings, so a changed oval counts as new: pulling the corner from 10, 20 to 6, 16
  // gives 'oval 6 16 30 40'. A selection is named only when no mark is new, and an empty string
  // means that nothing changed.
  const outcome = async (tool: string, gesture: string) =>
    run(`
    fresh('${tool}');
    app.measures.set(measureKeyOf(one), [{ type: 'oval', slice: 4, pts: [[10, 20], [30, 40]], color: '#3cff8a' }]);
    drawAll();
    const before = marks();
    const { ww, zoom } = one.view;
    ${gesture};
    const after = marks().filter((mark) => !before.includes(mark));
    return [...after, one.view.ww !== ww && 'view', one.view.zoom !== zoom && 'zoom',
      !after.length && app.selected && 'selected'].filter(Boolean).join();
  `);
  // All outcomes are gathered before the comparison, so one failure does not hide the others.
  const found: Record<string, unknown> = {};
  for (const [situation, tool, gesture] of PRESSES) found[situation] = await outcome(tool, gesture);
  expect(found).toEqual(Object.fromEntries(PRESSES.map(([situation, , , changed]) => [situation, changed])));
});

test('shapes that take a click for each point', async () => {
  const run = await open();
  // A gesture may hold its own `return`, which then takes the place of the marks. The bare one
  // after a check of `app.maxVp` gives undefined and so fails the test.
  const drawn = (tool: string, gesture: string) => run(`fresh('${tool}'); ${gesture}; return marks()`);
  const clicks = `for (const point of [[10, 10], [30, 10], [30, 30]]) click(point)`;
  expect(await drawn('angle', clicks)).toEqual(['angle 10 10 30 10 30 30']);
  // No angle of 90° with an arm of no length, and no enlarged viewport.
  expect(await drawn('angle', `click([10, 10]); double([30, 10]); click([30, 30]); if (app.maxVp) return`)).toEqual([
    'angle 10 10 30 10 30 30',
  ]);
  // Its points all lie on one slice: on another one it is begun anew.
  expect(await drawn('angle', `click([5, 5]); one.step(1); ${clicks}; return [marks(), app.selected.slice]`)).toEqual([
    ['angle 10 10 30 10 30 30'],
    5,
  ]);
  // A second click on the last point ends the line and leaves no point of its own.
  expect(await drawn('polyline', `${clicks}; double([30, 30])`)).toEqual(['polyline 10 10 30 10 30 30']);
  // The last click is less than a pixel from the first point, which closes the polygon and adds no
  // fourth point.
  expect(await drawn('polygon', `${clicks}; click([10.5, 10.5])`)).toEqual(['polygon 10 10 30 10 30 30']);
  // A double click adds its point once, which leaves two points. They enclose no area, so no mark
  // is kept.
  expect(await drawn('polygon', `click([10, 10]); double([30, 10])`)).toEqual([]);

  // The first line starts on slice 4, and the click on slice 5 is refused: the draft still has one
  // point, and the status says why.
  const angle = `click([10, 10]); one.step(1); click([30, 10])`;
  expect(await drawn('cobb', `${angle}; return [one.draft.sl, told()]`)).toEqual([
    [4],
    'Завершите линию на том же срезе.',
  ]);
  // Back on slice 4 the first line is completed; the second is drawn two slices further, on 6.
  // `finishMulti` after three points does not end the angle, as the fourth click still completes
  // it. Each point keeps its slice in `sl`, and the mark counts as lying on the last.
  const rest = `one.step(-1); click([30, 10]); one.step(2); click([10, 30]); finishMulti(one); click([30, 40])`;
  expect(await drawn('cobb', `${angle}; ${rest}; return [marks(), app.selected.sl, app.selected.slice]`)).toEqual([
    ['cobb 10 10 30 10 10 30 30 40'],
    [4, 4, 6, 6],
    6,
  ]);
});

test('an automatic contour, and what becomes of it by hand', async () => {
  const run = await open();
  const key = `dispatchEvent(new KeyboardEvent('keydown', { code: 'Digit7', key: '7', bubbles: true }))`;
  // The hole belongs to the region: of its 400 pixels 16 are 0 and the others 100, so the mean is
  // 384 × 100 / 400 = 96 and the SD 100 × √(0,96 × 0,04) ≈ 19,6.
  expect(
    await run(`
      fresh();
      one.view.ww = 200;
      document.body.${key};
      click([23, 23]);
      return labelText(one.image, app.selected);
    `),
  ).toMatch(/Среднее: 96 {2}SD: 19,6\nМин: 0 {2}Макс: 100\nПлощадь: 4,00 см²/);
  // Both values fit into the range: the region runs over the whole image.
  expect(
    await run(`fresh('grow'); one.view.ww = 1000; click([23, 23]); return [...marks(), !!one.draft, told()]`),
  ).toEqual([false, 'Контур растёкся и не сохранён. Щёлкните снова и тяните влево, чтобы сузить']);
  // Dragging left narrows the range, so the contour stops at the block's corner 20, 20 even with
  // this wide window. The second drag pushes that edge to the right. It changes the same mark,
  // which is why the first outline is copied before it.
  expect(
    await run(`
      fresh('grow');
      one.view.ww = 1000;
      drag([23, 23], -160, 0);
      const [drawn] = measureList(one);
      const outline = drawn.edge[0].map(Math.round);
      drag([20, 24], 20, 0);
      return [drawn.pts.length > 8, outline, drawn.edge[0][0] > outline[0]];
    `),
  ).toEqual([true, [20, 20], true]);
});

test('values are moved aside, the 3D cursor takes the other viewports along', async () => {
  const run = await open();
  // The value is looked for in steps of half a pixel and dragged by 4 and 3 image pixels, as `a`
  // is the scale. A double click on its new place drops `lab`, which puts it back, and neither
  // enlarges the viewport nor touches the line.
  expect(
    await run(`
      fresh('length');
      stroke([[10, 10], [30, 10]]);
      const [drawn] = measureList(one);
      const { a, e, d, f } = one.transform(one.image);
      // Somewhere right of the line's end stands its value.
      let x = 31;
      while (x < 60 && !labelHit(one, a * x + e, 10 * d + f)) x += 0.5;
      drag([x + 0.5, 10], 4 * a, 3 * a);
      const moved = drawn.lab?.map(Math.round);
      drawAll();
      double([x + 4.5, 13]);
      return [moved, 'lab' in drawn, !!app.maxVp, marks()];
    `),
  ).toEqual([[4, 3], false, false, ['length 10 10 30 10']]);
  // The click takes the second viewport from slice 0 to 7, that of the first. The drag then starts
  // on the cursor's mark and moves its place in space to the right, while the window width stays
  // at 400 although `wl` is on the button.
  expect(
    await run(`
      fresh('cross');
      one.index = 7;
      viewports()[1].index = 0;
      click([30, 30]);
      const index = viewports()[1].index;
      // The mark itself is dragged while the cursor is on, whatever viewing tool is on the button.
      Object.assign(app.tools, { left: 'wl' });
      app.cursorOn = true;
      const before = app.locate.w;
      drag([30, 30], 40, 0);
      return [index, app.locate.w[0] > before[0], one.view.ww];
    `),
  ).toEqual([7, true, 400]);
});
