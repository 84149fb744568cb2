/*
 * Exercises the mode that straightens a curved structure: points set in the coronal image define a
 * curve, from which two lengthwise views and a cross-section are built. `startCurved` opens a tube
 * phantom whose middle is known at each level, so that clicks can be aimed and results checked by
 * calculation. Changes made directly to `Cpr.pts` or `Cpr.angle` are followed by `cprRebuild`,
 * which brings the views up to date.
 */
import type { KeyInput } from 'puppeteer-core';
import { expect, test } from 'vitest';
import { S_TUBE } from '../studies/volumes.ts';
import { startViewer, type ViewerPage } from './viewerPage.ts';

/**
 * The mode shows six viewports, and the coronal one is the last of them, as the first check of
 * `planes` confirms.
 */
const CORONAL = 5;

async function holding(viewer: ViewerPage, key: KeyInput, work: () => Promise<void>): Promise<void> {
  await viewer.page.keyboard.down(key);
  await work();
  await viewer.page.keyboard.up(key);
}

async function startCurved(): Promise<ViewerPage> {
  const phantom = ({ x, y, z }: Record<'x' | 'y' | 'z', number>) => Math.round(S_TUBE.value(x, y, z));
  const viewer = await startViewer({
    series: [{ modality: 'CT', slices: 73, rows: 41, cols: 57, spacing: 1, thickness: 1, phantom }],
  });
  // The layout, the slice 20 and the coronal plane are set before the mode starts, so that a test
  // can check that leaving it restores them.
  await viewer.run(async ({ app, setLayout }) => {
    setLayout('2x1');
    app.viewports[0]!.index = 20;
    await app.viewports[1]!.setOrientation('coronal');
    app.active!.applyPreset('ct:bone');
  });
  await holding(viewer, 'Shift', () => viewer.page.keyboard.press('KeyY'));
  await viewer.shows('#status', 'Ставьте точки вдоль структуры');
  await viewer.settled();
  return viewer;
}

/** The vessel's middle at a level, in the coronal image. */
const onTube = (z: number) => [28.5 + S_TUBE.middleX(z), 36.5 - z] as const;

/**
 * Adding 0 turns a rounded -0 into 0, which `toEqual` would otherwise tell apart.
 */
const levels = (viewer: ViewerPage) => viewer.run(({ Cpr }) => Cpr.pts.map(([, , z]) => Math.round(z) + 0));
const planes = (viewer: ViewerPage) =>
  viewer.run(({ app }) => app.viewports.map(({ series, orientation }) => (series ? orientation : 'empty')).join(' '));

test('points are placed, inserted, dragged and taken back, and the results follow them', async () => {
  const viewer = await startCurved();
  expect(await planes(viewer)).toBe('empty empty empty native sagittal coronal');
  // The coronal image is 57 wide and 73 high with a spacing of 1, so its middle is at (28.5,
  // 36.5). Level 30 therefore lies at row 6.5, and level -30 at row 66.5.
  await viewer.click(CORONAL, onTube(30));
  await viewer.click(CORONAL, onTube(-30));
  await viewer.until(({ Cpr }) => Cpr.sec!.orientation === 'section');
  await expect
    .poll(() => viewer.run(({ app }) => [...new Set(app.viewports.map(({ preset }) => preset))]))
    .toEqual(['ct:bone']);

  // The new point must go between the two others although it was placed last, so the levels read
  // in the order of the curve and not of the clicks.
  await holding(viewer, 'Control', () => viewer.click(CORONAL, onTube(0)));
  await viewer.drag(CORONAL, [onTube(0), onTube(8)]);
  expect(await levels(viewer)).toEqual([30, 8, -30]);

  // The straightened image changes its size with the curve.
  await viewer.run(({ cprRebuild }) => cprRebuild());
  await viewer.click(0, [20, 10.2]);
  expect(await viewer.run(({ Cpr }) => Cpr.sec!.index)).toBe(5);
  // One notch turns the first view by -5°. The second stays 90° ahead of it, hence 85.
  await holding(viewer, 'Alt', () => viewer.page.mouse.wheel({ deltaY: -100 }));
  await viewer.until(({ Cpr }) => Cpr.angle === -5 && Cpr.vp2!.cprAngle === 85);

  // A straight curve is seen from the side, so its depth is that of the sagittal slices.
  await viewer.run(({ Cpr, cprRebuild }) => {
    // Both points share one x, so the curve does not bend sideways, and moving through its depth
    // can be measured along x alone.
    Object.assign(Cpr, { angle: 0, pts: [Cpr.pts[0], [Cpr.pts[0]![0], 0, -30]] });
    return cprRebuild();
  });
  const sagittal = await viewer.run(({ Cpr, app }) => {
    Cpr.vp!.step(6);
    return app.viewports[4]!.image!.position![0] - Cpr.pts[0]![0];
  });
  // Six steps should shift the sagittal slice by -6; half a unit is allowed because that slice can
  // only lie at whole steps.
  expect(Math.abs(sagittal + 6)).toBeLessThanOrEqual(0.5);

  // One point makes no curve, so the view must be emptied rather than keep its last image.
  await viewer.page.keyboard.press('Backspace');
  await viewer.until(({ Cpr }) => Cpr.pts.length === 1 && !Cpr.vp!.series);
  await viewer.page.click('#modebar [data-offer="cpr-clear"]');
  await viewer.shows('#status', 'Точки удалены');
  expect(await levels(viewer)).toEqual([]);
});

