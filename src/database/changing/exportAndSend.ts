/** Exports the marked studies or sends them to a PACS. Whoever marks others meanwhile has changed their mind. */

import { iconPath } from '../../kit/look/icons.ts';
import { openMenu } from '../../kit/menu/dropdown.ts';
import type { MenuEntry } from '../../kit/menu/menuItems.ts';
import { use } from '../../kit/registry.ts';
import { markedStudies } from '../list/selection.ts';
import { openAll } from '../opening/filesOf.ts';
import { mayGoOn } from '../opening/gaps.ts';

/** The marked studies, and whether they have been marked all the time since. */
function captureMarked() {
  const uids = () => markedStudies().map(({ studyUid }) => studyUid);
  const before = uids().join();
  return { studies: markedStudies(), current: () => uids().join() === before };
}

export async function exportStudies(withoutIdentity: boolean): Promise<void> {
  const { studies, current } = captureMarked();
  const opened = await openAll(studies);
  if (current() && opened.length) use('Export')?.open({ studies: opened, anonymize: withoutIdentity });
}

export async function sendMenu(button: HTMLElement): Promise<void> {
  const { studies, current } = captureMarked();
  const nodes = await api.pacs.nodes();
  if (!current()) return;
  const img = iconPath('pacs');
  const entries: MenuEntry[] = nodes.length
    ? [{ header: 'Отправить в PACS' }, ...nodes.map(({ id, name }) => ({ id: `node:${id}`, name, literal: true, img }))]
    : [{ id: 'add', name: 'Сначала добавьте узел PACS…', img }];
  openMenu(button, entries, async (id) => {
    if (!current()) return;
    if (id === 'add') return use('Pacs')?.open('nodes');
    const all = await openAll(studies);
    if (!current() || !all.length) return;
    const gaps = all.map(({ opened }) => opened);
    if (await mayGoOn(gaps, 'Отправить')) void use('Pacs')?.send(id.slice('node:'.length), all);
  });
}
