/*
 * Runs two viewer windows as on two monitors and checks what passes between them: slice, level,
 * zoom, measurements, patient and report. A test starts the first window, opens the second from
 * its monitor menu, changes one of them and waits until the other follows. A following window must
 * not answer with a view of its own, so the first test also records the types of the packets that
 * arrive. The later tests are about whole studies: change of patient, closing, reopening, hidden
 * names and comparison.
 */
import { expect, test, vi } from 'vitest';
import { gradient } from '../studies/phantoms.ts';
import type { StudyDescription } from '../studies/study.ts';
import { startOnTwoMonitors, type ViewerPage, viewerPage } from './viewerPage.ts';

/**
 * Series, slice index, wc and zoom, in this order; the comparisons below pick values by their
 * place.
 */
const viewOf = (viewer: ViewerPage) =>
  viewer.run(({ app: { active } }) => [active!.series!.desc, active!.index, active!.view.wc, active!.view.zoom]);

/** From now on, the types of the packets that the window gets. */
const listen = (viewer: ViewerPage) =>
  viewer.window.evaluate(`globalThis.heard = []; void api.viewer.onMonitorAction(({ type }) => heard.push(type))`);

/** Whatever a window would send in answer has gone out two frames later, and arrives before a later request's answer. */
async function heardBy(listener: ViewerPage, sender: ViewerPage): Promise<unknown> {
  // The order matters: the sender settles first, its request then queues up behind what it has
  // sent, and the listener's request behind what was passed on to it.
  await sender.settled();
  for (const { window } of [sender, listener]) await window.evaluate('api.viewer.monitors()');
  // splice empties the list, so a call tells only of the packets since the one before. Some calls
  // below ignore the result and just drop what an earlier step has left.
  return listener.window.evaluate('heard.splice(0)');
}

async function openSecond(first: ViewerPage): Promise<ViewerPage> {
  const { program } = first;
  await first.page.click('#monitor-mode');
  await first.page.locator('#menu [data-id="two"]').click();
  // Takes the first viewer that isn't the given one, so no third viewer may be open at this point.
  // Until the new window exists, find gives undefined and the wait goes on.
  const window = await vi.waitUntil(() => [...program.windows.viewers].find((one) => one !== first.window));
  return viewerPage(program, window);
}