test('a click is traced along its vessel, and nothing of the mode outlives it', async () => {
  const viewer = await startCurved();
  // This spot lies well off the tube. The search must fail without taking away the point that was
  // placed.
  await viewer.click(CORONAL, [6, 6]);
  await viewer.page.click('#modebar [data-offer="cpr-vessel"]');
  await viewer.shows('#status', 'Здесь сосуд не найден');
  expect(await levels(viewer)).toHaveLength(1);

  await holding(viewer, 'Shift', () => viewer.click(CORONAL, onTube(-5)));
  await viewer.shows('#status', 'Кривая проведена по сосуду');
  const traced = await viewer.run(({ Cpr }) => Cpr.pts);
  expect(traced.length).toBeGreaterThan(12);
  expect(Math.max(...traced.map(([x, y, z]) => S_TUBE.away(x, y, z)))).toBeLessThan(1);
  expect(await planes(viewer)).toBe('curved curved section native sagittal coronal');

  // The rebuild is still under way when the mode ends.
  await viewer.run(async ({ cprRebuild }) => {
    // The promise is kept but not awaited until the mode has been left, so a late result gets its
    // chance to disturb the restored grid before the checks.
    const rebuilt = cprRebuild();
    document.querySelector<HTMLElement>('#modebar .mode-exit')!.click();
    await rebuilt;
  });
  await viewer.settled();
  // The grid is as the doctor left it.
  await expect.poll(() => planes(viewer)).toBe('native coronal');
  await expect.poll(() => viewer.run(({ app }) => [app.layout, app.viewports[0]!.index])).toEqual(['2x1', 20]);
  expect(await viewer.run(({ app }) => app.tools.left)).toBe('wl');
});

test('a measurement belongs to its curve and to the side from which that is seen', async () => {
  const viewer = await startCurved();
  const curve = (...levels: number[]) =>
    viewer.run(async ({ Cpr, cprRebuild }, heights) => {
      Cpr.pts = heights.map((z) => [0, 0, z]);
      await cprRebuild();
    }, levels);
  // The cross-section is set to slice 10 first, where the length is committed, because
  // `measuresHere` depends on the slice shown.
  const seen = () =>
    viewer.run(({ Cpr, measuresHere }) => {
      Cpr.sec!.index = 10;
      return [Cpr.vp!, Cpr.vp2!, Cpr.sec!].map((one) => measuresHere(one).length);
    });
  await curve(30, -30);
  await viewer.run(({ Cpr, commit }) => {
    const { index } = Cpr.vp!;
    commit(Cpr.vp!, {
      type: 'oval',
      slice: index,
      pts: [
        [20, 20],
        [30, 30],
      ],
    });
    commit(Cpr.sec!, {
      type: 'length',
      slice: 10,
      pts: [
        [20, 20],
        [30, 30],
      ],
    });
  });
  expect(await seen()).toEqual([1, 0, 1]);
  await curve(30, -20);
  expect(await seen()).toEqual([0, 0, 0]);
  await viewer.shows('#status', 'Кривая изменена');
  // Setting the same points again brings the measurements back: they were hidden with the other
  // curve, not deleted.
  await curve(30, -30);
  expect(await seen()).toEqual([1, 0, 1]);
  // Turned by 90°, the first view shows what the second did.
  await viewer.run(async ({ Cpr, cprRebuild }) => {
    // The second view is 90° ahead, so it now stands at 0°, where the oval was drawn.
    Cpr.angle = -90;
    await cprRebuild();
  });
  expect((await seen()).slice(0, 2)).toEqual([0, 1]);
});
