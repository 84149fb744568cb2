import { drawList } from '../redraw.ts';
import { prepare } from '../search/smartSearch.ts';
import { state } from '../state.ts';
import { fetchStudies } from './fetchStudies.ts';

/** Asks for the list again. An answer that was overtaken, also by a deletion, is dropped. */
export async function refreshList(): Promise<void> {
  const request = ++state.listRequest;
  const studies = await fetchStudies();
  if (request !== state.listRequest) return;
  state.all = studies;
  drawList();
  void prepare(state.all);
}