test('two viewers on two monitors follow each other without an echo', async () => {
  const image = { rows: 32, cols: 32, spacing: 1, phantom: gradient('col', 100) };
  // Both axial stacks are 18 mm deep, 18 slices of 1 mm against 6 of 3 mm. Thick slice n covers
  // the thin slices 3n to 3n + 2, with 3n + 1 in the middle; the slice numbers below follow from
  // that.
  const first = await startOnTwoMonitors({
    series: [
      { ...image, description: 'thin', slices: 18, thickness: 1 },
      { ...image, description: 'thick', slices: 6, thickness: 3, spacing: 2 },
      { ...image, description: 'across', slices: 6, thickness: 3, plane: 'coronal' },
    ],
  });
  await first.run(({ app, setLayout }) => {
    setLayout('1x1');
    app.active!.setSeries(app.studies[0]!.series[0]!, 1);
    Object.assign(app.active!, { preset: 'custom', pendingPreset: null });
    Object.assign(app.active!.view, { wc: 77, zoom: 2 });
    // Slices and levels are linked but zoom isn't: the second window is to take the 77 and stay at
    // zoom 1.
    Object.assign(app, { sync: true, link: { zoom: false, wl: true, mm: false } });
  });
  await first.settled();
  const second = await openSecond(first);
  await second.until(({ app }) => app.active?.view.wc === 77);
  await second.settled();
  expect([await viewOf(first), await viewOf(second)]).toEqual([
    ['thin', 1, 77, 2],
    ['thick', 0, 77, 1],
  ]);

  // The thick slice's middle is the thin slice 13: an echo would take the first window there.
  await Promise.all([listen(first), listen(second)]);
  // 1 + 11 = 12, the first of the three thin slices that thick slice 4 covers.
  await first.run(({ app }) => app.active!.step(11));
  await second.until(({ app }) => app.active!.index === 4);
  // The second window has followed without sending anything, and the first has sent a single view
  // for the whole jump of 11 slices.
  expect(await heardBy(first, second)).toEqual([]);
  expect(await heardBy(second, first)).toEqual(['view']);
  // Now the other way round: 4 - 2 = 2, and the middle of thick slice 2 is thin slice 7.
  await second.run(({ app }) => app.active!.step(-2));
  await first.until(({ app }) => app.active!.index === 7);
  expect(await heardBy(second, first)).toEqual([]);

  // A series that comes in place of one of another plane opens at the other window's level, and leaves that there.
  const show = (name: string) =>
    second.run(({ app, allSeries }, wanted) => {
      app.active!.openDropped(allSeries().find(({ desc }) => desc === wanted)!);
      // Read in the same call, before another packet can be handled, so this is the slice at which
      // the series opens.
      return app.active!.index;
    }, name);
  await show('across');
  // 7 - 6 = 1, which lies in thick slice 0. The second window shows the coronal series meanwhile;
  // the wait that follows makes sure it has heard of the move.
  await first.run(({ app }) => app.active!.step(-6));
  await vi.waitFor(async () => expect(await heardBy(second, first)).toContain('view'));
  // The thick series stood at slice 2 when it was replaced. The 0 therefore comes from the first
  // window's level, not from its own past.
  expect(await show('thick')).toBe(0);
  // Gives an unwanted packet time to arrive before the first window is looked at, which must still
  // stand at slice 1.
  await heardBy(first, second);
  expect((await viewOf(first))[1]).toBe(1);
  // 1 + 6 = 7, the middle of thick slice 2: the windows still follow each other after the changes
  // of series.
  await first.run(({ app }) => app.active!.step(6));
  await second.until(({ app }) => app.active!.index === 2);
  // Drops the view packets, so that the next comparison begins with an empty list.
  await heardBy(second, first);

  // The window that changes the links gives its view to the other.
  await second.run(({ app, MonitorLink }) => {
    app.link.zoom = true;
    MonitorLink.linking();
  });
  // The first window had zoom 2 and takes the 1 of the second, not the reverse.
  await first.until(({ app }) => app.link.zoom && app.active!.view.zoom === 1);
  // What comes back is a request and no view; a view of the first window could undo the change
  // just made.
  expect(await heardBy(second, first)).toEqual(['request']);

  // Pixels twice as large, in a window of another size: a millimetre is as long on both screens.
  await second.run(({ app, MonitorLink }) => {
    app.link.mm = true;
    Object.assign(app.active!.view, { zoom: 1.5, panX: 12 });
    MonitorLink.linking();
  });
  await first.until(({ app }) => app.active!.view.panX === 12);
  // Screen pixels per image pixel, divided by millimetres per image pixel, give screen pixels per
  // millimetre. With spacings of 2 and 1 the scales themselves have to differ by a factor of two.
  const mmOnScreen = (viewer: ViewerPage) =>
    viewer.run(({ app: { active } }) => active!.transform(active!.image!).scale / active!.image!.colSpacing);
  expect(await mmOnScreen(second)).toBeCloseTo(await mmOnScreen(first), 6);

  await second.run(({ app, commit }) =>
    commit(app.active!, {
      type: 'length',
      slice: 2,
      pts: [
        [1, 1],
        [9, 9],
      ],
    }),
  );
  // The map holds lists of measurements; flattened, they must come to the single one made on the
  // other monitor.
  await first.until(({ app }) => [...app.measures.values()].flat().length === 1);

  // Asked for in the second window, the report is to open in the first.
  const askForReport = () => second.run(({ Report }) => Report.toggle(true));
  // With an emptied viewport and this tool in use the first window doesn't open the report, and
  // the second has to say so instead of staying silent.
  await first.run(({ app }) => {
    app.active!.clear();
    app.tool = 'tic';
  });
  await askForReport();
  await second.shows('#status', 'Описание не открылось в основном окне');
  await first.run(({ app }) => delete app.tool);
  await askForReport();
  // Once the tool is gone the same request succeeds, and the emptied viewport has a series again.
  await first.until(({ Report, app }) => Report.open && app.active!.series);
  expect(await second.run(({ Report }) => Report.open)).toBe(false);

  await second.page.click('#monitor-mode');
  await second.page.locator('#menu [data-id="series"]').click();
  await second.until(() => localStorage.osr_secondary_series_hidden === '1');
  await first.page.click('#monitor-mode');
  // Going back to one monitor from the first window ends the pair and closes the second window.
  await first.page.locator('#menu [data-id="one"]').click();
  await first.until(({ MonitorLink, app }) => !MonitorLink.paired && app.autoWindowLinks);
  await vi.waitUntil(() => second.window.destroyed);
});

