import { expect, test, vi } from 'vitest';
import { WAIT_MS } from '../limits.ts';
import { localMaker } from '../servicesRig.ts';
import { runProgram } from './runProgram.ts';
import { startViewer } from './viewerPage.ts';

const WAIT = { timeout: WAIT_MS, interval: 50 };

test('a switch-off leaves only the start window, and a 404 opens the program again', async () => {
  const { reply } = await localMaker();
  reply.body = '{"block":true}';
  const { program } = await runProgram();
  const roles = () => program.platform.windows().map(({ role }) => role);
  await vi.waitFor(() => expect(roles()).toEqual(['start']), WAIT);
  const start = program.gate.window!;
  const text = () => start.evaluate('document.body.innerText');
  await vi.waitFor(async () => expect(await text()).toContain('Работа программы приостановлена разработчиком.'), WAIT);
  // The reply has to change before the click, because the click makes the program ask again.
  reply.status = 404;
  await start.evaluate(`document.querySelector('#state .button').click()`);
  await vi.waitFor(() => expect(roles()).toEqual(['database']), WAIT);
});

test('neither a crash report nor a usage report names the patient, and usage leaves only after a yes', async () => {
  const { posted, received } = await localMaker();
  vi.stubEnv('OSTV_USAGE_ASK', '1');
  vi.stubEnv('OSTV_USAGE_EVERY', '50');
  const viewer = await startViewer({ patient: { name: 'IVANOV^IVAN' }, series: [{ description: 'IVANOV' }] });
  const { page } = viewer;
  // A narrower toolbar has no room for all tools.
  await page.setViewport({ width: 1280, height: 800 });
  // After a slow start the database window has taken the question; it is free again when that window is gone.
  viewer.program.windows.database!.destroy();
  // A window sends what it has recorded when it goes away, and else only every few seconds.
  const flush = () => viewer.run(() => dispatchEvent(new Event('pagehide')));
  // Ten equal errors with a patient's name in the path must end up as a single crash report, in
  // which a placeholder has replaced the path.
  await viewer.run(() => {
    for (let i = 0; i < 10; i++) console.error('Cannot open C:\\Исследования\\ИВАНОВ ИВАН\\1.dcm: access denied');
  });

  await page.waitForSelector('.usage-card:focus');
  // None of these keys may count as consent, not even Enter while the card itself has the focus.
  // The two Tabs at the end move the focus to the button that the later Enter presses.
  for (const key of ['Escape', 'Escape', 'Enter', 'KeyP', 'Tab', 'Tab'] as const) await page.keyboard.press(key);
  await flush();
  expect(posted('usage')).toEqual([]);
  await page.keyboard.press('Enter');
  await page.waitForSelector('.usage-card', { hidden: true });

  await page.click('[data-tool=zoom]');
  await page.click('#btn-series');
  // This item shows a name that is not translated, here that of a series, so usage may record it
  // as a bare `menu` without its text.
  await page.click('#menu .menu-item:has(.no-i18n)');
  await page.waitForSelector('#menu', { hidden: true });
  await page.click('#btn-more');
  await page.click('#menu [data-id=support]');
  await page.waitForSelector('.support-dialog textarea:focus');
  await page.keyboard.type('IVANOV');
  await page.keyboard.press('Escape');
  await flush();
  const names = () => posted('usage').flatMap(({ events }) => events.map(([name]: [string]) => name));
  await vi.waitFor(() => expect(names()).toContain('menu:support'), WAIT);
  // Names starting with `slow` or `start` depend on the speed of the machine and are left out. The
  // rest must match exactly, so anything recorded from before the consent would fail here.
  expect(names().filter((name) => !/^(slow|start)/.test(name))).toEqual([
    'tool:zoom',
    'btn:btn-series',
    'menu',
    'btn:btn-more',
    'menu:support',
  ]);
  await vi.waitFor(
    () => expect(posted('report')).toMatchObject([{ kind: 'crash', text: 'Cannot open <путь> ' }]),
    WAIT,
  );
  expect(received.map(({ body }) => body).join()).not.toMatch(/ИВАНОВ|IVANOV/);
});
