import { fileURLToPath } from 'node:url';
import type { Page } from 'puppeteer-core';

const WINDOW = { width: 1280, height: 800 };
const QUALITY = 62;
/** What depends on the moment: the notice of finished work that has not faded yet, and the winter hat. */
const PASSING = '.progress.done, .qz-initial::before { display: none !important }';

export const picturePath = (file: string) => fileURLToPath(new URL(`../pictures/${file}`, import.meta.url));

/** Gives the page the size that all pictures have. Call it before anything that depends on where things lie. */
export const standardSize = (page: Page) => page.setViewport(WINDOW);

/** Takes `pictures/<name>.jpg` of the whole page, or of one element, once its transitions have ended. */
export async function picture(page: Page, name: string, selector?: string): Promise<void> {
  await page.addStyleTag({ content: PASSING });
  await page.evaluate(async () => {
    await new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
    for (const animation of document.getAnimations()) if (animation instanceof CSSTransition) animation.finish();
  });
  const subject = selector ? await page.waitForSelector(selector, { visible: true }) : page;
  await subject!.screenshot({ path: picturePath(`${name}.jpg`) as `${string}.jpeg`, type: 'jpeg', quality: QUALITY });
}