test('the second monitor turns to the patient of the first one, in its own grid', async () => {
  const slices = { slices: 3, rows: 16, cols: 16 };
  const study = (uid: string, id: string, date: string): StudyDescription => ({
    uid,
    date,
    patient: { name: id, id },
    series: [
      { description: `${uid} A`, ...slices },
      { description: `${uid} B`, ...slices },
    ],
  });
  // Anna has one study, Boris two. The next patient after Anna is thus Boris, and his newer study,
  // 1.2, is the one that comes up.
  const first = await startOnTwoMonitors(
    study('1.1', 'Anna', '20260101'),
    study('1.2', 'Boris', '20260102'),
    study('1.3', 'Boris', '20250102'),
  );
  // The grid, then the series of the viewports in their order. An empty viewport leaves an empty
  // place between the commas, because join writes undefined as nothing.
  const reads = (viewer: ViewerPage) =>
    viewer.run(({ app }) => [app.layout, ...app.viewports.map(({ series }) => series?.desc)].join());
  const show = (uid: string, layout: string) =>
    first.run(
      ({ setLayout, allSeries, app }, study, grid) => {
        // The grid comes first, because the viewports depend on it. Series beyond their number are
        // passed over: in a 1x1 grid, series B finds no viewport.
        setLayout(grid);
        for (const [i, one] of allSeries()
          .filter(({ desc }) => desc.startsWith(study))
          .entries())
          app.viewports[i]?.setSeries(one);
      },
      uid,
      layout,
    );
  await show('1.1', '1x2');
  const second = await openSecond(first);
  await expect.poll(() => reads(second)).toBe('1x1,1.1 B');
  // A grid that differs from the first window's 1x2, so that its return with the next patient can
  // be recognized.
  await second.run(({ setLayout }) => setLayout('2x1'));
  // MPR takes its grid and its cursor away with it.
  await second.run(({ orthoMpr }) => orthoMpr());
  expect(await reads(second)).toBe('1x3,1.1 B,1.1 B,1.1 B');

  await first.run(({ commandOf }) => commandOf('nextPatient')!.run());
  // 2x1 as before the MPR, not its 1x3, and filled with the next patient's series.
  await expect.poll(() => reads(second)).toBe('2x1,1.2 B,1.2 A');
  await expect.poll(() => second.run(({ app }) => app.tools.left)).toBe('wl');
  // What it showed before can't come back by a step of its own.
  await expect.poll(() => second.run(({ app }) => app.studies.map(({ uid }) => uid))).toEqual(['1.2']);
  // The same patient's other study stands beside this one.
  await show('1.3', '1x1');
  // The second window is expected not to change, so there is nothing to wait for in it; settling
  // gives a wrong change time to happen.
  await first.settled();
  expect(await reads(second)).toBe('2x1,1.2 B,1.2 A');

  // While the first window waits for a study, nobody is seen in either.
  const paths = await first.run(({ app }) =>
    app.images.flatMap(({ studyUid, filePath }) => (studyUid === '1.1' ? (filePath ?? []) : [])),
  );
  // Notes how many files each order to open carries, which is enough to tell an emptying order
  // from a filling one.
  await second.window.evaluate(`globalThis.orders = []; void api.onOpenPaths((paths) => orders.push(paths.length))`);
  first.program.viewerOpening.open(paths, { focusStudy: '1.1' });
  // Either order of the two series will do, but the grid has to stay.
  await expect.poll(() => reads(second)).toMatch(/^2x1,1\.1 .,1\.1 .$/);
  // First an empty order that clears the window, then the files: two series of 3 slices make 6.
  expect(await second.window.evaluate('orders')).toEqual([0, 6]);

  // Without the first window the second one is read in like any other, and begins with what was left there.
  await show('1.1', '1x2');
  // The grid has to be settled before the window closes, since the other window takes it over
  // below.
  await first.settled();
  first.window.close();
  await second.until(({ MonitorLink }) => !MonitorLink.paired);
  second.program.viewerOpening.open(paths, { focusStudy: '1.1' });
  // 1x2 is the grid in which the first window was left; the second one's own was 2x1.
  await expect.poll(() => reads(second)).toBe('1x2,1.1 A,1.1 B');
});

