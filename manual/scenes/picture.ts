import { fileURLToPath } from 'node:url';
import type { Page } from 'puppeteer-core';

const WINDOW = { width: 1280, height: 800 };
const QUALITY = 62;
/** What depends on the moment: the notice of finished work that has not faded yet, and the winter hat. */
const PASSING = '.progress.done, .qz-initial::before { display: none !important }';

export const picturePath = (file: string) => fileURLToPath(new URL(`../pictures/${file}`, import.meta.url));

/** Gives the page the size that all pictures have. Call it before anything that depends on where things lie. */
export const standardSize = (page: Page) => page.setViewport(WINDOW);

/** A scene's home folder is a temporary one, with another name in every run. */
function showUsualHome(): void {
  const TEMPORARY = /\S*quillora-test-\w+/g;
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  for (let text = texts.nextNode(); text; text = texts.nextNode())
    if (text.nodeValue!.match(TEMPORARY)) text.nodeValue = text.nodeValue!.replace(TEMPORARY, '/home/doctor');
}

type Area = readonly [x: number, y: number, width: number, height: number];

/** Takes `pictures/<name>.jpg` of the whole page, one element or an area, once its transitions have ended. */
export async function picture(page: Page, name: string, part?: string | Area): Promise<void> {
  await page.addStyleTag({ content: PASSING });
  await page.evaluate(async () => {
    await new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
    for (const animation of document.getAnimations()) if (animation instanceof CSSTransition) animation.finish();
  });
  await page.evaluate(showUsualHome);
  const subject = typeof part === 'string' ? await page.waitForSelector(part, { visible: true }) : page;
  const clip = typeof part === 'object' ? { x: part[0], y: part[1], width: part[2], height: part[3] } : undefined;
  await subject!.screenshot({
    path: picturePath(`${name}.jpg`) as `${string}.jpeg`,
    type: 'jpeg',
    quality: QUALITY,
    clip,
  });
}
