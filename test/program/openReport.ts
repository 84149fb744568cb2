import type { ViewerPage } from './viewerPage.ts';

/** Takes the study of a folder into the viewer in place of those before, and shows its report. */
export async function openReport(viewer: ViewerPage, folder: string, patient: string): Promise<void> {
  await viewer.run(async ({ clearStudy }, path) => {
    const page = globalThis as unknown as {
      api: { expandPaths(paths: string[]): Promise<string[]> };
      loadPaths(files: string[]): Promise<void>;
    };
    const files = await page.api.expandPaths([path]);
    clearStudy('');
    await page.loadPaths(files);
  }, folder);
  await viewer.run(({ Report }) => Report.toggle(true));
  await viewer.shows('#report-study', patient);
  await viewer.until(() => document.querySelector('.rep-section') !== null);
  // Nothing can be measured on a slice before that.
  await viewer.settled();
}