test('a size measured on the second monitor goes to the report; a study closed there stays on the first one', async () => {
  const first = await startOnTwoMonitors({
    uid: '1.1',
    series: Array(2).fill({ slices: 3, rows: 64, cols: 64, spacing: 1 }),
  });
  const { program } = first;
  const second = await openSecond(first);
  await second.settled();
  // The report is open in the first window while the measuring is done in the second, so the offer
  // to insert the 20 mm has to cross over.
  await first.run(({ Report }) => Report.toggle(true));
  await second.measure(20, 15);
  await first.shows('#report-waiting', 'Вставить 20 мм');

  // Closing the second window ends the pair, but the first must keep both its study and its place
  // on the screen.
  await second.page.click('.sc-close');
  await vi.waitUntil(() => second.window.destroyed);
  await first.until(({ MonitorLink }) => !MonitorLink.paired);
  expect(await first.run(({ app }) => app.studies.length)).toBe(1);
  expect(first.window.visible).toBe(true);

  // Closed in the list of studies, it leaves the pair for the next one.
  const third = await openSecond(first);
  // Read before the study is closed; afterwards the app holds no images from which to take the
  // paths.
  const paths = await first.run(({ app }) => app.images.flatMap(({ filePath }) => filePath ?? []));
  const studies = () => Promise.all([first, third].map((viewer) => viewer.run(({ app }) => app.studies.length)));
  // Both windows stay, each without a study, and the next study opened fills both of them again.
  await first.window.evaluate(`api.viewer.closeStudy('1.1')`);
  await expect.poll(studies).toEqual([0, 0]);
  program.viewerOpening.open(paths, { focusStudy: '1.1' });
  await expect.poll(studies).toEqual([1, 1]);
});

test('names that are hidden stay hidden on the second monitor and in the window of a program', async () => {
  const first = await startOnTwoMonitors({
    patient: { name: 'Anna' },
    series: [{ slices: 8, thickness: 3, rows: 16 }],
  });
  // The name is hidden before the other windows exist, so they have to take the setting over when
  // they start.
  await first.page.click('.name-eye');
  const second = await openSecond(first);
  await first.run(({ commandOf }) => commandOf('orthoWin')!.run());
  // Viewers are counted in the order in which they were added: the first window, the second
  // monitor, then the one just opened. Until that is there, index 2 gives undefined and the wait
  // goes on.
  const program = await vi.waitUntil(() => [...first.program.windows.viewers][2]);
  for (const { page } of [second, await viewerPage(first.program, program)])
    await expect.poll(() => page.title()).toContain('********');
});

