import { FAILED, isRunning, type ProgressTask } from './tasks.ts';

/** An estimate needs this much time behind it. */
const ESTIMATE_AFTER_MS = 2500;
/** Shorter times are not worth a word. */
const LEAST_SECONDS = 2;

const duration = (seconds: number) => (seconds < 60 ? `${seconds} с` : `${Math.round(seconds / 60)} мин`);

function runningText({ text, done, total, started }: ProgressTask, now: number): string {
  if (text) return text;
  if (total) return `${done} из ${total}`;
  if (done > 0) return `${done} изобр.`;
  const elapsed = Math.round((now - started) / 1000);
  return elapsed > LEAST_SECONDS ? `идёт ${duration(elapsed)}` : '';
}

function timeLeft({ done, total, stage, from, since }: ProgressTask, now: number): string {
  if (!total || stage || done - from <= 1 || now - since <= ESTIMATE_AFTER_MS) return '';
  const seconds = Math.round(((now - since) / (done - from)) * (total - done) * 0.001);
  return seconds > LEAST_SECONDS ? `осталось ~${duration(seconds)}` : '';
}

/** What the display says about a task beside its name. */
export function infoOf(task: ProgressTask, now: number): { info: string; left: string } {
  if (!isRunning(task)) return { info: task.text || (task.error ? FAILED : 'готово'), left: '' };
  return { info: runningText(task, now), left: timeLeft(task, now) };
}

/** How far a counted task is, 0 to 100, or null without a total. */
export const percentOf = ({ done, total }: ProgressTask): number | null =>
  total ? Math.min(100, Math.max(0, (100 * done) / total)) : null;
