import { join } from 'node:path';
import { expect, vi } from 'vitest';
import type { ProgramWindow } from '../../src/platform/types.ts';
import { WAIT_MS } from '../limits.ts';
import { testFolder } from '../programRig.ts';
import { type StudyDescription, writeStudy } from '../studies/study.ts';
import { runProgram } from './runProgram.ts';

const LIMIT = { timeout: WAIT_MS, interval: 30 };

/**
 * A viewer with the studies' series in up to eight viewports side by side, the first one active. Gives what runs code in
 * its page, where `viewports()` lists them, `settled()` waits for their pictures and `until(holds)` for anything else.
 */
export async function openViewer(...studies: StudyDescription[]): Promise<(code: string) => Promise<unknown>> {
  const folder = testFolder();
  for (const [i, study] of studies.entries()) await writeStudy(join(folder, `study${i}`), study);
  const { program } = await runProgram([folder]);
  let viewer: ProgramWindow | null | undefined;
  await vi.waitFor(async () => {
    viewer = program.windows.viewerTarget();
    expect(await viewer?.evaluate('globalThis.app?.studies.length')).toBe(studies.length);
  }, LIMIT);
  const run = (code: string) => viewer!.evaluate(`(async () => { ${code} })()`);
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
