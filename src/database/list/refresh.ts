import { drawList } from '../redraw.ts';
import { prepare } from '../search/smartSearch.ts';
import { state } from '../state.ts';
import { listedStudy } from './listedStudy.ts';

/** Asks for the list again. An answer that was overtaken, also by a deletion, is dropped. */
export async function refreshList(): Promise<void> {
  const request = ++state.listRequest;
  const answer = await api.db.list();
  if (request !== state.listRequest) return;
  state.all = (answer ?? []).map(listedStudy);
  drawList();
  void prepare(state.all);
}
