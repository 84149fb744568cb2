import { expect, test } from 'vitest';
import { newViewer } from './sharedViewer.ts';

test('a length drawn with the real mouse is measured, and the Delete key removes it', async () => {
  const viewer = await newViewer({ series: [{ slices: 3, rows: 64, cols: 64, spacing: 1 }] });
  await viewer.run(({ app }) => {
    app.tools.left = 'length';
  });
  await viewer.drag(0, [
    [10, 20],
    [40, 20],
  ]);
  const { pts } = await viewer.until(({ app, measureList }) =>
    measureList(app.active!).find((one) => one.type === 'length'),
  );
  expect(pts[1]![0] - pts[0]![0]).toBeCloseTo(30, 0);
  await viewer.page.keyboard.press('Delete');
  await viewer.until(({ app, measureList }) => measureList(app.active!).length === 0);
});

test('the small localizer is closed by the first click on its cross, however slowly the mouse comes', async () => {
  const viewer = await newViewer({ series: [{ slices: 9 }, { slices: 9, plane: 'sagittal' }] });
  await viewer.run(({ app, allSeries, setLayout }) => {
    setLayout('1x1');
    app.active!.setSeries(allSeries()[0]!);
    app.aids.loc = '1';
    app.active!.draw();
  });
  await viewer.settled();
  const [x, y] = await viewer.until(({ app }) => {
    const { locRect, canvas } = app.active!;
    const { left, top } = canvas.getBoundingClientRect();
    return locRect && ([left + locRect[0] + locRect[2] - 10, top + locRect[1] + 10] as const);
  });
  await viewer.page.mouse.move(x - 40, y + 40);
  // An odd and an even number of steps over the cross itself.
  for (const steps of [8, 9, 30]) await viewer.page.mouse.move(x + (steps % 3), y, { steps });
  await viewer.page.mouse.down();
  expect(await viewer.run(({ app }) => app.aids.loc)).toBe('0');
});

test('the arrow beside a tool and the series in the column answer the keys', async () => {
  const viewer = await newViewer({ series: [{ slices: 9 }, { slices: 5 }] });
  const { page } = viewer;
  await page.setViewport({ width: 1400, height: 800 });
  await viewer.settled();
  await page.focus('[data-tool=wl]');
  for (const key of ['Tab', 'Enter'] as const) await page.keyboard.press(key);
  await viewer.shows('#menu', 'Яркость и контраст');
  await page.keyboard.press('Escape');
  const shown = () => viewer.run(({ app }) => app.active!.series!.uid);
  const before = await shown();
  await viewer.run(
    ({ allSeries }, uid) =>
      allSeries()
        .find((one) => one.uid !== uid)!
        .el!.focus(),
    before,
  );
  await page.keyboard.press('Space');
  await viewer.until(({ app }, uid) => app.active!.series!.uid !== uid, before);
});

test('Enter and Space press what Tab has reached, and belong to the images after a press of the mouse', async () => {
  const viewer = await newViewer({ series: [{ slices: 9 }] });
  const { page } = viewer;
  await page.setViewport({ width: 1400, height: 800 });
  await viewer.settled();
  const pan = '[data-tool=pan]';
  const tools = () => viewer.run(({ app }) => [app.tools.left, app.tools.right]);
  const before = await tools();
  await page.focus(pan);
  await page.keyboard.press('Enter');
  expect(await tools()).toEqual(before);
  // There and back.
  await page.keyboard.press('Tab');
  await page.keyboard.down('Shift');
  await page.keyboard.press('Tab');
  await page.keyboard.up('Shift');
  await page.keyboard.press('Enter');
  await viewer.until(({ app }) => app.tools.left === 'pan');
  // The next buttons: zooming, scrolling and the menu of measurements, whose second entry is the open curve.
  for (const key of ['Tab', 'Tab', 'Tab', 'Enter', 'ArrowDown', 'Enter'] as const) await page.keyboard.press(key);
  await viewer.until(({ app }) => app.tools.left === 'openCurve');
  await page.click('[data-tool=wl]');
  await page.focus(pan);
  await page.keyboard.press('Enter');
  expect(await tools()).toEqual(before);
});

test('a double click opens a menu or the report as one click does, and picks nothing', async () => {
  const viewer = await newViewer({ series: [{ slices: 3, rows: 32, cols: 32 }] });
  // So low that the menu covers its own button.
  await viewer.page.setViewport({ width: 1280, height: 500 });
  await viewer.settled();
  const tool = await viewer.run(({ app }) => app.tools.left);
  await viewer.page.click('#btn-roi', { count: 2 });
  const after = ({ app }: { app: { tools: { left: string } } }) => [
    document.getElementById('menu')!.hidden,
    app.tools.left,
  ];
  expect(await viewer.run(after)).toEqual([false, tool]);
  // It would stay open outside a smaller window.
  await viewer.page.setViewport({ width: 1000, height: 600 });
  await viewer.until(() => document.getElementById('menu')!.hidden);
  await viewer.settled();
  await viewer.page.click('[data-command=report]', { count: 2 });
  await viewer.until(({ Report }) => Report.open);
});

test('a double click on a cross closes one study, not the next one that has moved under the mouse', async () => {
  const viewer = await newViewer({ series: [{}] }, { series: [{}] }, { series: [{}] });
  const { x, y } = (await (await viewer.page.$('.sc-close'))!.clickablePoint())!;
  await viewer.page.mouse.click(x, y);
  await viewer.until(({ app }) => app.studies.length === 2 && document.querySelectorAll('.sc-close').length === 2);
  await viewer.run(() => {
    const cross = document.querySelector<HTMLElement>('.sc-close')!;
    cross.addEventListener('click', ({ detail }) => {
      cross.dataset.clicks = `${cross.dataset.clicks ?? ''}${detail}`;
    });
    Object.assign(globalThis, { cross });
  });
  for (const press of ['down', 'up'] as const) await viewer.page.mouse[press]({ clickCount: 2 });
  await viewer.page.mouse.click(x, y);
  // The second click of two doesn't reach it, the next one does.
  expect(await viewer.page.evaluate('cross.dataset.clicks')).toBe('1');
  await viewer.until(({ app }) => app.studies.length === 1);
});
