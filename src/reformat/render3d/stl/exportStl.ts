/** Runs the encoder over the volume that is shown and hands its blocks to the main process. */
import { T } from '../../../i18n/language.ts';
import { Progress } from '../../../kit/progress/progress.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { untilWritten } from '../../../kit/unsavedWork.ts';
import { editsSettled } from '../edits/queue.ts';
import { fillsWindow, refreshControls, view } from '../state.ts';
import { encodeStl } from './encodeStl.ts';
import { stlGeometryProblem } from './geometryProblem.ts';

const TASK = 'stl';
const CANCELLED = 'Экспорт STL отменён';

interface Job {
  cancelled: boolean;
  /** Of the file that the main process holds open. */
  token?: string;
}

let running: Job | null = null;

export const isExporting = (): boolean => !!running;

/** Whoever changes the samples or the threshold, or closes the view, calls this first. */
export function cancelStl(): void {
  if (running) running.cancelled = true;
}

/** True when the file was saved. */
export async function exportStl(): Promise<boolean> {
  const source = view.srcVol;
  if (running || !source || !fillsWindow()) return false;
  const problem = stlGeometryProblem(source);
  if (problem) {
    showStatus(problem);
    return false;
  }
  const job: Job = { cancelled: false };
  running = job;
  refreshControls();
  let saved = false;
  let outcome: string;
  try {
    saved = await untilWritten(
      () => save(job),
      () => true,
    );
    outcome = saved ? 'STL сохранён. Размеры в мм, поверхность по границам вокселей' : CANCELLED;
  } catch (error) {
    outcome = job.cancelled ? CANCELLED : `STL: ${T((error as Error).message)}`;
  }
  if (job.token && !saved) await api.surfaceStl('abort', job.token).catch(console.warn);
  running = null;
  refreshControls();
  if (view.srcVol === source) showStatus(outcome);
  if (saved) Progress.finish(TASK, 'файл сохранён');
  else Progress.drop(TASK);
  return saved;
}

async function save(job: Job): Promise<boolean> {
  await editsSettled();
  if (job.cancelled) return false;
  const tellProgress = progressTeller();
  for await (const part of encodeStl(view.vol!, view.stlLevel / 100, () => !job.cancelled)) {
    if ('progress' in part) {
      tellProgress(Math.round(part.progress * 100));
      continue;
    }
    // Only now: the doctor is asked for a file when the surface is known to fit into one.
    job.token ??= await chooseFile();
    if (!job.token || job.cancelled) return false;
    if (!(await api.surfaceStl('write', job.token, part.bytes))) throw new Error('Не удалось записать STL');
  }
  if (job.cancelled) return false;
  if (!(await api.surfaceStl('finish', job.token))) throw new Error('Не удалось завершить STL');
  return true;
}

async function chooseFile(): Promise<string | undefined> {
  const token = await api.surfaceStl('choose');
  return typeof token === 'string' ? token : undefined;
}

function progressTeller(): (percent: number) => void {
  let told = -1;
  return (percent) => {
    if (percent === told) return;
    told = percent;
    showStatus(`Подготовка STL: ${percent}%`);
    Progress.set(TASK, 'Подготовка STL', percent, 100, `${percent} %`);
  };
}
