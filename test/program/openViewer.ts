import { expect, vi } from 'vitest';
import { WAIT_MS } from '../limits.ts';
import type { StudyDescription } from '../studies/study.ts';
import { newWindow } from './sharedViewer.ts';

const LIMIT = { timeout: WAIT_MS, interval: 30 };

/**
 * A viewer with the studies' series in up to eight viewports side by side, the first one active. Gives what runs code in
 * its page, where `viewports()` lists them, `settled()` waits for their pictures and `until(holds)` for anything else.
 */
export async function openViewer(...studies: StudyDescription[]): Promise<(code: string) => Promise<unknown>> {
  const { window } = await newWindow(studies);
  await vi.waitFor(
    async () => expect(await window.evaluate('globalThis.app?.studies.length')).toBe(studies.length),
    LIMIT,
  );
  const run = (code: string) => window.evaluate(`(async () => { ${code} })()`);
  await run(`
    // A study is listed before all of it is open, and loads wait for each other.
    await loadPaths([], { appendStudy: '' });
    globalThis.viewports = () => app.viewports;
    globalThis.until = async (holds) => {
      for (const end = Date.now() + ${WAIT_MS}; !(await holds()); await new Promise((resolve) => setTimeout(resolve, 20)))
        if (Date.now() > end) throw new Error('It never came about: ' + holds);
    };
    globalThis.settled = async () => {
      await until(() => !viewports().some(({ image }) => image?.supported && !image.pixels && !image.rgb));
      await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    };
    const series = app.studies.flatMap((study) => study.series).slice(0, 8);
    await setLayout('1x' + series.length);
    series.forEach((one, i) => viewports()[i].setSeries(one));
    setActive(viewports()[0]);
    await settled();
  `);
  return run;
}
