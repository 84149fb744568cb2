/** Every change of choice computes the results anew. */
import { T } from '../../i18n/language.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { showStatus } from '../../kit/status/status.ts';
import { renderToolBody } from '../../viewer/launcher/steps/stepColumn.ts';
import { computeEntry, type SubtractionEntry } from './entry.ts';
import { arrange } from './layout.ts';
import { publish } from './previews.ts';
import { reportOf } from './report.ts';
import { choice, invalidate, selection, state, thisGeneration } from './state.ts';

/**
 * All progress of this code goes by one name, so a new run takes over the entry of the one before,
 * and stopComputing can drop it without knowing which run set it.
 */
const TASK = 'subtract';
/** Several ticks in a row start one computation. */
const DELAY_MS = 120;

function statusText(): string {
  if (state.results.length) return reportOf(state.results, state.mode === 'dyn').status;
  if (!choice().mask) return 'Выберите маску до контраста';
  return state.mode === 'dyn' ? 'Отметьте хотя бы одну постфазу' : 'Отметьте серию после контраста';
}

async function computeAll(isLive: () => boolean): Promise<SubtractionEntry[] | null> {
  // Read once, before the first await, so the pairs and their count stay the same through the
  // loop. With nothing selected the loop is skipped and an empty list is returned, which run still
  // publishes.
  const pairs = selection();
  const entries: SubtractionEntry[] = [];
  for (const [i, pair] of pairs.entries()) {
    showStatus(`Считаю субтракцию: ${i + 1} из ${pairs.length}…`);
    Progress.set(TASK, 'Субтракция', i, pairs.length);
    const entry = await computeEntry(pair, isLive);
    // The choice may change during the await. Null tells run to leave without publishing, and the
    // entries gathered so far are dropped with it.
    if (!entry || !isLive()) return null;
    entries.push(entry);
  }
  return entries;
}

/** All results or none: a failure of one pair shows no others. */
async function run(isLive: () => boolean): Promise<void> {
  if (!isLive()) return;
  try {
    const entries = await computeAll(isLive);
    if (!entries || !isLive()) return;
    publish(entries);
    Progress.finish(TASK);
    showStatus(statusText());
  } catch (error) {
    // An error from an outdated run stays silent, or it would overwrite the status and progress of
    // the newer one.
    if (!isLive()) return;
    Progress.finish(TASK, 'не получилось', true);
    showStatus(`Не удалось посчитать субтракцию: ${T((error as Error).message || 'ошибка чтения')}`);
  }
  state.busy = false;
  arrange();
  renderToolBody();
}

/** Ends whatever works on the present choice, and drops its results. */
export function stopComputing(): void {
  invalidate();
  Progress.drop(TASK);
}

function startGeneration(): () => boolean {
  // The old generation has to end before thisGeneration is called below, so that the returned test
  // belongs to the new choice.
  stopComputing();
  state.busy = selection().length > 0;
  arrange();
  renderToolBody(true);
  return thisGeneration();
}

export const computeNow = (): Promise<void> => run(startGeneration());

export function choiceChanged(): void {
  const isLive = startGeneration();
  // Timers are not cancelled. Of three ticks within 120 ms, the first two timers find their isLive
  // false and return at the top of run, and the third computes.
  setTimeout(() => void run(isLive), DELAY_MS);
}
