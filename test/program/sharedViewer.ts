/**
 * Viewers for tests that need no program of their own. Starting one takes seconds, and so does loading what the report
 * has learned.
 */
import { join } from 'node:path';
import type { ProgramWindow } from '../../src/platform/types.ts';
import type { Program } from '../../src/shell/main/program.ts';
import { testFolder } from '../programRig.ts';
import { type StudyDescription, writeStudy } from '../studies/study.ts';
import { closeViewers, sharedProgram } from './runProgram.ts';
import { fillsScreen, type ViewerPage, viewerPage } from './viewerPage.ts';

let patients = 0;

/** What the program keeps of a patient is of no other test. */
async function writeStudies(studies: StudyDescription[]): Promise<{ folder: string; files: string[] }> {
  const folder = testFolder();
  const name = `Patient${++patients}`;
  const files = [];
  for (const [i, study] of studies.entries()) {
    const patient = { name, id: name, ...study.patient };
    files.push(...(await writeStudy(join(folder, `study${i}`), { ...study, patient })).files);
  }
  return { folder, files };
}

/**
 * A new window with these studies in the program that the tests of a file share. The earlier ones are gone, and so is
 * what their pages stored.
 */
export async function newWindow(studies: StudyDescription[]): Promise<{ program: Program; window: ProgramWindow }> {
  const program = await sharedProgram();
  closeViewers(program);
  await program.windows.database!.evaluate('localStorage.clear()');
  const { files } = await writeStudies(studies);
  return { program, window: program.viewerOpening.open(files, { newWindow: true })! };
}

async function pageWith(studies: number, program: Program, window: ProgramWindow): Promise<ViewerPage> {
  const viewer = await viewerPage(program, window, studies);
  await viewer.settled();
  return viewer;
}

/** The same as a page that test code can work with. */
export async function newViewer(...studies: StudyDescription[]): Promise<ViewerPage> {
  const { program, window } = await newWindow(studies);
  const viewer = await pageWith(studies.length, program, window);
  await fillsScreen(viewer);
  return viewer;
}

let last: ProgramWindow | null = null;

/**
 * The window of the test before, with these studies in place of its own: another patient's, and all preferences as they
 * were at first. The page keeps what it has loaded for the report.
 */
export async function nextPatient(...studies: StudyDescription[]): Promise<ViewerPage> {
  const program = await sharedProgram();
  if (!last || !program.windows.viewers.has(last)) {
    const viewer = await newViewer(...studies);
    last = viewer.window;
    return viewer;
  }
  const { folder } = await writeStudies(studies);
  await last.evaluate(`(async () => {
    await Report.toggle(false);
    clearStudy('');
    localStorage.clear();
    Object.assign(app.tools, { left: 'wl', right: 'zoom' });
    await loadPaths(await api.expandPaths([${JSON.stringify(folder)}]));
  })()`);
  return pageWith(studies.length, program, last);
}
