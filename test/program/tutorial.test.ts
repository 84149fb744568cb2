/*
 * Starts the program as on a first run, accepts the offered tutorial and carries out its steps
 * with mouse and keyboard. `centreOf`, `pull` and `pick` turn selectors into pointer moves and
 * menu choices, and `steps` maps the id of a step to the action that fulfils it. The loop goes
 * through that table in order, waiting for the tutorial to show a step, acting, and waiting until
 * the step counts as done.
 */
import { expect, test, vi } from 'vitest';
import { WAIT_MS } from '../limits.ts';
import { runProgram } from './runProgram.ts';
import { pageOf, viewerPage } from './viewerPage.ts';

const WAIT = { timeout: WAIT_MS, interval: 50 };

test('a newcomer without network gets the demo studies and does every step', async () => {
  // Set before the program starts, so that it is there during startup.
  vi.stubEnv('OSTV_FIRST_START', '1');
  const { program } = await runProgram();
  await vi.waitFor(() => expect(program.windows.database?.loading).toBe(false), WAIT);
  const database = await pageOf(program, program.windows.database!);
  for (const button of ['#wn-tutor', '#tutor-offer .primary']) await database.locator(button).click();
  const viewer = await viewerPage(program, await vi.waitUntil(() => program.windows.viewerTarget(), WAIT));
  await viewer.settled();
  expect((await program.studies.list()).map(({ patientId }) => patientId)).toEqual(['QUILLORA-DEMO', 'QUILLORA-DEMO']);

  const { page } = viewer;
  const { mouse, keyboard } = page;
  // A narrower toolbar has no room for all tools.
  await page.setViewport({ width: 1280, height: 800 });
  const centreOf = async (selector: string): Promise<[number, number]> => {
    const { x, y, width, height } = (await (await page.waitForSelector(selector))!.boundingBox())!;
    return [x + width / 2, y + height / 2];
  };
  const pull = async (selector: string, dx: number, dy: number, button: 'left' | 'right' = 'left') => {
    const [x, y] = await centreOf(selector);
    await mouse.move(x, y);
    await mouse.down({ button });
    // Moving in several steps gives the page mouse moves along the way, as a drag by hand does.
    await mouse.move(x + dx, y + dy, { steps: 5 });
    await mouse.up({ button });
  };
  const pick = async (button: string, entry: string) => {
    await page.click(button);
    await page.click(`#menu ${entry}`);
    // The next action may press on the image, so the menu has to be out of the way first.
    await page.waitForSelector('#menu', { hidden: true });
  };
  const IMAGE = '.viewport > canvas';
  // The order of the entries is the order of the tutorial, and the keys must equal its `data-step`
  // values. Some entries need what an earlier one left behind: `delete` removes the length drawn
  // by `measure`. The twelve entries, with an opening and a closing step, make the 14 that the
  // tutorial counts.
  const steps: Record<string, () => Promise<unknown>> = {
    async scroll() {
      await mouse.move(...(await centreOf(IMAGE)));
      for (let i = 0; i < 4; i++) await mouse.wheel({ deltaY: 120 });
    },
    wl: () => pull(IMAGE, 80, 60),
    zoom: () => pull(IMAGE, 0, -90, 'right'),
    reset: () => pick('#btn-reset', '[data-id=view]'),
    async series() {
      const entry = '::-p-xpath((//*[contains(@class, "sc-entry")])[2])';
      const [from, to] = [(await (await page.$(entry))!.boundingBox())!, await centreOf(IMAGE)];
      await mouse.move(from.x + 40, from.y + 40);
      await mouse.down();
      await mouse.move(...to, { steps: 8 });
      await mouse.up();
    },
    async measure() {
      await pick('#btn-roi', '[data-id=length]');
      await pull(IMAGE, -90, 0);
    },
    delete: () => keyboard.press('Delete'),
    layout: () => pick('#btn-layout', '[data-id$="2x2"]'),
    expand: () => page.locator('.vh-max.tutor-target').click(),
    mip: () => pick('#btn-3d', '[data-id="slab:mip"]'),
    'mip-thickness': () => pull('.tutor-target .vs-top', 0, -70),
    thin: () => pick('#btn-3d', '[data-id="slab:none"]'),
  };

  await viewer.shows('#tutor', 'шаг 1 из 14');
  await page.click('#tutor .primary');
  for (const [id, doIt] of Object.entries(steps)) {
    // Waiting for the step without `done` keeps the action from starting while the previous step
    // is still shown.
    await page.waitForSelector(`#tutor[data-step=${id}]:not(.done)`);
    // A series that was just dropped or laid out has no pixels to measure yet.
    await viewer.settled();
    await doIt();
    await page.waitForSelector(`#tutor[data-step=${id}].done`, { timeout: WAIT_MS });
    await page.click('#tutor .primary');
  }
  await viewer.shows('#tutor', 'шаг 14 из 14');
  await page.click('#tutor .primary');
  // The selector covers both cards, so null means that neither is left on the page.
  const end = await viewer.run(() => [localStorage.osr_tutor_state, document.querySelector('#tutor, #mouse-card')]);
  expect(end).toEqual(['done', null]);
});
