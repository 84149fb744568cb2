import type { ProgramWindow } from '../../../platform/types.ts';
import type { Program } from '../program.ts';

const ASK_EVERY_MS = 500;
const LIMIT_MS = 60_000;

/** Fails while the page has no image yet; the loop then asks again. */
const QUESTION = `(() => {
  const { pixels, rgb } = app.viewports[0].image;
  return { series: allSeries().length, shown: pixels ? pixels.length : rgb.length / 4 };
})()`;

/** Waits until a viewer shows pixels and ends the program with the result, for whoever started it as a test. */
export function selfTest({ platform }: Program, viewer: ProgramWindow): void {
  viewer.on('console', ({ level, text }) => {
    if (level === 'warning' || level === 'error') process.stdout.write(`[renderer error] ${text}\n`);
  });
  // A page that hangs never answers, so the limit can't wait for an answer.
  const limit = setTimeout(() => {
    process.stdout.write('SELFTEST TIMEOUT\n', () => platform.exit(1));
  }, LIMIT_MS);

  const ask = async () => {
    const answer = (await viewer.evaluate(QUESTION).catch(() => null)) as { series: number; shown: number } | null;
    if (answer?.series && answer.shown) {
      clearTimeout(limit);
      process.stdout.write(`SELFTEST OK ${JSON.stringify(answer)}\n`, () => platform.quit());
    } else setTimeout(ask, ASK_EVERY_MS);
  };
  setTimeout(ask, ASK_EVERY_MS);
}
