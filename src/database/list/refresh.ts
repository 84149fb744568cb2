import { drawList } from '../redraw.ts';
import { prepare } from '../search/smartSearch.ts';
import { state } from '../state.ts';
import { fetchStudies } from './fetchStudies.ts';

async function take(): Promise<void> {
  const { removals } = state;
  const studies = await fetchStudies();
  // They would bring back what has been removed since.
  if (removals !== state.removals) return;
  state.all = studies;
  drawList();
  void prepare(state.all);
}

let running: Promise<unknown> = Promise.resolve();
let next: Promise<void> | undefined;

/** Asks for the list again, once for all who do so while an answer is on its way: thousands of studies may arrive at once. */
export function refreshList(): Promise<void> {
  next ??= running.then(() => {
    next = undefined;
    return take();
  });
  running = next.catch(() => {});
  return next;
}
