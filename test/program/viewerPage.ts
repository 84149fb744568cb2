/** Typed access to the running program's pages, with the real mouse and keyboard. */
import { join } from 'node:path';
import type { MouseButton, Page } from 'puppeteer-core';
import { expect, vi } from 'vitest';
import type { PageModules } from '../../src/kit/registry.ts';
import type { ProgramWindow } from '../../src/platform/types.ts';
import type { Program } from '../../src/shell/main/program.ts';
import type { NamedInViewer } from '../../src/viewer/workspace/byName.ts';
import { cleanUp } from '../cleanUp.ts';
import { connectBrowser } from '../connectBrowser.ts';
import { WAIT_MS } from '../limits.ts';
import { testFolder } from '../programRig.ts';
import { type StudyDescription, writeStudy } from '../studies/study.ts';
import { runProgram } from './runProgram.ts';

const LIMIT = { interval: 30 };

/** What a function that runs in a viewer finds there: the names of `byName.ts` and of the registry. */
export type InViewer = NamedInViewer & PageModules;
type Point = readonly [x: number, y: number];

/** The page of a window of a program that `runProgram` started. */
export async function pageOf(program: Program, window: ProgramWindow): Promise<Page> {
  const { userData } = program.platform.paths;
  const mark = String(Math.random());
  const address = await window.evaluate(`globalThis.testMark = '${mark}'; location.href`);
  const browser = await connectBrowser(userData);
  cleanUp(() => browser.disconnect());
  // Taking hold of a page takes a while, so only those are tried that may be the one.
  for (const target of browser.targets().filter((one) => one.type() === 'page' && one.url() === address)) {
    const page = await target.page();
    if ((await page?.evaluate('globalThis.testMark').catch(() => null)) !== mark) continue;
    page!.setDefaultTimeout(WAIT_MS);
    return page!;
  }
  throw new Error(`The page of the ${window.role} window was not found`);
}

export class ViewerPage {
  constructor(
    readonly program: Program,
    readonly window: ProgramWindow,
    /** For keys, selectors and screenshots. */
    readonly page: Page,
  ) {}

  /** Runs a function in the page. It is sent as text, so it sees its arguments only; they and its result are JSON. */
  run<A extends unknown[], R>(work: (viewer: InViewer, ...args: A) => R, ...args: A): Promise<Awaited<R>> {
    return this.window.evaluate(`(${work})(globalThis, ...${JSON.stringify(args)})`) as Promise<Awaited<R>>;
  }

  /** Waits until a function in the page gives something truthy, and gives that. */
  until<A extends unknown[], R>(work: (viewer: InViewer, ...args: A) => R, ...args: A) {
    return vi.waitFor(async () => {
      const result = await this.run(work, ...args);
      expect(result, `${work}`).toBeTruthy();
      return result!;
    }, LIMIT);
  }

  /** Waits until an element's text holds `text`. */
  async shows(selector: string, text: string): Promise<void> {
    const read = () => this.run((_, css) => document.querySelector(css)?.textContent ?? '', selector);
    await vi.waitFor(async () => expect(await read()).toContain(text), LIMIT);
  }

  /** Waits until every viewport has drawn its picture. */
  async settled(): Promise<void> {
    await this.until(({ app }) => !app.viewports.some(({ image }) => image?.supported && !image.pixels && !image.rgb));
    // By itself the toolbar takes its height a moment after the window changed its size, and moves the images.
    await this.run(({ KvtToolbarFit }) => KvtToolbarFit());
    await this.run(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))));
  }

  /** Where a point of a viewport's image lies in the page. */
  pointAt(viewport: number, point: Point): Promise<Point> {
    return this.run(
      ({ app }, index, [x, y]): Point => {
        const one = app.viewports[index]!;
        const { a, b, c, d, e, f } = one.transform(one.image!);
        const { left, top } = one.canvas.getBoundingClientRect();
        return [left + a * x + c * y + e, top + b * x + d * y + f];
      },
      viewport,
      point,
    );
  }

  async click(viewport: number, point: Point, options: { button?: MouseButton; count?: number } = {}): Promise<void> {
    await this.page.mouse.click(...(await this.pointAt(viewport, point)), options);
  }

  /** Presses at the first point of the image, moves through the others and lets go. */
  async drag(viewport: number, points: readonly Point[], button: MouseButton = 'left'): Promise<void> {
    const [first, ...rest] = await Promise.all(points.map((point) => this.pointAt(viewport, point)));
    await this.page.mouse.move(...first!);
    await this.page.mouse.down({ button });
    for (const point of rest) await this.page.mouse.move(...point, { steps: 3 });
    await this.page.mouse.up({ button });
  }

  /** Draws a level line of so many pixels on the first viewport's image. */
  async measure(length: number, y: number): Promise<void> {
    await this.run(({ app }) => {
      app.tools.left = 'length';
    });
    await this.drag(0, [
      [10, y],
      [10 + length, y],
    ]);
  }

  /** Shows the first eight series side by side, the first one active. */
  async showAllSeries(): Promise<void> {
    await this.run(({ app, setLayout, setActive }) => {
      const series = app.studies.flatMap((study) => study.series).slice(0, 8);
      setLayout(`1x${series.length}`);
      for (const [i, one] of series.entries()) app.viewports[i]!.setSeries(one);
      setActive(app.viewports[0]!);
    });
    await this.settled();
  }
}

/** A viewer window, once it has loaded this many studies. */
export async function viewerPage(program: Program, window: ProgramWindow, studies = 1): Promise<ViewerPage> {
  await vi.waitFor(async () => expect(await window.evaluate('globalThis.app?.studies.length')).toBe(studies), LIMIT);
  // A study is listed before all of it is open, and loads wait for each other.
  await window.evaluate(`loadPaths([], { appendStudy: '' })`);
  return new ViewerPage(program, window, await pageOf(program, window));
}

/** A window takes all the room of its screen in two steps, and the second one closes menus. */
export async function fillsScreen({ program, window }: Pick<ViewerPage, 'program' | 'window'>): Promise<void> {
  const areas = () => program.platform.displays().map(({ bounds }) => bounds);
  await vi.waitFor(() => expect(areas()).toContainEqual(window.bounds), LIMIT);
}

/** Starts the program with the studies open in a viewer, laid out as the doctor would find them. */
export async function startViewer(...studies: StudyDescription[]): Promise<ViewerPage> {
  const folder = testFolder();
  for (const [i, study] of studies.entries()) await writeStudy(join(folder, `study${i}`), study);
  const { program } = await runProgram([folder]);
  const window = await vi.waitUntil(() => program.windows.viewerTarget(), LIMIT);
  const viewer = await viewerPage(program, window, studies.length);
  await viewer.settled();
  await fillsScreen(viewer);
  return viewer;
}

/** The same, with a second monitor beside the first. */
export async function startOnTwoMonitors(...studies: StudyDescription[]): Promise<ViewerPage> {
  const [width, height] = [1400, 900];
  const screen = `{${width}x${height}}`;
  vi.stubEnv('QUILLORA_BROWSER_FLAGS', `--screen-info=${screen}${screen}`);
  const viewer = await startViewer(...studies);
  await vi.waitUntil(() => viewer.program.platform.displays().length === 2);
  await fillsScreen(viewer);
  return viewer;
}
