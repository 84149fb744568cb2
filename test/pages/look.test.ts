/*
 * Switches the theme on one page and compares the image sources before and after, for an icon with
 * both drawings, one given as a data URL, one without a file and an image that is not a named
 * icon.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openStage, type Stage } from '../../scripts/pageStage.mjs';

let stage: Stage;
beforeAll(async () => {
  stage = await openStage();
});
afterAll(() => stage.close());

test('icons follow the theme wherever they stand, and keep the dark drawing where there is no light one', async () => {
  const page = await stage.page('database.html');
  const sourcesIn = (theme: string) =>
    page.evaluate(async (theme) => {
      document.documentElement.dataset.theme = theme;
      await Promise.resolve();
      return [...document.querySelectorAll('#place img')].map((image) => image.getAttribute('src')?.split(',')[0]);
    }, theme);
  await page.evaluate(() => {
    const names = ['adc', 'length', 'absent'].map((name) => `<img data-initial-icon="${name}">`);
    const place = `<div id="place">${names.join('')}<img src="own/line/adc.svg"></div>`;
    document.body.insertAdjacentHTML('beforeend', place);
  });
  // The first light pass makes the absent icon fail to load. Its fallback mark must be there
  // before sources are compared, or the result would depend on timing.
  await sourcesIn('light');
  await page.waitForSelector('#place [data-icon-fallback]');

  // These three are the same in both themes; only adc changes its folder.
  const others = ['data:image/svg+xml', 'icons/line/absent.svg', 'own/line/adc.svg'];
  expect(await sourcesIn('dark')).toEqual(['icons/line/adc.svg', ...others]);
  expect(await sourcesIn('light')).toEqual(['icons/line-light/adc.svg', ...others]);
});
