/*
 * Answers the page's request for demo studies by filling a temp folder and importing it like other
 * files. The folder is filled either from a downloaded zip or by `drawnDemo`, depending on
 * `services.hasDownloads`. Both ways report through the same `tell`, and both end in
 * `importStudies`. Failures come back as an `error` text rather than a rejection.
 */
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { DemoProgress } from '../../../base/records/studies.ts';
import { receiveFile } from '../../../shell/main/answers.ts';
import type { Program } from '../../../shell/main/program.ts';
import { importStudies } from './importStudies.ts';

const ARCHIVE = 'demo/quillora-demo-1.zip';
/** Many times the size of the published studies. */
const LARGEST = 1024 ** 3;
const NOTICE_EVERY_MS = 200;

/** Fetches the studies of the tutorial into the database. One download at a time: a second request gets null. */
export function offerDemoStudies(program: Program): void {
  const { bridge, intake, platform, services } = program;
  let running = false;
  const tell = (progress: DemoProgress) => bridge.broadcast('demo.onProgress', progress);

  async function download(file: string): Promise<void> {
    let done = 0;
    let total = 0;
    // Starting at 0 lets the first part through at once, since the clock is far more than 200 ms
    // past it.
    let told = 0;
    await receiveFile(new URL(ARCHIVE, services.downloads).href, file, {
      largest: LARGEST,
      onPart(part, announced) {
        done += part.length;
        total = announced;
        if (Date.now() - told <= NOTICE_EVERY_MS) return;
        told = Date.now();
        tell({ done, total });
      },
    });
    // Sent whatever the interval says, so the bar reaches its end. If no length was announced,
    // `total` is 0 and the received bytes stand in for it.
    tell({ done, total: total || done, unpack: true });
  }

  bridge.handle('demo.drawn', () => !services.hasDownloads);
  bridge.handle('demo.get', async () => {
    if (running) return null;
    // Nothing is awaited between the check and this line, so two requests can't both get past it.
    running = true;
    const file = join(platform.paths.temp, `quillora-demo-${Date.now()}.zip`);
    const folder = `${file}.d`;
    try {
      await mkdir(folder);
      if (services.hasDownloads) {
        await download(file);
        await intake.unpackStudyArchive(file, folder);
      } else await program.drawnDemo.write(folder, tell);
      const { studies, failed } = await importStudies(program, await intake.walk(folder));
      // Comes before the check for failures, because images that did get copied are in the
      // database even when the answer is an error.
      bridge.broadcast('db.onChanged');
      // The tutorial asks for images of all series.
      if (failed) throw new Error(`${failed} images could not be copied`);
      return { studies };
    } catch (error) {
      return { error: error instanceof Error ? error.message : String(error) };
    } finally {
      running = false;
      // The reply waits for this removal, and a path that was never created is no error.
      for (const path of [file, folder]) await rm(path, { recursive: true, force: true }).catch(() => {});
    }
  });
}
