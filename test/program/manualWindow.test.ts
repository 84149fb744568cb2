/*
 * Opens the manual with a key press and uses it as a reader would: plays a step, searches, follows
 * a result and changes the language.
 */
import { expect, test, vi } from 'vitest';
import { pageOf, startViewer } from './viewerPage.ts';

const textOf = (selector: string) => document.querySelector(selector)?.textContent;

test('F1 opens the manual, which is searched, played and read in another language', async () => {
  const viewer = await startViewer({ series: [{ slices: 2 }] });
  const { platform } = viewer.program;
  await viewer.page.keyboard.press('F1');
  const help = await vi.waitUntil(() => platform.windows().find(({ role }) => role === 'help'));
  // Gives false while the page loads. Following a link can break off the evaluation, and the catch
  // turns that into null, so polling simply goes on.
  const heading = () =>
    help
      .evaluate(`document.readyState === 'complete' && document.querySelector('.kicker')?.textContent`)
      .catch(() => null);
  await expect.poll(heading).toBe('Глава 1 · Начало работы');
  const page = await pageOf(viewer.program, help);

  await page.$eval('.play .steps li:last-child', (step) => step.scrollIntoView({ block: 'end' }));
  await page.waitForSelector('.play[data-vis="1"]');
  await page.$eval('.play .steps li:last-child', (step) => step.click());
  // A width above 0 means the picture of the chosen step was really loaded.
  await page.waitForFunction(() => document.querySelector<HTMLImageElement>('.play img.on')!.naturalWidth > 0);

  // Capitals on purpose: the title is written in small letters and must be found all the same.
  await page.type('.search input', 'ФОРМУЛЫ И');
  expect(await page.evaluate(textOf, '.found a b')).toBe('43. Формулы и ограничения');
  await page.click('.found a');
  await expect.poll(heading).toBe('Глава 43 · Справочник');
  await page.click('.languages a[lang="en"]');
  // The change of language stays in chapter 43.
  await expect.poll(heading).toBe('Chapter 43 · Reference');
  await page.type('.search input', 'zzzz');
  expect(await page.evaluate(textOf, '.found')).toBe('No results found');
});
