/** Exports the marked studies or sends them to a PACS. Whoever marks others meanwhile has changed their mind. */

import { iconPath } from '../../kit/look/icons.ts';
import { openMenu } from '../../kit/menu/dropdown.ts';
import type { MenuEntry } from '../../kit/menu/menuItems.ts';
import { use } from '../../kit/registry.ts';
import { showStatus } from '../../kit/status/status.ts';
import type { ListedStudy } from '../list/listedStudy.ts';
import { markedStudies } from '../list/selection.ts';
import { openAll, type StudyFiles } from '../opening/filesOf.ts';
import { mayGoOn } from '../opening/gaps.ts';

/** The marked studies, and whether they have been marked all the time since. */
function captureMarked() {
  const uids = () => markedStudies().map(({ studyUid }) => studyUid);
  const before = uids().join();
  return { studies: markedStudies(), current: () => uids().join() === before };
}

/** The marked studies with their files; none, and a word why, when one of them has lost its own. */
const openMarked = (studies: ListedStudy[]): Promise<StudyFiles[]> =>
  openAll(studies).catch((error: Error) => {
    showStatus(error.message);
    return [];
  });

export async function exportStudies(withoutIdentity: boolean): Promise<void> {
  const { studies, current } = captureMarked();
  const opened = await openMarked(studies);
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
    const all = await openMarked(studies);
    if (!current() || !all.length) return;
    const gaps = all.map(({ opened }) => opened);
    if (await mayGoOn(gaps, 'Отправить')) void use('Pacs')?.send(id.slice('node:'.length), all);
  });
}