test('linked windows on both monitors stay at one level: compared studies, and a patient left unlinked', async () => {
  // Each study covers 60 mm whatever its thickness: 30 slices of 2 mm or 15 of 4 mm. z shifts the
  // stack, and 1.3 lies 300 mm away from 1.2, so their levels can't be matched by position alone.
  const study = (uid: string, id: string, date: string, thickness: number, z: number): StudyDescription => ({
    uid,
    date,
    patient: { name: id, id },
    series: [{ description: 'T2', rows: 16, cols: 16, slices: 60 / thickness, thickness, centre: [0, 0, z] }],
  });
  const first = await startOnTwoMonitors(
    study('1.1', 'Anna', '20260101', 2, 0),
    study('1.2', 'Boris', '20260101', 4, 0),
    study('1.3', 'Boris', '20250101', 2, 300),
  );
  const slices = (viewer: ViewerPage) =>
    viewer.run(({ app }) =>
      [app.sync, ...app.viewports.map(({ image, index }) => `${image!.studyUid}:${index}`)].join(),
    );
  const together = () => first.run(({ commandOf }) => commandOf('together')!.run());
  await first.run(({ commandOf }) => commandOf('nextPatient')!.run());
  await first.run(({ commandOf }) => commandOf('compare')!.run());
  await first.until(({ app }) => app.compare);
  const second = await openSecond(first);
  await second.settled();
  await together();
  await expect.poll(() => slices(second)).toBe('true,1.3:15');
  // Slice 7 of 15 and slice 15 of 30, the middle of each stack, now count as the same level.
  await expect.poll(() => slices(first)).toBe('true,1.2:7,1.3:15');
  // The earlier study on the other monitor goes along with today's, and today's with it.
  await first.run(({ app }) => app.active!.step(2));
  // Two slices of 4 mm are 8 mm, or four slices of 2 mm: 15 + 4 = 19.
  await expect.poll(() => slices(second)).toBe('true,1.3:19');
  await second.run(({ app }) => app.active!.step(-6));
  // Six slices of 2 mm are 12 mm, or three of 4 mm: 9 - 3 = 6. The 13 belongs to the earlier study
  // in the first window's other viewport, which has to keep up as well.
  await expect.poll(() => slices(first)).toBe('true,1.2:6,1.3:13');
  // Also by a slice that is too thin for today's study to follow.
  for (const [step, index] of [
    [1, 14],
    [-1, 13],
  ] as const) {
    // One step is 2 mm, half a slice of today's study. That stays at 6, while the other monitor
    // goes to 14 and back to 13.
    await first.run(({ app }, slices) => app.viewports[1]!.step(slices), step);
    await expect.poll(() => slices(second)).toBe(`true,1.3:${index}`);
  }
  expect(await slices(first)).toBe('true,1.2:6,1.3:13');
  // The earlier study is no longer shown in the first window, and the link between the monitors
  // has to hold without it: three slices of 4 mm are 12 mm, and 13 + 6 = 19.
  await first.run(({ setLayout }) => setLayout('1x1'));
  await first.run(({ app }) => app.active!.step(3));
  await expect.poll(() => slices(second)).toBe('true,1.3:19');

  await first.run(({ commandOf }) => commandOf('nextPatient')!.run());
  // Both windows go on to the other patient with the link still on. The pattern leaves the slice
  // open.
  await expect.poll(() => slices(second)).toMatch(/^true,1\.1:/);
  await expect.poll(() => slices(first)).toMatch(/^true,1\.1:/);
});

test('after a comparison with another patient the second monitor shows the one being read, at the level in sight', async () => {
  const slices = { rows: 16, cols: 16, slices: 6 };
  const axial = { ...slices, description: 'axial' };
  const first = await startOnTwoMonitors(
    { patient: { name: 'Anna', id: 'A' }, series: [axial, { ...slices, description: 'coronal', plane: 'coronal' }] },
    { patient: { name: 'Boris', id: 'B' }, series: [axial] },
  );
  await first.run(({ app, allSeries, setLayout, setActive }) => {
    setLayout('1x2');
    const anna = allSeries().filter(({ images }) => images[0]!.patientName === 'Anna');
    // Slice 1 in both viewports; the last comparison looks for this number again.
    for (const [i, one] of anna.entries()) app.viewports[i]!.setSeries(one, 1);
    setActive(app.viewports[0]!);
  });
  await first.settled();
  const choose = async (entry: string) => {
    await first.page.click('#btn-compare');
    await first.page.locator(`#menu ::-p-text(${entry})`).click();
  };
  await choose('Boris');
  await first.until(({ app }) => app.compare);
  const second = await openSecond(first);
  const shown = () =>
    second.run(({ app: { active } }) => [active!.image?.patientName, active!.series?.desc, active!.index]);
  // The slice in Boris's study doesn't matter yet, so any number passes.
  await expect.poll(shown).toEqual(['Boris', 'axial', expect.any(Number)]);
  await first.run(({ commandOf }) => commandOf('together')!.run());

  // Ending the comparison in the first window has to take Boris off the second monitor too.
  await choose('Выключить сравнение');
  // That plane stands in the other viewport, not in the one being read.
  await expect.poll(shown).toEqual(['Anna', 'coronal', 1]);
});
