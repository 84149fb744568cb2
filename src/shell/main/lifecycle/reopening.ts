/** A program that starts again by itself, say in another language, comes back with what was open. */
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { writeWhole } from '../files/wholeFile.ts';
import { describe } from '../log/supportLog.ts';
import type { Program } from '../program.ts';

/** Only a start with this option reads the file: one that was left behind means nothing. */
const OPTION = '--reopen';

const fileOf = ({ platform }: Program) => join(platform.paths.userData, 'reopen.json');

export async function startAgain(program: Program): Promise<void> {
  const { platform, windows, monitors, state, log } = program;
  const reading = [...windows.viewers].filter((one) => !windows.isAnalysis(one) && !monitors.isSecondary(one));
  const studies = reading.map(windows.studiesOf).filter(({ length }) => length > 0);
  await writeWhole(fileOf(program), JSON.stringify(studies)).catch((error) => log.record('main', describe(error)));
  const options = platform.args.filter((arg) => arg !== OPTION && arg.startsWith('-'));
  platform.restart([...options, ...state.awaited, OPTION]);
}

/** Needs the index of studies. The viewers themselves remember how each study was left. */
export async function reopenStudies(program: Program): Promise<void> {
  if (!program.platform.args.includes(OPTION)) return;
  const windows = readWindows(await readFile(fileOf(program), 'utf8').catch(() => ''));
  await rm(fileOf(program), { force: true });
  for (const [place, uids] of windows.entries()) {
    const files = (await Promise.all(uids.map((uid) => program.studies.filesOf(uid, true)))).flat();
    if (files.length) program.viewerOpening.open(files, { focusStudy: uids[0], newWindow: place > 0 });
  }
}

/** For each window its studies, the one being read first. */
function readWindows(text: string): string[][] {
  try {
    const stored: unknown = JSON.parse(text);
    const uids = (list: unknown) => (Array.isArray(list) ? list.filter((uid) => typeof uid === 'string') : []);
    return Array.isArray(stored) ? stored.map(uids) : [];
  } catch {
    return [];
  }
}
