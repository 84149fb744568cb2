/** Tells where the studies lie. */
import { byId, el } from '../kit/dom.ts';

/**
 * Only a home folder at the very start of a path matches: `/home/ann/db` is shown as `~/db`, while
 * other paths stay whole.
 */
const HOME = /^\/(Users|home)\/[^/]+/;

export async function showStorage(): Promise<void> {
  const info = await api.settings.info();
  if (!info) return;
  const line = (name: string, folder: string) =>
    el('p', {}, name, el('span', { className: 'no-i18n', title: folder }, folder.replace(HOME, '~')));
  byId('storage').replaceChildren(line('База: ', info.db), line('Приём: ', info.inbox));
}
